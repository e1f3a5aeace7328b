import type { SharpLoader } from './sharpLoader'
import type { PictureFiles } from './pictureFiles'

/** What the operations need that decode or draw pictures. */
export interface DecodingTools {
  images: SharpLoader
  files: PictureFiles
}

/** What downloads need. */
export interface DownloadTools {
  files: PictureFiles
  /** The account server's base address. Some museum pictures are downloaded through this server. */
  accountServer: string
  /**
   * The developers' website and mail address. They are sent with each request for a picture, because some museums ask
   * for them.
   */
  contact?: string
  /** The usual time limits for a whole download, in milliseconds. Pictures from artic.edu get more time. */
  timeLimits: { original: number; resized: number }
}
