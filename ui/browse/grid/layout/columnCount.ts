import { clamp } from '../../../../shared/clamp'

/** The gap between pictures, in pixels. */
export const ART_GRID_GAP = 32

const leastTileWidth = 200
const most = 8

export interface ReportedLayout {
  /** The number of columns that suits the grid's width. It is used until the user chooses another number. */
  autoColumns: number | null
  gridWidth: number | null
}

/** The number of columns for a grid of this width in pixels, if the user hasn't chosen another number. */
export function autoColumnsFor(width: number): number {
  if (width >= 1650) return 4
  if (width >= 900) return 3
  return width >= 560 ? 2 : 1
}

export const leastColumns = ({ autoColumns }: ReportedLayout): number =>
  autoColumns !== null && autoColumns <= 2 ? 1 : 2

export function mostColumns({ autoColumns, gridWidth }: ReportedLayout): number {
  if (!gridWidth) return most
  const fitting = Math.floor((gridWidth + ART_GRID_GAP) / (leastTileWidth + ART_GRID_GAP))
  return Math.min(most, Math.max(fitting, autoColumns ?? 1))
}

/**
 * Limits the chosen number of columns to what fits. Without a choice, returns the automatic number, which is null until
 * a grid has been measured. The stored choice isn't changed, so it applies again in a wider window.
 */
export function clampedChoiceOrAutoColumns(chosen: number | null, layout: ReportedLayout): number | null {
  if (chosen === null) return layout.autoColumns
  return Math.min(mostColumns(layout), Math.max(leastColumns(layout), chosen))
}

/** Converts a stored or requested number of columns into one from 1 to 8. Null if the value isn't a number. */
export function parseAndClampColumns(value: unknown): number | null {
  const count = typeof value === 'string' && value.trim() === '' ? NaN : Math.round(Number(value ?? NaN))
  return Number.isFinite(count) ? clamp(count, 1, most) : null
}
