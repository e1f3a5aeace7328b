import { rm } from 'node:fs/promises'
import { messageOf } from '../../shared/messageOf'
import type { PictureWork } from '../images/process/pictureWork'

/**
 * Writes a thumbnail beside the picture and returns its path. Null if this fails, because recent sends can be listed
 * without thumbnails.
 */
export async function writeThumbnailBesidePicture(
  images: Pick<PictureWork, 'writeThumbnailOfPanelFile'>,
  picturePath: string,
): Promise<string | null> {
  const thumbPath = `${picturePath}.thumb.jpg`
  try {
    await images.writeThumbnailOfPanelFile(picturePath, thumbPath)
    return thumbPath
  } catch (error) {
    console.warn('[Walls] Thumbnail for saved setup failed:', messageOf(error))
    deleteFileQuietly(thumbPath)
    return null
  }
}

export const deleteFileQuietly = (path: string | null | undefined): void =>
  void (path && rm(path, { force: true }).catch(() => {}))
