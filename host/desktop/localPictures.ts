import { access } from 'node:fs/promises'
import type { PageTraffic } from '../../platform/desktop'
import type { ImageProcessor } from '../images/imageProcessor'
import type { LocalCollectionService } from '../library/localCollectionService'
import type { FileSystemService } from '../storage/fileSystemService'

/**
 * Shows the page a picture from disk, under the folder grant that covers it. For a small place it gets a small copy: a
 * grid of whole pictures would take the window seconds to draw.
 */
export function serveLocalPictures(
  files: Pick<FileSystemService, 'withScopedAccess'>,
  pictures: Pick<ImageProcessor, 'createSmallCopy'>,
  library: Pick<LocalCollectionService, 'currentPathOf'>,
): PageTraffic['onLocalFile'] {
  // The browser may be able to show what we can't open.
  const shrink = (path: string, width: number) => () =>
    pictures.createSmallCopy(path, width).then(
      (bytes) => ({ type: 'image/webp', bytes }),
      () => null,
    )
  return async (wanted, serve, width) => {
    const path = await library.currentPathOf(wanted)
    try {
      return await files.withScopedAccess(path, async () => {
        if (await isMissing(path)) {
          console.warn(`[LocalFile] Not there: ${path}`)
          return { status: 404, statusText: 'File not found' }
        }
        await serve(path, width ? shrink(path, width) : undefined)
      })
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException
      console.error(`[LocalFile] ${path} can't be shown: ${code ?? ''} ${message}`)
      return { status: 403, statusText: 'Access denied' }
    }
  }
}

async function isMissing(path: string): Promise<boolean> {
  try {
    await access(path)
    return false
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return true
    throw error
  }
}
