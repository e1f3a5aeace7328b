import type { CropPct, Loose, MatDetail, OrientationMode, Rect, Size } from '../frameMatting'
import {
  fitCanvasIntoBox,
  getMatDetail,
  getAreaInsideBorders,
  getTargetDimensions,
  scaleMatDetail,
} from '../frameMatting'
import type { CollageDivider } from './collageDividers'
import { listDividers } from './collageDividers'
import type { CollageSettings } from './collageSettings'
import { normalizeCollageSettings } from './collageSettings'
import { resolveLayout } from './splitTree'
import type { CollageTemplate } from './templates'
import { mainOrAlternativeLayout, getCollageTemplate } from './templates'

export interface CollageCell extends Rect {
  /** The index of the slot in its template. */
  index: number
}

/** The positions of a collage's parts on the TV's panel, in whole pixels. */
export interface CollageGeometry {
  target: Size
  settings: CollageSettings
  template: CollageTemplate
  cells: CollageCell[]
  insets: { top: number; right: number; bottom: number; left: number }
  /** The area inside the outer border of the mat. */
  inner: Rect
  /** The mat's shadows and the bevel of its openings. All openings look the same. */
  detail: MatDetail
  cornerRadius: number
}

/**
 * The positions of a collage's parts in a preview that fits into a box of the window. All values are in pixels,
 * measured from the top left corner of the box.
 */
export interface CollagePreviewLayout {
  color: string
  scale: number
  outer: Rect
  cells: CollageCell[]
  cornerRadius: number
  dividers: CollageGrip[]
  detail: MatDetail
}

/**
 * The handle in the middle of a divider. Dragging the handle by `spanPx` pixels would move the divider across the whole
 * area that it divides.
 */
export interface CollageGrip extends Pick<CollageDivider, 'nodeId' | 'index' | 'flow' | 'orientation'> {
  x: number
  y: number
  spanPx: number
}

/**
 * If the edge of a slot is this close to 0 or 1, it lies at the outer border of the collage, and there is no gap beside
 * it.
 */
const EDGE = 0.000001

/** Calculates where a collage's slots and mat are, in pixels of the TV's panel. */
export function getCollageGeometry(
  orientationMode: OrientationMode = 'landscape',
  settings: Loose<CollageSettings> = {},
): CollageGeometry {
  const target = getTargetDimensions(orientationMode)
  const shortSide = Math.min(target.width, target.height)
  const normalized = normalizeCollageSettings(settings)
  const { mat, gutterPct, cornerPct = 0, flow = 'main', splits } = normalized
  const template = getCollageTemplate(normalized.templateId, orientationMode)
  const inner = getAreaInsideBorders(target, mat)
  const halfGutter = (shortSide * gutterPct) / 100 / 2

  const cells = resolveLayout(mainOrAlternativeLayout(template, flow), splits).cells.map(
    ({ x, y, w, h }, index) => {
      const left = inner.left + x * inner.width + (x <= EDGE ? 0 : halfGutter)
      const top = inner.top + y * inner.height + (y <= EDGE ? 0 : halfGutter)
      const right = inner.left + (x + w) * inner.width - (x + w >= 1 - EDGE ? 0 : halfGutter)
      const bottom = inner.top + (y + h) * inner.height - (y + h >= 1 - EDGE ? 0 : halfGutter)
      return { index, ...roundRect(left, top, Math.max(1, right - left), Math.max(1, bottom - top)) }
    },
  )

  const smallestOpening = Math.min(shortSide, ...cells.flatMap(({ width, height }) => [width, height]))
  return {
    target,
    settings: normalized,
    template,
    cells,
    insets: {
      top: inner.top,
      right: target.width - inner.left - inner.width,
      bottom: target.height - inner.top - inner.height,
      left: inner.left,
    },
    inner,
    detail: getMatDetail(mat.color, mat.type, smallestOpening, shortSide),
    cornerRadius: Math.round(Math.min((shortSide * cornerPct) / 100, smallestOpening / 2)),
  }
}

/** Rounds the edges instead of the sizes, so that all gaps have the same width. */
function roundRect(left: number, top: number, width: number, height: number): Rect {
  const roundedLeft = Math.round(left)
  const roundedTop = Math.round(top)
  return {
    left: roundedLeft,
    top: roundedTop,
    width: Math.max(1, Math.round(left + width) - roundedLeft),
    height: Math.max(1, Math.round(top + height) - roundedTop),
  }
}

/** Scales a collage to fit a container in the window. Null while the container's width or height is 0. */
export function getCollagePreviewLayout(
  containerWidth: number,
  containerHeight: number,
  orientationMode: OrientationMode = 'landscape',
  settings: Loose<CollageSettings> = {},
): CollagePreviewLayout | null {
  if (!containerWidth || !containerHeight) return null
  const geometry = getCollageGeometry(orientationMode, settings)
  const { target, inner } = geometry
  const { scale, outer } = fitCanvasIntoBox(target, containerWidth, containerHeight)

  const toGrip = ({ nodeId, index, flow, orientation, ...line }: CollageDivider): CollageGrip => {
    const isVertical = orientation === 'vertical'
    const middle = (line.start + line.end) / 2
    const [u, v] = isVertical ? [line.position, middle] : [middle, line.position]
    return {
      nodeId,
      index,
      flow,
      orientation,
      x: outer.left + (inner.left + u * inner.width) * scale,
      y: outer.top + (inner.top + v * inner.height) * scale,
      spanPx: line.span * (isVertical ? inner.width : inner.height) * scale,
    }
  }

  return {
    color: geometry.settings.mat.color,
    scale,
    outer,
    cells: geometry.cells.map(({ index, left, top, width, height }) => ({
      index,
      left: outer.left + left * scale,
      top: outer.top + top * scale,
      width: width * scale,
      height: height * scale,
    })),
    cornerRadius: geometry.cornerRadius * scale,
    dividers: listDividers(geometry.template, geometry.settings).map(toGrip),
    detail: scaleMatDetail(geometry.detail, scale),
  }
}

/** Returns 1 if the template has no slot with this index. */
export function getCollageCellAspectRatio(
  cellIndex: number,
  orientationMode: OrientationMode = 'landscape',
  settings: Loose<CollageSettings> = {},
): number {
  const cell = getCollageGeometry(orientationMode, settings).cells[cellIndex]
  return cell ? cell.width / cell.height : 1
}

export function getCollageCanvasAspectRatio(orientationMode: OrientationMode = 'landscape'): number {
  const { width, height } = getTargetDimensions(orientationMode)
  return width / height
}

/**
 * Returns the crops for a single photo that is spread over all slots. Each slot shows the part of the photo that lies
 * behind the slot, like a print behind a mat with several openings. All crops are null if the settings have no such
 * photo.
 */
export function getSpanCellCrops(
  orientationMode: OrientationMode = 'landscape',
  settings: Loose<CollageSettings> = {},
): (CropPct | null)[] {
  const { target, cells, settings: normalized } = getCollageGeometry(orientationMode, settings)
  const span = normalized.span?.cropPct
  return cells.map(({ left, top, width, height }) =>
    span
      ? {
          xPct: span.xPct + (left / target.width) * span.widthPct,
          yPct: span.yPct + (top / target.height) * span.heightPct,
          widthPct: (width / target.width) * span.widthPct,
          heightPct: (height / target.height) * span.heightPct,
        }
      : null,
  )
}
