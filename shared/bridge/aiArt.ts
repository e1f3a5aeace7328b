import type { Orientation } from './pictures'

export type PaintingMode = 'photo' | 'describe'

/** An order for a painting, as the account server gets it. */
export interface PaintingOrder {
  mode: PaintingMode
  prompt: string
  style: string
  orientation: Orientation
  photoBase64: string | null
}
