import { createRequire } from 'node:module'
import { stat } from 'node:fs/promises'
import type Sharp from 'sharp'
import type { Metadata, SharpInput, SharpOptions } from 'sharp'
import { messageOf } from '../../shared/messageOf'
import { HeicDecoder } from './heicDecoder'

export type ImageLibrary = typeof Sharp

/** A file's path, or a file's bytes in memory. */
export type ImageSource = string | Buffer

/** The longest edge of a picture that we open: a giant scan must not stall the host or fill its memory. */
export const MAX_IMAGE_EDGE_PX = 10_000
export const MAX_INPUT_PIXELS = MAX_IMAGE_EDGE_PX ** 2

/**
 * Some phones write a wrong byte into the header of a good photo, and scanners write tags out of order. Those are
 * warnings; a photo that was copied only half is an error all the same.
 */
const openingRules = { limitInputPixels: MAX_INPUT_PIXELS, failOn: 'error' } as const

export const IMAGE_TOO_LARGE = 'IMAGE_TOO_LARGE'

const longestEdge = MAX_IMAGE_EDGE_PX.toLocaleString('en')
export const IMAGE_TOO_LARGE_MESSAGE = `This image is too large to open. Orvella supports images up to ${longestEdge} × ${longestEdge} pixels.`

/** Large enough for the largest thumbnail and for finding a crop. */
const SMALL_COPY_EDGE_PX = 1024
const KEPT_SMALL_COPIES = 8

const imageTooLarge = (cause: unknown) =>
  Object.assign(new Error(IMAGE_TOO_LARGE_MESSAGE, { cause }), { code: IMAGE_TOO_LARGE })

/** Callers test a header with it before they decode: the cap on pixels alone lets a very wide picture through. */
export function assertImageWithinLimits<T extends { width?: number; height?: number }>(metadata: T): T {
  const width = Number(metadata.width) || 0
  const height = Number(metadata.height) || 0
  if (Math.max(width, height) > MAX_IMAGE_EDGE_PX || width * height > MAX_INPUT_PIXELS) {
    throw imageTooLarge(new Error(`Input image ${width}x${height} exceeds pixel limit`))
  }
  return metadata
}

/** The library's own refusal of too many pixels becomes the error that users understand. */
export function normalizeImageLibraryError(error: unknown): unknown {
  return error instanceof Error && /exceeds pixel limit/i.test(error.message) ? imageTooLarge(error) : error
}

/** The one way to the image library. */
export class ImageLibraryService {
  private library: ImageLibrary | null = null
  private loadFailure: Error | null = null
  private readonly smallCopies = new Map<string, Promise<Buffer>>()

  constructor(
    private readonly load = () => createRequire(import.meta.url)('sharp') as ImageLibrary,
    private readonly heic: Pick<HeicDecoder, 'decode'> = new HeicDecoder(),
  ) {}

  /** The library as it is, but no picture opens beyond the cap unless the caller names its own. */
  getImageLibrary(): ImageLibrary {
    if (this.loadFailure) throw this.loadFailure
    this.library ??= this.loadCapped()
    return this.library
  }

  /**
   * What the library can decode, from any picture. It reads an iPhone's HEIC only as far as the header, so such a
   * photo is decoded here. Everything that opens a person's own file passes it through this.
   */
  async toDecodable(source: ImageSource, header?: Metadata): Promise<ImageSource> {
    const known = header ?? (await this.getImageLibrary()(source).metadata())
    return known.compression === 'hevc' ? this.heic.decode(source, known) : source
  }

  /**
   * The same for previews. The last few HEIC photos are kept small, since an import asks several things about each
   * at once and decoding takes seconds.
   */
  async toSmallDecodable(imagePath: string): Promise<ImageSource> {
    const header = await this.getImageLibrary()(imagePath).metadata()
    if (header.compression !== 'hevc') return imagePath
    const { mtimeMs, size } = await stat(imagePath)
    const key = `${imagePath}|${mtimeMs}|${size}`
    const copy =
      this.smallCopies.get(key) ?? this.heic.decode(imagePath, header).then((photo) => this.shrink(photo))
    this.smallCopies.delete(key)
    this.smallCopies.set(key, copy)
    copy.catch(() => this.smallCopies.delete(key))
    const [oldest] = this.smallCopies.keys()
    if (this.smallCopies.size > KEPT_SMALL_COPIES) this.smallCopies.delete(oldest!)
    return copy
  }

  private shrink(photo: Buffer): Promise<Buffer> {
    return this.getImageLibrary()(photo)
      .resize(SMALL_COPY_EDGE_PX, SMALL_COPY_EDGE_PX, { fit: 'inside', withoutEnlargement: true })
      .png({ compressionLevel: 1 })
      .toBuffer()
  }

  private loadCapped(): ImageLibrary {
    try {
      const uncapped = this.load()
      // Its own choice on Linux is one. The second makes a picture a quarter quicker, more only cost memory.
      uncapped.concurrency(2)
      return new Proxy(uncapped, {
        apply: (library, _this, [input, options]: [SharpInput | SharpOptions, SharpOptions?]) =>
          isOptions(input)
            ? library({ ...openingRules, ...input })
            : library(input, { ...openingRules, ...options }),
      })
    } catch (error) {
      const reason = messageOf(error)
      this.loadFailure = new Error(`Image processing runtime could not be loaded. ${reason}`, {
        cause: error,
      })
      throw this.loadFailure
    }
  }
}

/** A picture made from options alone, such as a blank canvas. */
const isOptions = (input: unknown): input is SharpOptions =>
  typeof input === 'object' && input !== null && Object.getPrototypeOf(input) === Object.prototype
