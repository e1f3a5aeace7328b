import { deliver } from '../sending/deliver'
import type { Destination, PictureToDeliver } from '../sending/delivery'
import { deleteTempCopies, type StagedFile } from './stagedFiles'

/**
 * Sends the imported photos to the TV as the user has framed them, or only saves them. Then deletes those of the
 * imported files that are only temp copies.
 */
export async function sendOrSaveImportedPhotos(
  destination: Destination,
  files: readonly StagedFile[],
): Promise<void> {
  await deliver({ ...destination, pictures: files.map(toPicture), canCancel: true })
  deleteTempCopies(files)
}

function toPicture(file: StagedFile, index: number): PictureToDeliver {
  const { path, name, width, height, thumbnail, preview, adjustment } = file
  const image = {
    id: `local-${Date.now() + index}`,
    original: null,
    localPath: path,
    // The title doesn't come from the path, because a dropped photo may be a temp copy with a generated name.
    title: name,
    width,
    height,
    urls: { regular: thumbnail, thumb: preview ?? thumbnail },
  }
  return { image, framing: adjustment ?? 'automatic' }
}
