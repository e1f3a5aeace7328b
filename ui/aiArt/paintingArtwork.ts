import type { Artwork } from '../../shared/artwork'
import type { PaintingMode } from '../../shared/bridge/aiArt'
import type { Orientation } from '../../shared/bridge/pictures'

/** A painting as the account server lists it. */
export interface PaintingRow {
  id: string
  url: string
  thumbUrl?: string | null
  width?: number | null
  height?: number | null
  orientation?: Orientation | null
  mode?: PaintingMode | null
  prompt?: string | null
  styleLabel?: string | null
  createdAt?: string | null
}

/**
 * A painting in the form that grids and sends accept. Also contains what the server has stored about the painting, such
 * as its prompt.
 */
export type PaintingArtwork = Artwork & PaintingRow

export const titleOfPainting = ({ prompt, mode }: Pick<PaintingRow, 'prompt' | 'mode'>): string =>
  prompt || (mode === 'photo' ? 'Your photo, painted' : 'AI painting')

export function paintingRowToArtwork(row: PaintingRow): PaintingArtwork {
  const { url, thumbUrl, width, height, prompt, styleLabel } = row
  const title = titleOfPainting(row)
  return {
    ...row,
    original: { source: 'ai-art', id: String(row.id) },
    source: 'ai-art',
    title,
    description: prompt || '',
    urls: { full: url, regular: url, thumb: thumbUrl || url },
    metadata: {
      title,
      style: styleLabel,
      date_created: longDate(row.createdAt),
      dimensions: width && height ? `${width} × ${height}` : null,
    },
  }
}

const dateForm = new Intl.DateTimeFormat(undefined, { dateStyle: 'long' })

function longDate(time: string | null | undefined): string | null {
  const date = new Date(time ?? NaN)
  return Number.isNaN(date.getTime()) ? null : dateForm.format(date)
}
