import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { Worker } from 'node:worker_threads'
import type * as WorkerThreads from 'node:worker_threads'
import type { Metadata } from 'sharp'
import { PixelRoom } from './pixelRoom'
import { buildTiffHeader } from './tiffHeader'

interface HeicJob {
  decoder: string
  file: Uint8Array
  /** Bytes to leave free before the pixels. */
  headerRoom: number
}

interface HeicPixels {
  width: number
  height: number
  /** The free room, then three bytes for each pixel. */
  bytes: Uint8Array<ArrayBuffer>
}

type DecodeHeic = (input: {
  buffer: Uint8Array
}) => Promise<{ width: number; height: number; data: Uint8ClampedArray }>

/** While it is decoded, a pixel takes 17 bytes: with so many of them under way, it's about a gigabyte. */
const MAX_PIXELS_UNDER_WAY = 64_000_000
/** The decoder itself takes as much memory as these. */
const PIXELS_OF_DECODER = 4_000_000

const HEADER_ROOM_BESIDES_PROFILE = 256

/** Decodes HEIC photos beside the host's own thread, which must answer its TVs meanwhile. */
export class HeicDecoder {
  private readonly room = new PixelRoom(MAX_PIXELS_UNDER_WAY)

  /**
   * An uncompressed TIFF: it is written and read at the speed of memory, and carries the colour profile, without
   * which an iPhone's reds turn dull. Its pixels are upright already.
   */
  decode(
    source: string | Buffer,
    { width, height, icc: profile = Buffer.alloc(0) }: Pick<Metadata, 'width' | 'height' | 'icc'>,
  ): Promise<Buffer> {
    return this.room.run(width * height + PIXELS_OF_DECODER, () => decodeNow(source, profile))
  }
}

async function decodeNow(source: string | Buffer, profile: Buffer): Promise<Buffer> {
  const file = typeof source === 'string' ? await readFile(source) : source
  const headerRoom = HEADER_ROOM_BESIDES_PROFILE + profile.length
  const { width, height, bytes } = await runWorker({ file, headerRoom })
  const tiff = Buffer.from(bytes.buffer)
  buildTiffHeader({ width, height, pixelsAt: headerRoom, profile }).copy(tiff)
  return tiff
}

function runWorker(job: Omit<HeicJob, 'decoder'>): Promise<HeicPixels> {
  const decoder = createRequire(import.meta.url).resolve('heic-decode')
  return new Promise((resolve, reject) => {
    const worker = new Worker(`(${decodeInWorker.toString()})(require)`, {
      eval: true,
      workerData: { ...job, decoder } satisfies HeicJob,
    })
    worker.once('message', resolve)
    worker.once('error', (cause) =>
      reject(new Error('Input file contains unsupported image format', { cause })),
    )
    worker.once('exit', () => reject(new Error('The HEIC decoder ended without a picture')))
  })
}

/** Runs in the worker from its own text, so that the bundled host needs no second file. It sees nothing around it. */
async function decodeInWorker(load: NodeJS.Require): Promise<void> {
  const { parentPort, workerData } = load('node:worker_threads') as typeof WorkerThreads
  const { decoder, file, headerRoom } = workerData as HeicJob
  const { width, height, data } = await (load(decoder) as DecodeHeic)({ buffer: file })
  const bytes = new Uint8Array(headerRoom + width * height * 3)
  for (let from = 0, to = headerRoom; from < data.length; from += 4, to += 3) {
    bytes[to] = data[from]!
    bytes[to + 1] = data[from + 1]!
    bytes[to + 2] = data[from + 2]!
  }
  parentPort!.postMessage({ width, height, bytes } satisfies HeicPixels, [bytes.buffer])
}
