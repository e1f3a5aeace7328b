import { deliver, type PictureToDeliver } from '../sending/deliver'
import { deleteTempCopies, type StagedFile } from './stagedFiles'
import type { StagingChoice } from './stagingChoice'

/**
 * Sends the imported photos to the TV as the user has framed them, or only saves them. Then deletes those of the
 * imported files that are only temp copies.
 */
export async function finishImport({ files = [], tv, collection }: StagingChoice): Promise<void> {
  await deliver({ pictures: files.map(toPicture), tv, collection, canCancel: true })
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
