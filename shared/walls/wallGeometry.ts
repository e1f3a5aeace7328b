import type { Orientation } from '../bridge/pictures'
import type { WallFraming } from '../bridge/scenesAndWalls'
import type { BezelColor, WallPanel } from '../bridge/settings'
import { getTargetDimensions, type Rect, type Size } from '../frameMatting'
import { distance } from './wallAxes'

/** A rectangle on a wall, in centimetres. `x` and `y` are the position of its top left corner. */
export interface WallRect {
  x: number
  y: number
  width: number
  height: number
}

/**
 * The part of a picture that a wall shows, in the picture's pixels. It includes what lies behind the gaps between the
 * TVs.
 */
export interface WallRegion extends Rect {
  /** The rectangle around all screens of the wall. */
  bounds: WallRect
  /** Pixels of the picture for each centimetre of the wall. */
  scale: number
}

/** The part of a picture that one TV shows, in whole pixels. */
export interface PanelCrop extends Rect {
  tvKey: WallPanel['tvKey']
}

export type WallLayout = 'row' | 'column' | 'grid'

export const FRAME_SIZES_INCHES: readonly number[] = [32, 43, 50, 55, 65, 75, 85, 98]

export const BEZEL_COLORS: Readonly<Record<BezelColor, string>> = {
  gray: '#4E637D',
  white: '#ffffff',
  beige: '#e0c8a9',
  teak: '#c1a88a',
  brown: '#6e5a55',
  red: '#762e17',
}
export const DEFAULT_BEZEL: BezelColor = 'gray'
export const BEZEL_WIDTH_CM = 2.5
/** The smallest distance between two screens at which their bezels don't overlap. */
export const MIN_GAP_CM = BEZEL_WIDTH_CM * 2

const FALLBACK_SIZE_INCHES = 65

const CM_PER_INCH = 2.54
/** The diagonal of a screen that is 16 wide and 9 high. */
const DIAGONAL = Math.hypot(16, 9)

/** Rounds to a millimetre. Adding zero turns −0 into 0. */
export const roundToMillimetre = (cm: number) => Math.round(cm * 10) / 10 + 0

export function clampGapCm(gap: unknown): number {
  const cm = Number(gap)
  return Number.isFinite(cm) ? Math.max(MIN_GAP_CM, cm) : MIN_GAP_CM
}

function screenSizeCm(sizeInches: number, orientation: Orientation = 'landscape') {
  const long = (sizeInches * CM_PER_INCH * 16) / DIAGONAL
  const short = (sizeInches * CM_PER_INCH * 9) / DIAGONAL
  return orientation === 'portrait' ? { width: short, height: long } : { width: long, height: short }
}

/** The screen of a TV on a wall, without the bezel around it. */
export function panelRect({ x, y, sizeInches, orientation }: Omit<WallPanel, 'tvKey'>): WallRect {
  return { x, y, ...screenSizeCm(sizeInches, orientation) }
}

/**
 * Reads the screen's size in inches from a model name such as QN65LS03BAFXZA. Returns 65 if the name contains no known
 * size.
 */
export function guessSizeInches({ modelName }: { modelName?: unknown }): number {
  const size = Number(/^[a-z]{1,3}(\d\d)LS0\d/i.exec(String(modelName))?.[1])
  return FRAME_SIZES_INCHES.includes(size) ? size : FALLBACK_SIZE_INCHES
}

/** The smallest rectangle around all screens. */
export function wallBounds(panels: readonly WallPanel[]): WallRect {
  if (panels.length === 0) return { x: 0, y: 0, width: 0, height: 0 }
  const rects = panels.map(panelRect)
  const x = Math.min(...rects.map((rect) => rect.x))
  const y = Math.min(...rects.map((rect) => rect.y))
  return {
    x,
    y,
    width: Math.max(...rects.map((rect) => rect.x + rect.width)) - x,
    height: Math.max(...rects.map((rect) => rect.y + rect.height)) - y,
  }
}

/** The width of the empty wall that a drawing shows around the TVs. */
export const viewMarginCm = ({ width, height }: Size): number => 0.05 * Math.max(width, height) + 6

/** Arranges the TVs as a row, a column or a grid, in the given order. Each TV is in the middle of its cell. */
export function arrangePanels(panels: readonly WallPanel[], layout: WallLayout, gap: number): WallPanel[] {
  const gapCm = clampGapCm(gap)
  const columns =
    layout === 'column' ? 1 : layout === 'grid' ? Math.ceil(Math.sqrt(panels.length)) : panels.length
  const sizes = panels.map(panelRect)
  const largest = (side: 'width' | 'height', isInCell: (index: number) => boolean) =>
    Math.max(0, ...sizes.filter((_, index) => isInCell(index)).map((size) => size[side]))
  const widthOf = (column: number) => largest('width', (index) => index % columns === column)
  const heightOf = (row: number) => largest('height', (index) => Math.floor(index / columns) === row)
  const startOf = (cell: number, lengthOf: (cell: number) => number) =>
    Array.from({ length: cell }, (_, before) => lengthOf(before) + gapCm).reduce((sum, one) => sum + one, 0)

  return panels.map((panel, index) => {
    const column = index % columns
    const row = Math.floor(index / columns)
    const { width, height } = sizes[index]!
    return {
      ...panel,
      x: roundToMillimetre(startOf(column, widthOf) + (widthOf(column) - width) / 2),
      y: roundToMillimetre(startOf(row, heightOf) + (heightOf(row) - height) / 2),
    }
  })
}

/** The TVs in reading order: row by row from the top, and from left to right within a row. */
export const panelsInReadingOrder = (panels: readonly WallPanel[]): WallPanel[] =>
  groupIntoRows(panels).flatMap((row) => row.panels)

interface Row {
  top: number
  bottom: number
  panels: WallPanel[]
}

/** Groups TVs into rows. A TV belongs to a row if the middle of the TV is within the height of the row. */
function groupIntoRows(panels: readonly WallPanel[]): Row[] {
  const rows: Row[] = []
  const hung = panels
    .map((panel) => {
      const { y, height } = panelRect(panel)
      return { panel, top: y, middle: y + height / 2, bottom: y + height }
    })
    .sort((one, other) => one.middle - other.middle)
  for (const { panel, top, middle, bottom } of hung) {
    const row = rows.find((row) => row.top <= middle && middle <= row.bottom)
    if (!row) rows.push({ top, bottom, panels: [panel] })
    else {
      row.top = Math.min(row.top, top)
      row.bottom = Math.max(row.bottom, bottom)
      row.panels.push(panel)
    }
  }
  for (const row of rows) row.panels.sort((one, other) => one.x - other.x)
  return rows
}

/** Whether two TVs are so close that their bezels would overlap. */
export function arePanelsTooClose(panels: readonly WallPanel[]): boolean {
  const rects = panels.map(panelRect)
  return rects.some((one, index) =>
    rects
      .slice(index + 1)
      // Positions are rounded, so two TVs with exactly the minimum gap may seem a little closer.
      .some((other) => Math.max(distance('x', one, other), distance('y', one, other)) < MIN_GAP_CM - 0.1),
  )
}

type Framing = WallFraming | null

const zoomOf = (framing: Framing | undefined): number => {
  const zoom = Number(framing?.zoom)
  return Number.isFinite(zoom) ? Math.max(1, zoom) : 1
}

const fractionOrHalf = (fraction: unknown): number =>
  typeof fraction === 'number' && Number.isFinite(fraction) ? fraction : 0.5

/**
 * The part of a picture that the wall shows. At zoom 1, this is the largest part with the wall's aspect ratio. A higher
 * zoom selects a smaller part. The part never extends beyond the picture.
 */
export function wallRegionOnImage(
  panels: readonly WallPanel[],
  imageWidth: number,
  imageHeight: number,
  framing?: Framing,
): WallRegion {
  const bounds = wallBounds(panels)
  const scale = Math.min(imageWidth / bounds.width, imageHeight / bounds.height) / zoomOf(framing)
  const width = bounds.width * scale
  const height = bounds.height * scale
  const startOf = (centre: number, length: number, whole: number) =>
    Math.min(whole - length, Math.max(0, centre * whole - length / 2))
  return {
    bounds,
    scale,
    left: startOf(fractionOrHalf(framing?.cx), width, imageWidth),
    top: startOf(fractionOrHalf(framing?.cy), height, imageHeight),
    width,
    height,
  }
}

/**
 * Moves the framing's centre so that the picture covers the whole wall. Without this, a user who has dragged too far
 * would have to drag the same distance back before the picture moves again.
 */
export function clampFraming(
  panels: readonly WallPanel[],
  imageWidth: number,
  imageHeight: number,
  framing?: Framing,
): Required<WallFraming> {
  const { left, top, width, height } = wallRegionOnImage(panels, imageWidth, imageHeight, framing)
  return {
    zoom: zoomOf(framing),
    cx: (left + width / 2) / imageWidth,
    cy: (top + height / 2) / imageHeight,
  }
}

/**
 * Calculates which part of a picture each TV shows if the picture spans all TVs. The parts behind the gaps are left
 * out. Creates no pictures.
 */
export function splitImageAcrossWall(
  panels: readonly WallPanel[],
  imageWidth: number,
  imageHeight: number,
  framing?: Framing,
): PanelCrop[] {
  const region = wallRegionOnImage(panels, imageWidth, imageHeight, framing)
  const { bounds, scale } = region
  return panels.map((panel) => {
    const rect = panelRect(panel)
    const left = Math.max(0, Math.round(region.left + (rect.x - bounds.x) * scale))
    const top = Math.max(0, Math.round(region.top + (rect.y - bounds.y) * scale))
    return {
      tvKey: panel.tvKey,
      left,
      top,
      width: Math.min(Math.round(rect.width * scale), imageWidth - left),
      height: Math.min(Math.round(rect.height * scale), imageHeight - top),
    }
  })
}

/** The size in pixels of the picture that a TV gets. */
export const panelPixelSize = ({ orientation }: Pick<WallPanel, 'orientation'>): Size =>
  getTargetDimensions(orientation)
