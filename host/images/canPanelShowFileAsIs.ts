import type { Size } from '../../shared/frameMatting'
import type { PictureWork } from './process/pictureWork'

/**
 * Whether a TV's panel can show a file as it is. Such files are sent unchanged. Orvella compares the bytes of files, so
 * it then notices if the TV has this file already, for example from a sync. False if the file can't be read.
 */
export async function canPanelShowFileAsIs(
  images: Pick<PictureWork, 'readStoredSizeAndFormat'>,
  path: string,
  panel: Size,
): Promise<boolean> {
  const file = await images.readStoredSizeAndFormat(path).catch(() => null)
  if (!file) return false
  const { format, orientation = 1, width, height } = file
  const hasSize = width === panel.width && height === panel.height
  return hasSize && orientation === 1 && (format === 'jpeg' || format === 'png')
}
