import { createRequire } from 'node:module'
import { stat } from 'node:fs/promises'
import type Sharp from 'sharp'
import type { Metadata, SharpInput, SharpOptions } from 'sharp'
import { messageOf } from '../../shared/messageOf'
import { HeicDecoder } from './heicDecoder'
import { MAX_INPUT_PIXELS } from './imageLimits'

export type ImageLibrary = typeof Sharp

/** A file's path, or a file's bytes in memory. */
export type ImageSource = string | Buffer

/**
 * Some phones write a wrong byte into the header of a good photo, and scanners write tags out of order. Those are
 * warnings; a photo that was copied only half is an error all the same.
 */
const openingRules = { limitInputPixels: MAX_INPUT_PIXELS, failOn: 'error' } as const

/** Large enough for the largest thumbnail and for finding a crop. */
const SMALL_COPY_EDGE_PX = 1024
const KEPT_SMALL_COPIES = 8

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
   * photo is decoded here. Everything that opens a person's own file or a download passes it through this, and
   * bytes before anything else is asked about them.
   */
  async toDecodable(source: ImageSource, header?: Metadata): Promise<ImageSource> {
    if (Buffer.isBuffer(source) && isSvg(source)) {
      throw new Error('Input file contains unsupported image format')
    }
    const known = header ?? (await this.getImageLibrary()(source, { limitInputPixels: false }).metadata())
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
      // Its cache keeps files open, and Windows neither moves nor deletes an open file.
      uncapped.cache(false)
      // A small SVG can take minutes, even for its size alone. Our own ones are never files.
      uncapped.block({ operation: ['VipsForeignLoadSvgFile'] })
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

/** Begins like a text or like a packed one, as no other kind of picture does. */
const isSvg = (bytes: Buffer): boolean => /^[\t\n\r <\x1f\xef]/.test(bytes.toString('latin1', 0, 1))

/** A picture made from options alone, such as a blank canvas. */
const isOptions = (input: unknown): input is SharpOptions =>
  typeof input === 'object' && input !== null && Object.getPrototypeOf(input) === Object.prototype
