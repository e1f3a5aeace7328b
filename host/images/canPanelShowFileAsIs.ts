import type { Size } from '../../shared/frameMatting'
import type { PictureWork } from './process/pictureWork'

/**
 * Whether a TV's panel can show a file as it is. Such files are sent unchanged. Orvella compares the bytes of files, so
 * it then notices if the TV has this file already, for example from a sync. False if the file can't be read, or has
 * other channels than red, green and blue.
 */
export async function canPanelShowFileAsIs(
  images: Pick<PictureWork, 'readStoredSizeAndFormat'>,
  path: string,
  panel: Size,
): Promise<boolean> {
  const file = await images.readStoredSizeAndFormat(path).catch(() => null)
  if (!file) return false
  const { format, orientation = 1, width, height, space, channels } = file
  const hasSize = width === panel.width && height === panel.height
  const isUsual = orientation === 1 && space === 'srgb' && channels === 3
  return hasSize && isUsual && (format === 'jpeg' || format === 'png')
}
