import { createRequire } from 'node:module'
import { stat } from 'node:fs/promises'
import type Sharp from 'sharp'
import type { Metadata, SharpInput, SharpOptions } from 'sharp'
import { messageOf } from '../../../shared/messageOf'
import { HeicDecoder } from './heicDecoder'
import { MAX_INPUT_PIXELS } from './imageLimits'

export type SharpModule = typeof Sharp

/** A file's path, or a file's bytes in memory. */
export type ImageSource = string | Buffer

/**
 * `failOn: 'error'` makes sharp ignore warnings. Some phones and scanners write small mistakes into the headers of good
 * pictures. Incomplete files still cause an error.
 */
const openingRules = { limitInputPixels: MAX_INPUT_PIXELS, failOn: 'error' } as const

/** The longest edge of the copies that are kept for previews. The largest preview is the one in the crop dialog. */
const SMALL_COPY_EDGE_PX = 1920
const KEPT_SMALL_COPIES = 8

/**
 * Loads sharp, the module that decodes and draws pictures, with Orvella's settings. All other code gets sharp only
 * from here. Also converts HEIC photos, which sharp can't decode.
 */
export class SharpLoader {
  private sharp: SharpModule | null = null
  private loadFailure: Error | null = null
  private readonly smallCopies = new Map<string, Promise<Buffer>>()
  private readonly photosUnderWay = new Map<string, Promise<Buffer>>()

  constructor(
    private readonly load = () => createRequire(import.meta.url)('sharp') as SharpModule,
    private readonly heic: Pick<HeicDecoder, 'decodeToTiff'> = new HeicDecoder(),
  ) {}

  /** Returns sharp. It refuses pictures with more than `MAX_INPUT_PIXELS`, unless the caller sets another limit. */
  getSharp(): SharpModule {
    if (this.loadFailure) throw this.loadFailure
    this.sharp ??= this.loadAndConfigure()
    return this.sharp
  }

  /**
   * Converts an iPhone's HEIC photo into a format that sharp can decode, and returns any other picture unchanged. Pass
   * every photo and download through this function before you open it with sharp. The function throws for SVG data,
   * which can take minutes to open, so call it on downloaded data before anything else.
   */
  async toDecodable(source: ImageSource, header?: Metadata): Promise<ImageSource> {
    if (Buffer.isBuffer(source) && isSvg(source)) {
      throw new Error('Input file contains unsupported image format')
    }
    const known = header ?? (await this.getSharp()(source, { limitInputPixels: false }).metadata())
    if (known.compression !== 'hevc') return source
    if (Buffer.isBuffer(source)) return this.heic.decodeToTiff(source, known)
    // All TVs of a wall get their parts of a photo at the same time, so its file is decoded once for them.
    const photo =
      this.photosUnderWay.get(source) ??
      this.heic.decodeToTiff(source, known).finally(() => this.photosUnderWay.delete(source))
    this.photosUnderWay.set(source, photo)
    return photo
  }

  /**
   * Returns a picture for previews, in a format that sharp can decode. For an iPhone's HEIC photo, this is a small
   * copy. The last few copies are kept, because decoding a photo takes seconds and an import needs each photo several
   * times.
   */
  async toDecodableAndShrinkIfHeic(imagePath: string): Promise<ImageSource> {
    const header = await this.getSharp()(imagePath).metadata()
    if (header.compression !== 'hevc') return this.toDecodable(imagePath, header)
    const { mtimeMs, size } = await stat(imagePath)
    const key = `${imagePath}|${mtimeMs}|${size}`
    const copy =
      this.smallCopies.get(key) ??
      this.heic.decodeToTiff(imagePath, header).then((photo) => this.shrink(photo))
    this.smallCopies.delete(key)
    this.smallCopies.set(key, copy)
    copy.catch(() => this.smallCopies.delete(key))
    const [oldest] = this.smallCopies.keys()
    if (this.smallCopies.size > KEPT_SMALL_COPIES) this.smallCopies.delete(oldest!)
    return copy
  }

  private shrink(photo: Buffer): Promise<Buffer> {
    return this.getSharp()(photo)
      .resize(SMALL_COPY_EDGE_PX, SMALL_COPY_EDGE_PX, { fit: 'inside', withoutEnlargement: true })
      .jpeg({ quality: 95, optimiseCoding: false })
      .toBuffer()
  }

  private loadAndConfigure(): SharpModule {
    try {
      const uncapped = this.load()
      // On Linux, sharp uses one thread by default. A second thread saves a quarter of the time, while more threads
      // would only cost memory.
      uncapped.concurrency(2)
      // sharp's cache keeps files open, and Windows can't move or delete an open file.
      uncapped.cache(false)
      // Even reading the size of a small SVG file can take minutes, so sharp must not open SVG files. Orvella's own
      // SVGs are never saved as files, so they still work.
      uncapped.block({ operation: ['VipsForeignLoadSvgFile'] })
      return new Proxy(uncapped, {
        apply: (sharp, _this, [input, options]: [SharpInput | SharpOptions, SharpOptions?]) =>
          isOptions(input)
            ? sharp({ ...openingRules, ...input })
            : sharp(input, { ...openingRules, ...options }),
      })
    } catch (error) {
      this.loadFailure = runtimeNotLoadedError(error)
      throw this.loadFailure
    }
  }
}

export const runtimeNotLoadedError = (cause: unknown) =>
  new Error(`Image processing runtime could not be loaded. ${messageOf(cause)}`, { cause })

/**
 * Whether a file may be an SVG. SVG files begin with white space, "<" or a byte order mark, or are compressed with
 * gzip.
 */
const isSvg = (bytes: Buffer): boolean => /^[\t\n\r <\x1f\xef]/.test(bytes.toString('latin1', 0, 1))

/** Whether sharp's first argument contains options instead of a picture, for example to create a blank canvas. */
const isOptions = (input: unknown): input is SharpOptions =>
  typeof input === 'object' && input !== null && Object.getPrototypeOf(input) === Object.prototype
