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

/** Opens a part of a picture, or all of it. */
export type OpenPart = (box?: Rect) => Promise<Sharp>

export interface WallPicture extends Size {
  part: OpenPart
}

/** Opens a picture for several TVs: it is decoded once, and each TV's part is cut from the result. */
export async function openForSeveralTvs(images: SharpLoader, path: string): Promise<WallPicture> {
  return understood(async () => {
    const header = await readHeader(images, path)
    const { input, raw } = await toRaw(await openUpright(images, path, { header }))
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
export async function openForOneTv(images: SharpLoader, path: string): Promise<WallPicture> {
  return understood(async () => {
    const header = await readHeader(images, path)
    return {
      ...getOrientedDimensions(header),
      part: (crop) => openUpright(images, path, { header, crop }),
    }
  })
}

/** Writes the file for a TV. The picture fills the whole screen. */
export async function writePanelFile(picture: Sharp, { width, height }: Size, path: string): Promise<void> {
  await understood(() =>
    encodeForPanel(picture.resize(width, height, { fit: 'cover' }), PANEL_QUALITY).toFile(path),
  )
}

/** Returns null if the thumbnail can't be made, because a recent send can also be listed without one. */
export async function writeThumbnail(images: SharpLoader, path: string): Promise<string | null> {
  const thumbPath = `${path}.thumb.jpg`
  try {
    await images
      .getSharp()(path)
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

async function understood<T>(work: () => Promise<T>): Promise<T> {
  try {
    return await work()
  } catch (error) {
    throw explainPixelLimitError(error)
  }
}
