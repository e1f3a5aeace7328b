import type { Orientation } from '../../../shared/bridge/pictures'
import { renderAdjusted, renderAutomatically } from '../framing/crop/renderAdjusted'
import { frameAndSendOrSave } from '../sending/frameAndSendOrSave'
import { sendOrSaveImportedPhotos } from '../sending/sendOrSaveBatch'
import type { useSingleSend } from '../sending/useSingleSend'
import { deleteTempCopies, type StagedFile } from './stagedFiles'
import type { StagingChoice } from './stagingChoice'

/** Makes the photos of an import as the user has framed them, and saves or sends them. */
export async function importPhotos(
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
    isLocal: true,
    localPath: path,
    // The path can't provide the title: a dropped photo may be a temp copy with a generated name.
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
