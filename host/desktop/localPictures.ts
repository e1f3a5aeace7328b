import { access } from 'node:fs/promises'
import type { PageTraffic } from '../../platform/desktop'
import type { FileSystemService } from '../storage/fileSystemService'

/** Shows the page a picture from disk, under the folder grant that covers it. */
export function serveLocalPictures(
  files: Pick<FileSystemService, 'withScopedAccess'>,
): PageTraffic['onLocalFile'] {
  return async (path, serve) => {
    try {
      return await files.withScopedAccess(path, async () => {
        if (await isMissing(path)) {
          console.warn(`[LocalFile] Not there: ${path}`)
          return { status: 404, statusText: 'File not found' }
        }
        await serve(path)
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
