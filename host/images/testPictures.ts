import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { testFolder } from '../storage/testFolder'
import { DownloadRetries } from './downloads/downloadRetries'
import { ImageProcessor } from './imageProcessor'
import { unrestrictedAccess, PictureFiles } from './pictureFiles'
import type { DownloadTools } from './downloads/downloads'
import { createInProcessPictureWork, type PictureWork } from './process/pictureWork'

export type Color = [red: number, green: number, blue: number]

export const RED: Color = [230, 60, 40]
export const BLUE: Color = [40, 90, 200]

/**
 * Photos as a phone saves them: the pixels are rotated by 90°, and the metadata says how to display the photo. When
 * displayed, the photos are 64 × 128 pixels, with red above blue. The HEIC has Display P3 colours. The JPEG's metadata
 * contains the place and the camera.
 */
export const phonePhotos = {
  heic: () => Promise.resolve(readFileSync(new URL('phonePhoto.heic', import.meta.url))),
  jpeg: () =>
    plainPicture(128, 64, BLUE)
      .composite([
        { input: { create: { width: 64, height: 64, channels: 3, background: rgb(RED) } }, left: 0, top: 0 },
      ])
      .withExif({ IFD0: { Make: 'Phone' }, IFD3: { GPSLatitudeRef: 'N', GPSLatitude: '52/1 31/1 0/1' } })
      .withMetadata({ orientation: 6 })
      .jpeg({ quality: 95, chromaSubsampling: '4:4:4' })
      .toBuffer(),
}

const rgb = ([r, g, b]: Color) => ({ r, g, b })

export const plainPicture = (width: number, height: number, color: Color = RED) =>
  sharp({ create: { width, height, channels: 3, background: rgb(color) } })

/** An `ImageProcessor` with its own temp folder, and a function that puts pictures into that folder. */
export function createTestImageProcessor({
  work,
  timeLimits,
  contact,
}: {
  work?: Partial<PictureWork>
  timeLimits?: DownloadTools['timeLimits']
  contact?: string
} = {}) {
  const folder = testFolder()
  const files = new PictureFiles(unrestrictedAccess, folder)
  return {
    folder,
    pictures: new ImageProcessor(
      { ...createInProcessPictureWork(), ...work },
      {
        files,
        accountServer: 'http://127.0.0.1:9',
        contact,
        retries: new DownloadRetries(0),
        ...(timeLimits && { timeLimits }),
      },
    ),
    put(name: string, bytes: Uint8Array): string {
      const path = join(folder, name)
      writeFileSync(path, bytes)
      return path
    },
  }
}

export interface Pixels {
  width: number
  height: number
  at(x: number, y: number): Color
}

export async function readPixels(picture: string | Buffer): Promise<Pixels> {
  const { data, info } = await sharp(picture).raw().toBuffer({ resolveWithObject: true })
  return {
    width: info.width,
    height: info.height,
    at(x, y) {
      const start = (Math.round(y) * info.width + Math.round(x)) * 3
      return [data[start]!, data[start + 1]!, data[start + 2]!]
    },
  }
}

/** Compares colours with a tolerance, because encoding changes them a little. */
export const isSimilarColor = (color: Color, expected: Color, tolerance = 8) =>
  color.every((channel, i) => Math.abs(channel - expected[i]!) <= tolerance)
