import type { Size } from '../../shared/frameMatting'
import type { PictureWork } from './process/pictureWork'

/**
 * Whether a TV's panel can show a file as it is. Such files are sent unchanged. Orvella compares the bytes of files, so
 * it then notices if the TV has this file already, for example from a sync.
 */
export async function canPanelShowFileAsIs(
  images: Pick<PictureWork, 'readStoredSizeAndFormat'>,
  path: string,
  panel: Size,
): Promise<boolean> {
  const { format, orientation = 1, width, height } = await images.readStoredSizeAndFormat(path)
  const hasSize = width === panel.width && height === panel.height
  return hasSize && orientation === 1 && (format === 'jpeg' || format === 'png')
}
