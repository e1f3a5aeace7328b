import { clamp } from '../../../shared/clamp'

/** The number of columns when a pinch on the trackpad begins, and the range in which the pinch can change it. */
interface ColumnLimits {
  startColumns: number
  minColumns: number
  maxColumns: number
}

const wheelPerLogScale = 100
const softness = Math.log(1.12)
const overshoot = 3 * softness
/**
 * Makes a pinch change the number of columns earlier than plain rounding would: as soon as the scale corresponds to 0.3
 * columns more or less, and not only at 0.5.
 */
const eagerness = 0.2

/**
 * Adds one wheel event to a pinch. `wheelSum` is the sum of its earlier wheel movements. Returns the new sum, and the
 * scale at which to draw the grid.
 */
export function pinchAfterWheelEvent(
  wheelSum: number,
  deltaY: number,
  { startColumns, minColumns, maxColumns }: ColumnLimits,
): { wheelSum: number; scale: number } {
  const smallest = Math.log(startColumns / maxColumns)
  const largest = Math.log(startColumns / minColumns)
  const wanted = clamp(-(wheelSum + deltaY) / wheelPerLogScale, smallest - overshoot, largest + overshoot)
  const limit = clamp(wanted, smallest, largest)
  const scale = Math.exp(limit + softness * Math.tanh((wanted - limit) / softness))
  return { wheelSum: -wheelPerLogScale * wanted, scale }
}

export function columnsAfterPinch(
  scale: number,
  { startColumns, minColumns, maxColumns }: ColumnLimits,
): number {
  const columns = startColumns / scale + (scale > 1 ? -eagerness : eagerness)
  return clamp(Math.round(columns), minColumns, maxColumns)
}
