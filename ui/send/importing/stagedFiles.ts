import type { Size } from '../../../shared/bridge/pictures'
import { localFileUrl } from '../../../shared/pictureUrls/localFileUrl'
import { hostBridge } from '../../bridge'
import type { ImportedFile } from '../../collections/store/userCollections'
import type { ImageAdjustment } from '../framing/adjustment'

/** A photo that is being imported. The import screen adds `adjustment`, `width` and `height`. */
export interface StagedFile extends ImportedFile, Partial<Size> {
  thumbnail: string
  /** The address of a small copy of the photo. Missing or null until the host has made the copy. */
  preview?: string | null
  adjustment?: ImageAdjustment
}

export const fileNameOf = (path: string) => path.split(/[\\/]/).pop() || path

export const toStagedFile = (path: string, name = fileNameOf(path)): StagedFile => ({
  name,
  path,
  thumbnail: localFileUrl(path) ?? '',
})

/** Deletes those files that are temp copies. The user's own files are kept. */
export function deleteTempCopies(files: readonly ImportedFile[] | null | undefined): void {
  for (const { isCopy, path } of files ?? []) {
    if (!isCopy) continue
    hostBridge.file
      .deleteTemp(path)
      .catch((error: unknown) => console.warn('A dropped photo stays in the temporary folder:', error))
  }
}
