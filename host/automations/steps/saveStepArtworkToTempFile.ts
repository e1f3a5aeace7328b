import { largestNonThumbnailUrlOf } from '../../../shared/artwork/artworkReaders'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { ArtworkSnapshot } from '../../../shared/bridge/automations'
import type { TvRecord } from '../../../shared/bridge/tv'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { isObject } from '../../../shared/jsonObject'
import { messageOf } from '../../../shared/messageOf'
import { getTargetDimensions, toOrientationMode } from '../../../shared/frameMatting'
import type { Host } from '../../host'
import { canPanelShowFileAsIs } from '../../images/canPanelShowFileAsIs'

type Tools = Pick<Host, 'panelFiles'>

/**
 * Fetches a picture that an automation has stored, in its original size, and returns the path of a temporary file. A
 * collage without a file is rendered again. The caller must delete the file.
 */
export async function saveStepArtworkToTempFile(
  { panelFiles }: Tools,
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

/**
 * Downloads the whole catalogue picture, and returns the path of a temporary file. Null if the automation has no crop of
 * a catalogue picture, or if the download fails: the crop is then better than no picture. The caller must delete the
 * file.
 */
export async function saveUncroppedStepArtworkToTempFile(
  { panelFiles }: Tools,
  { uncroppedUrl }: ArtworkSnapshot,
): Promise<string | null> {
  if (!uncroppedUrl) return null
  return panelFiles.copyOrDownloadPicture({ urls: { full: uncroppedUrl } }).catch((error: unknown) => {
    console.warn(`[Scheduler] A picture keeps the crop for another TV: ${messageOf(error)}`)
    return null
  })
}

/**
 * Makes a temporary file in which the picture fills the TV's panel. The user's crop and mat are only visible if the
 * picture's own file contains them. The caller must delete the file.
 */
export async function saveStepArtworkFillingPanelToTempFile(
  host: Tools & Pick<Host, 'images' | 'files'>,
  artwork: ArtworkSnapshot | null | undefined,
  { orientation }: Pick<TvRecord, 'orientation'>,
): Promise<string> {
  const file = await saveStepArtworkToTempFile(host, artwork)
  const isFinished =
    artwork?.localPath &&
    (await canPanelShowFileAsIs(host.images, file, getTargetDimensions(toOrientationMode(orientation))))
  if (isFinished) return file
  const uncropped = artwork && (await saveUncroppedStepArtworkToTempFile(host, artwork))
  if (uncropped) await host.files.deleteTemp(file)
  return host.panelFiles.fitTempFileToPanel(uncropped || file, artworkFromRecord(artwork ?? {}), orientation)
}
