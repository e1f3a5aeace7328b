/** How a trackpad pinch turns into a size of thumbnails, and that into a whole number of columns. */

interface ColumnLimits {
  startColumns: number
  minColumns: number
  maxColumns: number
}

const wheelPerLogScale = 100
const softness = Math.log(1.12)
const overshoot = 3 * softness
/** Columns that a pinch may be short of and still change their number. */
const eagerness = 0.2

const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))

/** The wheel travel after one more event, and how large the grid is drawn for it. */
export function pinch(
  travel: number,
  deltaY: number,
  { startColumns, minColumns, maxColumns }: ColumnLimits,
) {
  const smallest = Math.log(startColumns / maxColumns)
  const largest = Math.log(startColumns / minColumns)
  const wanted = clamp(-(travel + deltaY) / wheelPerLogScale, smallest - overshoot, largest + overshoot)
  const limit = clamp(wanted, smallest, largest)
  const scale = Math.exp(limit + softness * Math.tanh((wanted - limit) / softness))
  return { travel: -wheelPerLogScale * wanted, scale }
}

export function columnsAfterPinch(
  scale: number,
  { startColumns, minColumns, maxColumns }: ColumnLimits,
): number {
  const columns = startColumns / scale + (scale > 1 ? -eagerness : eagerness)
  return clamp(Math.round(columns), minColumns, maxColumns)
}
