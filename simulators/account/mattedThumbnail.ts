import sharp from 'sharp'
import { renderWork } from '../art/renderWork'
import type { Work } from '../art/works'

const SCREEN = { width: 480, height: 270 }
const BORDER = 27
const GAP = 11

/**
 * Draws one or more pictures side by side in a mat, like the thumbnails that the application uploads for pictures with
 * a mat and for collages.
 */
export async function renderMattedThumbnail(pictures: readonly Work[]): Promise<Buffer> {
  const height = SCREEN.height - 2 * BORDER
  const across = SCREEN.width - 2 * BORDER - GAP * (pictures.length - 1)
  const width = Math.floor(across / pictures.length)
  const openings = pictures.map(async (work, index) => ({
    input: await sharp(await renderWork(work, { width: 400 }))
      .resize(width, height, { fit: 'cover' })
      .toBuffer(),
    left: BORDER + index * (width + GAP),
    top: BORDER,
  }))
  return sharp({ create: { ...SCREEN, channels: 3, background: '#f3efe6' } })
    .composite(await Promise.all(openings))
    .jpeg()
    .toBuffer()
}
