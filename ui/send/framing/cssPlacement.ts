import type { Size } from '../../../shared/bridge/pictures'
import type { Rect } from '../../../shared/frameMatting'
import type { CropRect } from './cropShapes'

const percent = (share: number) => `${share * 100}%`

/**
 * Converts a position inside a box to percentages of the box, so that the position is right for any size of the box.
 */
export const toPercentages = ({ left, top, width, height }: Rect, whole: Size) => ({
  left: percent(left / whole.width),
  top: percent(top / whole.height),
  width: percent(width / whole.width),
  height: percent(height / whole.height),
})

/** Positions the whole picture so that the crop exactly fills the element around it. */
export const placePictureBehindCrop = ({ x, y, width, height }: CropRect, picture: Size) =>
  toPercentages({ left: -x, top: -y, ...picture }, { width, height })
