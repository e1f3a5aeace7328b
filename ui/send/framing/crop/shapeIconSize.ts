import type { Orientation, Size } from '../../../../shared/bridge/pictures'
import { CROP_SHAPES, type CropShape } from '../cropShapes'

const longSide = 18
const shortestSide = 6

/** The size in pixels of the outline on a shape's button. */
export function shapeIconSize(shape: CropShape, orientationMode: Orientation, picture: Size | null): Size {
  const aspect =
    CROP_SHAPES.find(({ id }) => id === shape)?.aspect ??
    (shape === 'whole' && picture ? picture.width / picture.height : null) ??
    (orientationMode === 'portrait' ? 9 / 16 : 16 / 9)
  return aspect >= 1
    ? { width: longSide, height: Math.max(shortestSide, longSide / aspect) }
    : { width: Math.max(shortestSide, longSide * aspect), height: longSide }
}
