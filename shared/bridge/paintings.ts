import type { Orientation } from './pictures'

export type PaintingMode = 'photo' | 'describe'

/** What the account server paints a picture from. */
export interface PaintingOrder {
  mode: PaintingMode
  prompt: string
  style: string
  orientation: Orientation
  photoBase64: string | null
}
