import { rm } from 'node:fs/promises'
import type { Sharp } from 'sharp'
import type { Rect, Size } from '../../shared/frameMatting'
import { messageOf } from '../../shared/messageOf'
import { encodeForPanel, toRaw } from '../images/encoding'
import type { SharpLoader } from '../images/sharpLoader'
import { explainPixelLimitError } from '../images/imageLimits'
import { getOrientedDimensions, openUpright, readHeader } from '../images/openPicture'

const PANEL_QUALITY = 92
const THUMBNAIL_EDGE_PX = 480
const THUMBNAIL_QUALITY = 82

/** Opens a part of a picture, or the whole picture without a `box`. */
export type OpenPart = (box?: Rect) => Promise<Sharp>

export interface WallPicture extends Size {
  part: OpenPart
}

/** Opens a picture for several TVs: it is decoded once, and each TV's part is cut from the result. */
export async function openPictureForSeveralTvs(
  images: SharpLoader,
  picturePath: string,
): Promise<WallPicture> {
  return withReadableErrors(async () => {
    const header = await readHeader(images, picturePath)
    const { input, raw } = await toRaw(await openUpright(images, picturePath, { header }))
    const sharp = images.getSharp()
    return {
      width: raw.width,
      height: raw.height,
      part: (box) => {
        const picture = sharp(input, { raw })
        return Promise.resolve(box ? picture.extract(box) : picture)
      },
    }
  })
}

/** Opens a picture for one TV, without keeping the decoded picture in memory. */
export async function openPictureForOneTv(images: SharpLoader, picturePath: string): Promise<WallPicture> {
  return withReadableErrors(async () => {
    const header = await readHeader(images, picturePath)
    return {
      ...getOrientedDimensions(header),
      part: (crop) => openUpright(images, picturePath, { header, crop }),
    }
  })
}

/** Writes the file for a TV. The picture fills the whole screen. */
export async function writePanelFile(picture: Sharp, { width, height }: Size, path: string): Promise<void> {
  await withReadableErrors(() =>
    encodeForPanel(picture.resize(width, height, { fit: 'cover' }), PANEL_QUALITY).toFile(path),
  )
}

/**
 * Writes a thumbnail beside the picture and returns its path. Null if this fails, because recent sends can be listed
 * without thumbnails.
 */
export async function writeThumbnail(images: SharpLoader, picturePath: string): Promise<string | null> {
  const thumbPath = `${picturePath}.thumb.jpg`
  try {
    await images
      .getSharp()(picturePath)
      .resize(THUMBNAIL_EDGE_PX, THUMBNAIL_EDGE_PX, { fit: 'inside' })
      .jpeg({ quality: THUMBNAIL_QUALITY })
      .toFile(thumbPath)
    return thumbPath
  } catch (error) {
    console.warn('[Walls] Thumbnail for saved setup failed:', messageOf(error))
    deleteFileQuietly(thumbPath)
    return null
  }
}

export const deleteFileQuietly = (path: string | null | undefined): void =>
  void (path && rm(path, { force: true }).catch(() => {}))

async function withReadableErrors<T>(work: () => Promise<T>): Promise<T> {
  try {
    return await work()
  } catch (error) {
    throw explainPixelLimitError(error)
  }
}
