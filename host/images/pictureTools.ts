import type { ImageLibraryService } from './imageLibraryService'
import type { PictureFiles } from './pictureFiles'

/** What every picture operation works with. */
export interface PictureTools {
  images: ImageLibraryService
  files: PictureFiles
  /** The account server's base address: some museum pictures come through it. */
  accountServer: string
  /** In milliseconds, for a whole download. */
  timeLimits: { original: number; resized: number }
}
