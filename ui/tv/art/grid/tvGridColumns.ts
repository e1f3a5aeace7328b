import type { Orientation } from '../../../../shared/bridge/pictures'
import { jsonStorage } from '../../../window/jsonStorage'
import { clamp } from '../../../../shared/clamp'

const TV_GRID_COLUMN_RANGES = { landscape: [2, 6], portrait: [2, 8] } as const
export const TV_GRID_NARROW_WIDTH = 760
const TV_GRID_TILE_WIDTHS = { landscape: 200, portrait: 140 } as const
export const TV_GRID_GAP = 24

const isNarrow = (width: number | null) => Boolean(width) && width! < TV_GRID_NARROW_WIDTH

export const getTvGridMinColumns = (orientation: Orientation, narrow = false): number =>
  orientation === 'landscape' && narrow ? 1 : 2

/** The largest number of columns with which the tiles aren't too small. At least 2, even in a narrow window. */
export function getTvGridMaxColumns(orientation: Orientation, width: number | null = null): number {
  const [least, most] = TV_GRID_COLUMN_RANGES[orientation]
  if (!width) return most
  const fitting = Math.floor((width + TV_GRID_GAP) / (TV_GRID_TILE_WIDTHS[orientation] + TV_GRID_GAP))
  return clamp(fitting, least, most)
}

/**
 * Reads a stored or requested number of columns. Numbers that are too small or too large become the nearest possible
 * one. Null if the value isn't a number.
 */
export function parseTvGridColumns(value: unknown, orientation: Orientation): number | null {
  const count = Math.round(Number(value))
  return Number.isFinite(count) ? clamp(count, 1, TV_GRID_COLUMN_RANGES[orientation][1]) : null
}

/**
 * Limits a number of columns to what fits the width. The stored choice isn't changed, so it applies again in a wider
 * window.
 */
export function clampTvGridColumns(
  count: number | null,
  orientation: Orientation,
  width: number | null = null,
): number | null {
  if (count === null) return null
  const least = getTvGridMinColumns(orientation, isNarrow(width))
  return clamp(count, least, getTvGridMaxColumns(orientation, width))
}

/**
 * Zooming "in" means one column fewer, so the thumbnails get larger. Returns the current number if the grid can't be
 * zoomed any further.
 */
export function tvGridColumnsAfterZoom(
  current: number,
  direction: 'in' | 'out',
  orientation: Orientation,
  width: number | null = null,
): number {
  return clampTvGridColumns(direction === 'in' ? current - 1 : current + 1, orientation, width)!
}

const storageKey = (orientation: Orientation) => `tvScreen.gridColumns.${orientation}`

export function readTvGridColumns(orientation: Orientation): number | null {
  const stored = jsonStorage.get<unknown>(storageKey(orientation), null)
  return stored === null ? null : parseTvGridColumns(stored, orientation)
}

export const saveTvGridColumns = (orientation: Orientation, count: number): void =>
  jsonStorage.set(storageKey(orientation), count)

/**
 * The number of columns if the user hasn't chosen one. `paneWidth` is the width of the whole area beside the sidebar.
 */
export function defaultTvGridColumns(
  orientation: Orientation,
  { gridWidth, paneWidth, windowWidth }: { gridWidth: number; paneWidth: number; windowWidth: number },
): number {
  if (orientation === 'landscape') return paneWidth >= 1400 ? 4 : paneWidth >= 760 ? 3 : 2
  if (windowWidth >= 1650) return 6
  if (windowWidth >= 1200) return 5
  if (windowWidth >= 768) return 4
  return Math.max(1, Math.floor((gridWidth + TV_GRID_GAP) / (160 + TV_GRID_GAP)))
}
