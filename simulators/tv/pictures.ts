import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import sharp from 'sharp'
import { pictureOf } from '../art/gallery'
import { findWork } from '../art/works'
import type { Piece } from './gallery'

/** The pictures behind the pieces of one TV. What was sent lies in the folder when there is one, else in memory. */
export class TvPictures {
  private readonly sent = new Map<string, Buffer>()
  private readonly previews = new Map<string, Promise<Buffer>>()

  constructor(private readonly folder: string | null) {}

  async put(contentId: string, file: Buffer) {
    this.previews.clear()
    if (!this.folder) return void this.sent.set(contentId, file)
    await mkdir(this.folder, { recursive: true })
    await writeFile(this.fileOf(contentId), file)
  }

  /** The very bytes that were sent, or the painted work. */
  get({ contentId, work, width, height }: Piece): Promise<Buffer> {
    const painted = work && findWork(work)
    if (painted) return pictureOf(painted, { width, height })
    return this.folder
      ? readFile(this.fileOf(contentId))
      : Promise.resolve(this.sent.get(contentId) ?? Buffer.alloc(0))
  }

  /** What the TV hands out as a thumbnail: of an upright piece only a strip across its middle. */
  thumbnail(piece: Piece) {
    return this.preview(piece, 480, 270)
  }

  /** The piece as a JPEG of this size, cut to fill it. */
  preview(piece: Piece, width: number, height: number): Promise<Buffer> {
    const key = `${piece.contentId} ${width}x${height}`
    const painted = piece.work && findWork(piece.work)
    const made =
      this.previews.get(key) ??
      (painted
        ? pictureOf(painted, { width, height })
        : this.get(piece).then((file) => sharp(file).resize(width, height).jpeg().toBuffer()))
    this.previews.set(key, made)
    return made
  }

  private fileOf(contentId: string) {
    return join(this.folder ?? '', `${contentId}.jpg`)
  }
}
