import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { randomUUID } from 'node:crypto'
import sharp from 'sharp'
import { paintOrder, type Order } from './orders'
import { isStudy, models, type Study } from './studies'
import { jpegWithCanvasTexture, paintWork, STUDIO } from './studio'
import { PaintingThreads } from './threads'
import type { Work } from './works'

/**
 * Must be increased when the painters change. Pictures are stored between runs, and the old ones would otherwise be
 * used again.
 */
const EDITION = 1

export interface PictureSize {
  /**
   * With only a width or only a height, the work keeps its proportions. With both, it is cropped. With neither, it has
   * its own size.
   */
  width?: number
  height?: number
}

const inWork = new Map<string, Promise<Buffer>>()
let threads: PaintingThreads | null = null

/** Paints in worker threads from now on, so that painting doesn't block this process. */
export function paintInThreads(program: URL): void {
  threads = new PaintingThreads(program)
}

export function pictureOf(work: Work, size: PictureSize = {}): Promise<Buffer> {
  const [width, height] = fullSize(work, size)
  return kept(`${work.id}-${width}x${height}.jpg`, () => develop(work, width, height))
}

/** Paints a picture when it is first requested, and reads it from disk afterwards. */
export function kept(name: string, paint: () => Promise<Buffer>): Promise<Buffer> {
  const folder = join(tmpdir(), `orvella-simulated-art-${EDITION}`)
  const file = join(folder, name)
  const running = inWork.get(file)
  if (running) return running
  const picture = readFile(file)
    .catch(async () => {
      const bytes = await paint()
      // If the picture can't be stored, it is painted again next time. The folder may belong to another user of this
      // computer, or a test may have deleted it.
      await mkdir(folder, { recursive: true })
        .then(() => keep(file, bytes))
        .catch(() => {})
      return bytes
    })
    .finally(() => inWork.delete(file))
  inWork.set(file, picture)
  return picture
}

async function keep(file: string, bytes: Buffer): Promise<void> {
  // Several runs share the folder, so a picture must never be visible half-written.
  const part = `${file}.${randomUUID()}`
  await writeFile(part, bytes)
  await rename(part, file)
}

function fullSize(work: Work, { width, height }: PictureSize): [number, number] {
  if (width && height) return [width, height]
  if (width) return [width, Math.max(1, Math.round((width * work.height) / work.width))]
  if (height) return [Math.max(1, Math.round((height * work.width) / work.height)), height]
  return [work.width, work.height]
}

function develop(work: Work, width: number, height: number): Promise<Buffer> {
  if (isStudy(work)) return copyPart(work, width, height)
  return threads ? threads.paint({ id: work.id, width, height }) : paintWork(work, width, height)
}

/** Paints a picture to order. The caller stores it. */
export const makeToOrder = (order: Order): Promise<Buffer> =>
  threads ? threads.paint(order) : paintOrder(order)

/** Studies are made from three sizes of their painting. All thumbnails of studies use the smallest one. */
const modelSizes = [640, 1200, STUDIO]

function modelSize({ width, height }: Work, longSide: number) {
  const scale = longSide / Math.max(width, height)
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}

/** Paints the originals from which thumbnails of studies are made, so that later searches show pictures quickly. */
export async function paintModels(): Promise<void> {
  for (const painting of models) await pictureOf(painting, modelSize(painting, modelSizes[0]!))
}

async function copyPart(study: Study, width: number, height: number): Promise<Buffer> {
  const { painting, part } = study
  const wanted = Math.max(width, height) / 1.6
  const size = modelSize(painting, modelSizes.find((longSide) => wanted <= longSide) ?? STUDIO)
  const { width: across, height: down } = size
  const picture = sharp(await pictureOf(painting, size))
    .extract({
      left: Math.floor(part.left * across),
      top: Math.floor(part.top * down),
      width: Math.max(1, Math.floor(part.width * across)),
      height: Math.max(1, Math.floor(part.height * down)),
    })
    .flop(study.isMirrored)
    .resize(width, height, { fit: 'cover' })
    .modulate({ hue: study.hue, saturation: study.saturation, brightness: study.brightness })
  return jpegWithCanvasTexture(picture, width, height)
}
