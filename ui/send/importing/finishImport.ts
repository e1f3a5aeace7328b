import type { Orientation } from '../../../shared/bridge/pictures'
import { renderAdjusted, renderAutomatically } from '../framing/renderPicture'
import { frameAndSendOrSave } from '../sending/frameAndSendOrSave'
import { sendOrSaveImportedPhotos } from '../sending/sendOrSaveBatch'
import type { useSingleSend } from '../sending/useSingleSend'
import { deleteTempCopies, type StagedFile } from './stagedFiles'
import type { StagingChoice } from './stagingChoice'

/**
 * Renders the imported photos as the user has framed them, and sends them to the TV or only saves them. Then deletes
 * those of the imported files that are only temp copies.
 */
export async function finishImport(
  { files = [], tv, collection }: StagingChoice,
  withSendCard: ReturnType<typeof useSingleSend>['withSendCard'],
): Promise<void> {
  const photos = files.map(toPhoto)
  const [{ image, adjustment } = {}, ...others] = photos
  if (image && others.length === 0) {
    await withSendCard((card) => frameAndSendOrSave({ image, adjustment, tv, collection }, card))
  } else await sendOrSaveImportedPhotos({ photos, tv, collection })
  deleteTempCopies(files)
}

function toPhoto(file: StagedFile, index: number) {
  const { path, name, width, height, thumbnail, preview, adjustment } = file
  const image = {
    id: `local-${Date.now() + index}`,
    original: null,
    isLocal: true,
    localPath: path,
    // The title doesn't come from the path, because a dropped photo may be a temp copy with a generated name.
    title: name,
    width,
    height,
    urls: { regular: thumbnail, thumb: preview ?? thumbnail },
  }
  return {
    image,
    adjustment,
    make: (orientation: Orientation) =>
      adjustment
        ? renderAdjusted(image, adjustment, adjustment.orientationMode ?? orientation)
        : renderAutomatically(image, orientation),
  }
}
