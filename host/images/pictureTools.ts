import type { SharpLoader } from './sharpLoader'
import type { PictureFiles } from './pictureFiles'

/** What all picture operations need. */
export interface PictureTools {
  images: SharpLoader
  files: PictureFiles
  /** The account server's base address. Some museum pictures are downloaded through it. */
  accountServer: string
  /**
   * The developers' website and mail address. It is sent with each request for a picture, because museums ask for it.
   */
  contact?: string
  /** The usual time limits for a whole download, in milliseconds. Pictures from artic.edu get more time. */
  timeLimits: { original: number; resized: number }
}
