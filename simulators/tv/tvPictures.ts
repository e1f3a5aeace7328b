import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import sharp from 'sharp'
import { renderWork } from '../art/renderWork'
import { findWork } from '../art/works'
import type { Piece } from './gallery'

/**
 * The picture files of one TV. Pictures that were sent to the TV are stored in the folder or, without a folder, in
 * memory.
 */
export class TvPictures {
  private readonly sent = new Map<string, Buffer>()
  private readonly reductions = new Map<string, Promise<Buffer>>()

  constructor(private readonly folder: string | null) {}

  async store(contentId: string, file: Buffer) {
    for (const key of this.reductions.keys()) if (key.startsWith(`${contentId} `)) this.reductions.delete(key)
    if (!this.folder) return void this.sent.set(contentId, file)
    await mkdir(this.folder, { recursive: true })
    await writeFile(this.fileOf(contentId), file)
  }

  /**
   * The file of a piece in its full size. For a picture that was sent to the TV, the file has exactly the bytes that
   * were sent.
   */
  originalFile({ contentId, work, width, height }: Piece): Promise<Buffer> {
    const painted = work && findWork(work)
    if (painted) return renderWork(painted, { width, height })
    return this.folder
      ? readFile(this.fileOf(contentId))
      : Promise.resolve(this.sent.get(contentId) ?? Buffer.alloc(0))
  }

  /** The thumbnail that the TV sends. For a portrait piece, it contains only a strip from the middle. */
  landscapeThumbnail(piece: Piece) {
    return this.reduced(piece, { width: 480, height: 270, fit: 'cover' })
  }

  /** The whole piece, large enough for the TV's screen on the page of the simulated home. */
  largePreview(piece: Piece) {
    const upright = piece.height > piece.width
    return this.reduced(piece, {
      width: upright ? 900 : 1600,
      height: upright ? 1600 : 900,
      fit: 'inside',
    })
  }

  /** The whole piece, small enough for a list. */
  smallPreview(piece: Piece) {
    const size = piece.height > piece.width ? { width: 90, height: 160 } : { width: 160, height: 90 }
    return this.reduced(piece, { ...size, fit: 'inside' })
  }

  private reduced(piece: Piece, size: { width: number; height: number; fit: 'cover' | 'inside' }) {
    const painted = piece.work && findWork(piece.work)
    if (painted) return renderWork(painted, size)
    const key = `${piece.contentId} ${size.fit} ${size.width}`
    const made =
      this.reductions.get(key) ??
      this.originalFile(piece).then((file) => sharp(file).resize(size).jpeg().toBuffer())
    this.reductions.set(key, made)
    return made
  }

  private fileOf(contentId: string) {
    return join(this.folder ?? '', `${contentId}.jpg`)
  }
}
