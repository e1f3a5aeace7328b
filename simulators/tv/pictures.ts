import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import sharp from 'sharp'
import type { Piece } from './gallery'

const THUMBNAIL = { width: 480, height: 270 }

/** The pictures behind the pieces on one TV: in a folder when there is one, else in memory. */
export class TvPictures {
  private readonly kept = new Map<string, Buffer>()
  private readonly thumbnails = new Map<string, Promise<Buffer>>()

  constructor(private readonly folder: string | null) {}

  async put(contentId: string, bytes: Buffer) {
    this.thumbnails.delete(contentId)
    if (!this.folder) return void this.kept.set(contentId, bytes)
    await mkdir(this.folder, { recursive: true })
    await writeFile(this.file(contentId), bytes)
  }

  async remove(contentId: string) {
    this.thumbnails.delete(contentId)
    this.kept.delete(contentId)
    if (this.folder) await rm(this.file(contentId), { force: true })
  }

  /** The very bytes that were sent, or the picture that has hung there from the start. */
  async get(piece: Piece): Promise<Buffer> {
    if (piece.drawn !== null) return draw(piece.drawn, piece.width, piece.height)
    if (this.folder) return readFile(this.file(piece.contentId))
    return this.kept.get(piece.contentId) ?? Buffer.alloc(0)
  }

  /** What the TV hands out as a preview: of an upright piece only a strip across its middle. */
  thumbnail(piece: Piece): Promise<Buffer> {
    let made = this.thumbnails.get(piece.contentId)
    if (!made) {
      made = this.get(piece).then((bytes) =>
        sharp(bytes)
          .resize({ ...THUMBNAIL, fit: 'cover' })
          .jpeg()
          .toBuffer(),
      )
      this.thumbnails.set(piece.contentId, made)
    }
    return made
  }

  private file(contentId: string) {
    return join(this.folder ?? '', `${contentId}.jpg`)
  }
}

function draw(number: number, width: number, height: number) {
  const hue = (number * 47) % 360
  const hills = [0.55, 0.7, 0.85]
    .map(
      (y, i) =>
        `<path d="M0 ${height * y} Q ${width * (0.2 + 0.2 * i)} ${height * (y - 0.2)} ${width} ${height * y} V ${height} H 0 Z" fill="hsl(${hue + 25 * i} 35% ${45 - 12 * i}%)"/>`,
    )
    .join('')
  const sky = `<rect width="100%" height="100%" fill="hsl(${hue} 45% 78%)"/>`
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${sky}${hills}</svg>`
  return sharp(Buffer.from(svg)).jpeg({ quality: 88 }).toBuffer()
}
