import type { Size } from '../../../shared/bridge/pictures'
import type { Rect } from '../../../shared/frameMatting'
import type { CropRect } from './framing'

const percent = (share: number) => `${share * 100}%`

/** A place inside a box, however large the box is drawn. */
export const asShares = ({ left, top, width, height }: Rect, whole: Size) => ({
  left: percent(left / whole.width),
  top: percent(top / whole.height),
  width: percent(width / whole.width),
  height: percent(height / whole.height),
})

/** Puts the whole picture so that exactly its crop lies in the opening. */
export const cropPlacement = ({ x, y, width, height }: CropRect, picture: Size) =>
  asShares({ left: -x, top: -y, ...picture }, { width, height })
