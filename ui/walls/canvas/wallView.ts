import type { Size } from '../../../shared/bridge/pictures'
import type { WallPanel } from '../../../shared/bridge/settings'
import { panelRect, viewMarginCm, wallBounds } from '../../../shared/walls/wallGeometry'

/** How the user has zoomed and moved the view. `x` and `y` are in pixels. */
interface Viewpoint {
  zoom: number
  x: number
  y: number
}

/** The values that convert a position on the wall to a position in the canvas. */
export interface WallView {
  /** Pixels per centimetre. */
  scale: number
  /** The position of the wall's origin in the canvas. */
  left: number
  top: number
}

export const VIEW_ZOOM_MIN = 0.4
export const VIEW_ZOOM_MAX = 4
export const VIEW_ZOOM_STEP = 1.25
const VIEW_MARGIN_PX = 48
/** The area that the view shows if the wall has no TVs, in centimetres. */
const EMPTY_WALL_BOX = { x: 0, y: 0, width: 300, height: 170 }

export const defaultViewpoint: Viewpoint = { zoom: 1, x: 0, y: 0 }

/**
 * The view that shows the whole wall in the middle of the canvas, as large as possible, then zoomed and moved as the
 * user has chosen.
 */
export function viewOf(panels: readonly WallPanel[], canvas: Size, { zoom, x, y }: Viewpoint): WallView {
  const bounds = panels.length > 0 ? wallBounds(panels) : EMPTY_WALL_BOX
  const margin = viewMarginCm(bounds)
  const width = bounds.width + 2 * margin
  const height = bounds.height + 2 * margin
  const fitting = Math.min(
    (canvas.width - 2 * VIEW_MARGIN_PX) / width,
    (canvas.height - 2 * VIEW_MARGIN_PX) / height,
  )
  const scale = Math.max(0.01, fitting) * zoom
  return {
    scale,
    left: (canvas.width - width * scale) / 2 - (bounds.x - margin) * scale + x,
    top: (canvas.height - height * scale) / 2 - (bounds.y - margin) * scale + y,
  }
}

/** The height of a TV's name, with its distance from the screen. */
const LABEL_SPACE_PX = 40

export type LabelSide = 'above' | 'below' | 'none'

/** Where a TV's name covers no other TV. "none" if other TVs hang right above and right below. */
export function labelSideOf(panel: WallPanel, panels: readonly WallPanel[], pixelsPerCm: number): LabelSide {
  const own = panelRect(panel)
  const space = LABEL_SPACE_PX / pixelsPerCm
  const isFree = (top: number) =>
    panels.every((other) => {
      const { x, y, width, height } = panelRect(other)
      const isBeside = x >= own.x + own.width || x + width <= own.x
      return other.tvKey === panel.tvKey || isBeside || y >= top + space || y + height <= top
    })
  if (isFree(own.y - space)) return 'above'
  return isFree(own.y + own.height) ? 'below' : 'none'
}

/** Zooms the view. The middle of the canvas stays in place. */
export function zoomedViewpoint({ zoom, x, y }: Viewpoint, factor: number): Viewpoint {
  const next = Math.min(VIEW_ZOOM_MAX, Math.max(VIEW_ZOOM_MIN, zoom * factor))
  return { zoom: next, x: (x * next) / zoom, y: (y * next) / zoom }
}

export const pinchFactor = (deltaY: number): number => Math.exp(-0.01 * deltaY)
