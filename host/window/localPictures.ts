import { normalizeCropPct, type CropPct } from '../../shared/frameMatting'
import type { PageHandlers } from '../../platform/desktop'
import type { ImageProcessor } from '../images/imageProcessor'
import { runWhileWanted } from '../images/process/wantedWork'
import type { LocalCollectionService } from '../library/localCollectionService'
import type { FileSystemService } from '../storage/fileSystemService'
import { isMissing } from '../storage/pathExists'

/**
 * Makes the handler that gives pictures from disk to the page. If the page names a width, it gets a small copy, because
 * a grid of full-size pictures would take seconds to draw.
 */
export function createLocalPictureHandler(
  files: Pick<FileSystemService, 'withScopedAccess'>,
  pictures: Pick<ImageProcessor, 'encodeWebpCopy'>,
  library: Pick<LocalCollectionService, 'currentPathOrGivenPath'>,
): PageHandlers['onLocalFile'] {
  // Returns null if no small copy can be made. The browser then gets the original, which it may be able to show.
  const shrink = (path: string, width: number, part: CropPct | null) => (isWanted: () => boolean) =>
    runWhileWanted(isWanted, () => pictures.encodeWebpCopy(path, width, part)).then(
      (bytes) => ({ type: 'image/webp', bytes }),
      () => null,
    )
  return async (wanted, serve, width, part) => {
    const path = await library.currentPathOrGivenPath(wanted)
    try {
      return await files.withScopedAccess(path, async () => {
        if (await isMissing(path)) {
          console.warn(`[LocalFile] Not there: ${path}`)
          return { status: 404, statusText: 'File not found' }
        }
        await serve(path, width ? shrink(path, width, readPart(part)) : undefined)
      })
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException
      console.error(`[LocalFile] ${path} can't be shown: ${code ?? ''} ${message}`)
      return { status: 403, statusText: 'Access denied' }
    }
  }
}

/**
 * Reads which part of a picture the page wants. `text` has the part's left edge, top edge, width and height, as
 * fractions of the picture's size.
 */
function readPart(text: string | null | undefined): CropPct | null {
  const [xPct = NaN, yPct = NaN, widthPct = NaN, heightPct = NaN] = text?.split(',').map(Number) ?? []
  return normalizeCropPct({ xPct, yPct, widthPct, heightPct })
}
