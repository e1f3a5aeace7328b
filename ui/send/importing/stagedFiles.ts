import { hostBridge } from '../../bridge'
import { localFileUrl } from '../../parts/pictureAddress'
import type { ImportedFile } from '../../collections/store/userCollections'
import type { ImageAdjustment } from '../framing/adjustment'

/** A photo of an import, and once the import is decided, how it shall look. */
export interface StagedFile extends ImportedFile {
  thumbnail: string
  /** A small copy, once there is one. */
  preview?: string | null
  adjustment?: ImageAdjustment
}

export const fileNameOf = (path: string) => path.split(/[\\/]/).pop() ?? path

export const toStagedFile = (path: string, name = fileNameOf(path)): StagedFile => ({
  name,
  path,
  thumbnail: localFileUrl(path) ?? '',
})

/** A photo that came as bytes was copied for the import; any other is the user's own file and stays. */
export function deleteCopies(files: readonly ImportedFile[] | null | undefined): void {
  for (const { isCopy, path } of files ?? []) {
    if (!isCopy) continue
    hostBridge.file
      .deleteTemp(path)
      .catch((error: unknown) => console.warn('A dropped photo stays in the temporary folder:', error))
  }
}
