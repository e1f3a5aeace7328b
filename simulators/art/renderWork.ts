import sharp from 'sharp'
import { paintFromPrompt, type AiPaintingOrder } from './aiPaintings'
import { isVariation, worksWithVariations, type WorkVariation } from './workVariations'
import { addCanvasTextureAndEncode, paintWorkAsJpeg, MAX_PAINTED_SIDE } from './paintWorkAsJpeg'
import { PaintingWorkerPool } from './paintingWorkerPool'
import { readCachedOrPaint } from './pictureCache'
import type { Work } from './works'

export interface PictureSize {
  /**
   * With only a width or only a height, the work keeps its proportions. With both, the work is cropped. With neither,
   * the picture has the work's own size.
   */
  width?: number
  height?: number
}

let workers: PaintingWorkerPool | null = null

/** Paints in worker threads from now on, so that painting doesn't block this process. */
export function startPaintingWorkers(workerFile: URL): void {
  workers = new PaintingWorkerPool(workerFile)
}

/**
 * A work as a JPEG. The first request for each size paints the work, and later requests read the picture from the
 * cache.
 */
export function renderWork(work: Work, size: PictureSize = {}): Promise<Buffer> {
  const [width, height] = sizeInPixels(work, size)
  return readCachedOrPaint(`${work.id}-${width}x${height}.jpg`, () => createPicture(work, width, height))
}

function sizeInPixels(work: Work, { width, height }: PictureSize): [number, number] {
  if (width && height) return [width, height]
  if (width) return [width, Math.max(1, Math.round((width * work.height) / work.width))]
  if (height) return [Math.max(1, Math.round((height * work.width) / work.height)), height]
  return [work.width, work.height]
}

function createPicture(work: Work, width: number, height: number): Promise<Buffer> {
  if (isVariation(work)) return renderVariation(work, width, height)
  return workers ? workers.paint({ id: work.id, width, height }) : paintWorkAsJpeg(work, width, height)
}

export const createAiPainting = (order: AiPaintingOrder): Promise<Buffer> =>
  workers ? workers.paint(order) : paintFromPrompt(order)

/**
 * The sizes in which the originals of variations are painted, as pixels of the longer side. Each variation is cut out
 * of such a picture. The smallest size is enough for thumbnails.
 */
const originalSizes = [640, 1200, MAX_PAINTED_SIDE]

function sizeOfOriginal({ width, height }: Work, longSide: number) {
  const scale = longSide / Math.max(width, height)
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}

/** Paints all originals in the smallest size in advance, so that searches quickly show the thumbnails of variations. */
export async function cacheVariationOriginals(): Promise<void> {
  for (const original of worksWithVariations)
    await renderWork(original, sizeOfOriginal(original, originalSizes[0]!))
}

async function renderVariation(variation: WorkVariation, width: number, height: number): Promise<Buffer> {
  const { original, part } = variation
  const wanted = Math.max(width, height) / 1.6
  const size = sizeOfOriginal(
    original,
    originalSizes.find((longSide) => wanted <= longSide) ?? MAX_PAINTED_SIDE,
  )
  const { width: across, height: down } = size
  const picture = sharp(await renderWork(original, size))
    .extract({
      left: Math.floor(part.left * across),
      top: Math.floor(part.top * down),
      width: Math.max(1, Math.floor(part.width * across)),
      height: Math.max(1, Math.floor(part.height * down)),
    })
    .flop(variation.isMirrored)
    .resize(width, height, { fit: 'cover' })
    .modulate({ hue: variation.hue, saturation: variation.saturation, brightness: variation.brightness })
  return addCanvasTextureAndEncode(picture, width, height)
}
