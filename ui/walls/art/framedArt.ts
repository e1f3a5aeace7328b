import type { WallPanel } from '../../../shared/bridge/settings'
import { clampFraming, wallRegionOnImage, type WallRect } from '../../../shared/walls/wallGeometry'
import {
  pieceBeingFramedOrFirst,
  tvBeingFramed,
  withPieceFraming,
  framingOf,
  pictureForAllTvs,
  versionForTv,
  type Framing,
  type StagedArt,
  type WallArt,
} from './wallArt'

/** Art that the user can move and zoom on the wall: one picture across all TVs, or a picture on a single TV. */
export interface FramedArt {
  panels: readonly WallPanel[]
  piece: StagedArt
  framing: Framing
  /** Returns the wall's art with a new framing for this picture. Null resets the framing. */
  withFraming(art: WallArt, framing: Framing | null): WallArt
}

export const ART_ZOOM_MAX = 4
export const ART_ZOOM_STEP = 0.25
/** An arrow key moves the visible part of the art by this fraction of its size. */
const KEY_STEP = 0.05

/**
 * The art that the user can move and zoom now: the picture that is split across the wall, or a picture of the selected
 * TV. Null if there is neither.
 */
export function artBeingFramed(art: WallArt, panels: readonly WallPanel[]): FramedArt | null {
  const whole = pictureForAllTvs(art)
  if (whole && art.arrangement !== 'split') return null
  const tvKey = tvBeingFramed(art)
  const framedPanels = whole ? panels : panels.filter((panel) => panel.tvKey === tvKey)
  const [panel] = framedPanels
  const piece = whole ?? (tvKey !== null ? pieceBeingFramedOrFirst(art, tvKey) : null)
  if (!panel || !piece) return null
  return {
    panels: framedPanels,
    piece: whole ?? versionForTv(piece, panel),
    framing: framingOf(art, tvKey, piece.id),
    withFraming: (art, framing) => withPieceFraming(art, tvKey, piece.id, framing),
  }
}

const clamped = ({ panels, piece }: FramedArt, framing: Framing) =>
  clampFraming(panels, piece.width, piece.height, framing)

/** The framing after the pointer has dragged the art by this distance on the wall. */
export function framingAfterDrag(framed: FramedArt, dxCm: number, dyCm: number): Framing {
  const { panels, piece, framing } = framed
  const { scale } = wallRegionOnImage(panels, piece.width, piece.height, framing)
  return clamped(framed, {
    zoom: framing.zoom,
    cx: framing.cx - (dxCm * scale) / piece.width,
    cy: framing.cy - (dyCm * scale) / piece.height,
  })
}

export function framingAfterArrowKey(framed: FramedArt, [right, down]: readonly [number, number]): Framing {
  const { panels, piece, framing } = framed
  const { width, height } = wallRegionOnImage(panels, piece.width, piece.height, framing)
  return clamped(framed, {
    zoom: framing.zoom,
    cx: framing.cx + (right * KEY_STEP * width) / piece.width,
    cy: framing.cy + (down * KEY_STEP * height) / piece.height,
  })
}

export const framingAtZoom = (framed: FramedArt, zoom: number): Framing =>
  clamped(framed, { ...framed.framing, zoom: Math.min(ART_ZOOM_MAX, Math.max(1, zoom)) })

/** The rectangle of the whole picture on the wall, including the parts beyond the screens. */
export function wholePictureRect({ panels, piece, framing }: FramedArt): WallRect {
  const { bounds, left, top, scale } = wallRegionOnImage(panels, piece.width, piece.height, framing)
  return {
    x: bounds.x - left / scale,
    y: bounds.y - top / scale,
    width: piece.width / scale,
    height: piece.height / scale,
  }
}
