import { largestNonThumbnailUrlOf } from '../../../shared/artwork/artworkReaders'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { ArtworkSnapshot } from '../../../shared/bridge/automations'
import type { TvRecord } from '../../../shared/bridge/tv'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { isObject } from '../../../shared/jsonObject'
import type { Host } from '../../host'

/**
 * Fetches a picture that an automation has stored, in its original size, and returns the path of a temporary file. A
 * collage without a file is rendered again. The caller must delete the file.
 */
export async function saveStepArtworkToTempFile(
  { panelFiles }: Pick<Host, 'panelFiles'>,
  snapshot: ArtworkSnapshot | null | undefined,
): Promise<string> {
  if (!isObject(snapshot)) throw new Error('Choose artwork for this schedule')
  const artwork = artworkFromRecord(snapshot)
  const { localPath, recipe } = artwork
  if (!localPath && !isCollageRecipe(recipe) && !largestNonThumbnailUrlOf(artwork)) {
    throw new Error('The scheduled artwork is missing a usable image URL.')
  }
  return panelFiles.copyOrDownloadPicture(artwork).catch((cause: unknown) => {
    if (!localPath) throw cause
    throw new Error('The scheduled artwork file is missing. Re-save the schedule.', { cause })
  })
}

/** Makes a temporary file in which the picture fills the TV's panel. The caller must delete the file. */
export async function saveStepArtworkFillingPanelToTempFile(
  host: Pick<Host, 'panelFiles' | 'tvFiles'>,
  artwork: ArtworkSnapshot | null | undefined,
  { orientation }: Pick<TvRecord, 'orientation'>,
): Promise<string> {
  const file = await saveStepArtworkToTempFile(host, artwork)
  return host.tvFiles.fitTempFile(file, artworkFromRecord(artwork ?? {}), { orientation })
}
