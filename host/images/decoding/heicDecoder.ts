import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { Worker } from 'node:worker_threads'
import type * as WorkerThreads from 'node:worker_threads'
import type { Metadata } from 'sharp'
import { DEFAULT_MAT_COLOR, type Size } from '../../../shared/frameMatting'
import { assertImageWithinLimits } from './imageLimits'
import { PixelBudget } from './pixelBudget'
import { buildTiffHeader } from './tiffHeader'

interface HeicJob {
  decoder: string
  file: Uint8Array
  size: Size
  /** How many bytes are left free before the pixels, for the TIFF header. */
  headerRoom: number
  /** Red, green and blue of the colour that replaces transparent parts. */
  paper: number[]
}

interface HeicPixels extends Size {
  /**
   * The decoded picture: `headerRoom` free bytes, then three bytes for each pixel. Missing if no picture in the file
   * has the requested size. In this case, `width` and `height` are the size of the file's first picture.
   */
  bytes?: Uint8Array<ArrayBuffer>
}

interface HeicLibrary {
  all(input: { buffer: Uint8Array }): Promise<HeicPicture[]>
}

interface HeicPicture extends Size {
  decode(): Promise<{ data: Uint8ClampedArray }>
}

/**
 * How many pixels are decoded at the same time, unless a single photo has more. Each pixel takes 17 bytes, so the limit
 * is about a gigabyte of memory.
 */
const MAX_PIXELS_UNDER_WAY = 64_000_000
/** Each running decoder needs about 70 MB of memory besides the picture, which is as much as this many pixels need. */
const PIXELS_OF_DECODER = 4_000_000

const HEADER_ROOM_BESIDES_PROFILE = 256

const paper = [...Buffer.from(DEFAULT_MAT_COLOR.slice(1), 'hex')]

/** Decodes HEIC photos in worker threads, because the decoder blocks its thread until a photo is finished. */
export class HeicDecoder {
  private readonly pixelBudget = new PixelBudget(MAX_PIXELS_UNDER_WAY)

  /**
   * Returns the photo as an uncompressed TIFF, upright and in its full size. A TIFF is fast to write and read. It also
   * contains the colour profile, without which the reds in an iPhone's photos look dull. If the file has several
   * pictures, the one whose size is in `header` is decoded.
   */
  async decodeToTiff(
    source: string | Buffer,
    header: Pick<Metadata, 'width' | 'height' | 'icc'>,
  ): Promise<Buffer> {
    const { width, height, icc: profile = Buffer.alloc(0) } = header
    const size = assertImageWithinLimits({ width, height })
    const headerRoom = HEADER_ROOM_BESIDES_PROFILE + profile.length
    const { bytes, ...found } = await this.pixelBudget.runWhenItFits(
      width * height + PIXELS_OF_DECODER,
      async () => {
        const file = typeof source === 'string' ? await readFile(source) : source
        return decodeInWorkerThread({ file, size, headerRoom })
      },
    )
    // If the file contains no picture with the given size, decodes the file's first picture. This call throws if that
    // picture is too large.
    if (!bytes) return this.decodeToTiff(source, { ...found, icc: profile })
    const tiff = Buffer.from(bytes.buffer)
    buildTiffHeader({ ...size, pixelsAt: headerRoom, profile }).copy(tiff)
    return tiff
  }
}

function decodeInWorkerThread(job: Omit<HeicJob, 'decoder' | 'paper'>): Promise<HeicPixels> {
  const decoder = createRequire(import.meta.url).resolve('heic-decode')
  return new Promise((resolve, reject) => {
    const worker = new Worker(`(${workerMain.toString()})(require)`, {
      eval: true,
      workerData: { ...job, decoder, paper } satisfies HeicJob,
    })
    worker.once('message', resolve)
    worker.once('error', (cause) =>
      reject(new Error('Input file contains unsupported image format', { cause })),
    )
    worker.once('exit', () => reject(new Error('The HEIC decoder ended without a picture')))
  })
}

/**
 * Runs in the worker, which gets this function as source text, so that no separate file is needed. Therefore, the
 * function can't use anything that is defined outside it.
 */
async function workerMain(load: NodeJS.Require): Promise<void> {
  const { parentPort, workerData } = load('node:worker_threads') as typeof WorkerThreads
  const { decoder, file, size, headerRoom, paper } = workerData as HeicJob
  const pictures = await (load(decoder) as HeicLibrary).all({ buffer: file })
  const picture = pictures.find(({ width, height }) => width === size.width && height === size.height)
  if (!picture) {
    const { width, height } = pictures[0]!
    return parentPort!.postMessage({ width, height } satisfies HeicPixels)
  }
  const { data } = await picture.decode()
  const bytes = new Uint8Array(headerRoom + size.width * size.height * 3)
  for (let from = 0, to = headerRoom; from < data.length; from += 4, to += 3) {
    bytes[to] = data[from]!
    bytes[to + 1] = data[from + 1]!
    bytes[to + 2] = data[from + 2]!
    const opacity = data[from + 3]! / 255
    for (let i = 0; opacity < 1 && i < 3; i++) {
      bytes[to + i] = Math.round(data[from + i]! * opacity + paper[i]! * (1 - opacity))
    }
  }
  parentPort!.postMessage({ ...size, bytes } satisfies HeicPixels, [bytes.buffer])
}
