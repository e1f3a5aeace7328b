import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { randomUUID } from 'node:crypto'
import sharp from 'sharp'
import { paint, type Motif } from './canvas'
import { colourField } from './painters/colourFields'
import { flowers } from './painters/flowers'
import { hills } from './painters/hills'
import { pattern } from './painters/patterns'
import { sea } from './painters/seas'
import { sky } from './painters/skies'
import { stillLife } from './painters/stillLifes'
import { wood } from './painters/woods'
import { makeNoise, Random } from './random'
import type { Kind, Work } from './works'

const painters: Record<Kind, (random: Random, aspect: number) => Motif> = {
  sky,
  hills,
  sea,
  'still life': stillLife,
  flowers,
  'colour field': colourField,
  pattern,
  wood,
}

/** Raise it when the painters change: finished pictures are kept between runs. */
const EDITION = 1
/** Pictures are painted up to this size and enlarged beyond it, on a grain of their own. */
const STUDIO = 2000

export interface PictureSize {
  /** One of the two keeps the work's shape; both crop it to fill. Without any, the work's own size. */
  width?: number
  height?: number
}

const inWork = new Map<string, Promise<Buffer>>()

/** The work as a JPEG, painted at the first request and kept on disk from then on. */
export function pictureOf(work: Work, size: PictureSize = {}): Promise<Buffer> {
  const [width, height] = fullSize(work, size)
  const folder = join(tmpdir(), `orvella-simulated-art-${EDITION}`)
  const file = join(folder, `${work.id}-${width}x${height}.jpg`)
  const running = inWork.get(file)
  if (running) return running
  const picture = readFile(file)
    .catch(async () => {
      await mkdir(folder, { recursive: true })
      const bytes = await develop(work, width, height)
      await keep(file, bytes)
      return bytes
    })
    .finally(() => inWork.delete(file))
  inWork.set(file, picture)
  return picture
}

async function keep(file: string, bytes: Buffer): Promise<void> {
  // Several runs share the folder: nobody may see half a picture.
  const part = `${file}.${randomUUID()}`
  try {
    await writeFile(part, bytes)
    await rename(part, file)
  } catch (error) {
    // A test that ends while a picture is painted takes its folder away.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
  }
}

function fullSize(work: Work, { width, height }: PictureSize): [number, number] {
  if (width && height) return [width, height]
  if (width) return [width, Math.max(1, Math.round((width * work.height) / work.width))]
  if (height) return [Math.max(1, Math.round((height * work.width) / work.height)), height]
  return [work.width, work.height]
}

async function develop(work: Work, width: number, height: number): Promise<Buffer> {
  const scale = Math.max(width / work.width, height / work.height)
  const longSide = Math.min(STUDIO, Math.ceil(Math.max(work.width, work.height) * scale))
  const reduce = longSide / Math.max(work.width, work.height)
  const random = new Random(work.id)
  const motif = painters[work.kind](random, work.width / work.height)
  const painted = await paint(
    motif,
    random,
    Math.max(1, Math.round(work.width * reduce)),
    Math.max(1, Math.round(work.height * reduce)),
  )
  const raw = { width: painted.width, height: painted.height, channels: 3 as const }
  let picture = sharp(painted.data, { raw }).resize(width, height, { fit: 'cover' })
  if (Math.min(width, height) >= grainSize) {
    picture = picture.composite([{ input: await grain(), tile: true, blend: 'soft-light' }])
  }
  return picture.jpeg({ quality: 86 }).toBuffer()
}

const grainSize = 512
let woven: Promise<Buffer> | null = null

/** The threads of a canvas. */
function grain(): Promise<Buffer> {
  const noise = makeNoise(new Random('canvas'))
  woven ??= sharp(
    Uint8Array.from({ length: grainSize * grainSize }, (_, index) => {
      const x = index % grainSize
      const y = Math.floor(index / grainSize)
      const threads = Math.sin((x * Math.PI) / 2) * Math.sin((y * Math.PI) / 2 + (x & 4))
      return 128 + threads * 12 + (noise(x * 0.9, y * 0.9) - 0.5) * 58
    }),
    { raw: { width: grainSize, height: grainSize, channels: 1 } },
  )
    .toColourspace('srgb')
    .png()
    .toBuffer()
  return woven
}
