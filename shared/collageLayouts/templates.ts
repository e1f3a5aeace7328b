import type { OrientationMode } from '../frameMatting'
import type { CollageSplitNode, UnitRect } from './splitTree'
import { resolveLayout } from './splitTree'

export interface CollageTemplate {
  readonly id: string
  readonly name: string
  readonly layout: CollageSplitNode
  /**
   * The same grid as in `layout`, but first divided into columns instead of rows, or into rows instead of columns. With
   * both trees, the user can move a divider within a single row as well as within a single column. Null for templates
   * that aren't grids.
   */
  readonly altLayout: CollageSplitNode | null
  /** The positions of the slots before the user moves a divider. */
  readonly cells: readonly UnitRect[]
}

/** One of a template's two trees: "main" stands for `layout`, and "alt" for `altLayout`. */
export type CollageFlow = 'main' | 'alt'

const splitNode =
  (dir: CollageSplitNode['dir']) =>
  (id: string, sizes: readonly number[], ...children: CollageSplitNode['children']): CollageSplitNode =>
    Object.freeze({ id, dir, sizes, children: Object.freeze(children) })

const row = splitNode('row')
const col = splitNode('col')

const halves = Object.freeze([1 / 2, 1 / 2])
const thirds = Object.freeze([1 / 3, 1 / 3, 1 / 3])
const quarters = Object.freeze([1 / 4, 1 / 4, 1 / 4, 1 / 4])

type Layout = readonly [id: string, name: string, layout: CollageSplitNode, altLayout?: CollageSplitNode]

/**
 * Collections store the ids of templates and of their areas, and the photos in the order of the slots. So the ids and
 * the order must never change.
 */
const LANDSCAPE_LAYOUTS: readonly Layout[] = [
  ['two-up', 'Two Up', row('root', halves, 0, 1)],
  ['three-up', 'Three Up', row('root', thirds, 0, 1, 2)],
  ['triptych', 'Triptych', row('root', Object.freeze([1 / 4, 1 / 2, 1 / 4]), 0, 1, 2)],
  [
    'grid-2x2',
    'Grid 2×2',
    col('root', halves, row('top', halves, 0, 1), row('bottom', halves, 2, 3)),
    row('root', halves, col('c0', halves, 0, 2), col('c1', halves, 1, 3)),
  ],
  ['four-up', 'Four Up', row('root', quarters, 0, 1, 2, 3)],
  ['hero-side', 'Hero + Two', row('root', Object.freeze([2 / 3, 1 / 3]), 0, col('side', halves, 1, 2))],
  ['hero-right', 'Two + Hero', row('root', Object.freeze([1 / 3, 2 / 3]), col('side', halves, 0, 1), 2)],
  ['hero-strip', 'Hero + Strip', col('root', Object.freeze([0.62, 0.38]), 0, row('strip', thirds, 1, 2, 3))],
  ['hero-pair', 'Hero + Pair', col('root', Object.freeze([0.62, 0.38]), 0, row('pair', halves, 1, 2))],
  [
    'grid-3x2',
    'Grid 3×2',
    col('root', halves, row('top', thirds, 0, 1, 2), row('bottom', thirds, 3, 4, 5)),
    row('root', thirds, col('c0', halves, 0, 3), col('c1', halves, 1, 4), col('c2', halves, 2, 5)),
  ],
  [
    'grid-4x2',
    'Grid 4×2',
    col('root', halves, row('top', quarters, 0, 1, 2, 3), row('bottom', quarters, 4, 5, 6, 7)),
    row(
      'root',
      quarters,
      col('c0', halves, 0, 4),
      col('c1', halves, 1, 5),
      col('c2', halves, 2, 6),
      col('c3', halves, 3, 7),
    ),
  ],
]

/**
 * Mirrors a layout across its diagonal. This turns the layout of a landscape template into that of the portrait
 * template.
 */
function transposeLayout({ id, dir, sizes, children }: CollageSplitNode): CollageSplitNode {
  const turned = children.map((child) => (typeof child === 'number' ? child : transposeLayout(child)))
  return (dir === 'row' ? col : row)(id, sizes, ...turned)
}

const toTemplate = ([id, name, layout, altLayout]: Layout): CollageTemplate =>
  Object.freeze({
    id,
    name,
    layout,
    altLayout: altLayout ?? null,
    cells: Object.freeze(resolveLayout(layout).cells),
  })

const LANDSCAPE_TEMPLATES = Object.freeze(LANDSCAPE_LAYOUTS.map(toTemplate))

const PORTRAIT_TEMPLATES = Object.freeze(
  LANDSCAPE_LAYOUTS.map(([id, name, layout, altLayout]) =>
    toTemplate([id, name, transposeLayout(layout), altLayout && transposeLayout(altLayout)]),
  ),
)

export const MAX_COLLAGE_CELLS = Math.max(...LANDSCAPE_TEMPLATES.map(({ cells }) => cells.length))

export const getCollageTemplates = (
  orientationMode: OrientationMode = 'landscape',
): readonly CollageTemplate[] => (orientationMode === 'portrait' ? PORTRAIT_TEMPLATES : LANDSCAPE_TEMPLATES)

/** Returns the template with this id, or "two-up" if no template has this id. */
export function getCollageTemplate(
  templateId: unknown,
  orientationMode: OrientationMode = 'landscape',
): CollageTemplate {
  const templates = getCollageTemplates(orientationMode)
  return templates.find(({ id }) => id === templateId) ?? templates[0]!
}

/** Chooses the template for a new collage: the largest template whose slots can all be filled with the photos. */
export function pickDefaultTemplateId(photoCount: number): string {
  const filled = LANDSCAPE_TEMPLATES.filter(({ cells }) => cells.length <= photoCount)
  const mostSlots = Math.max(...filled.map(({ cells }) => cells.length))
  return filled.find(({ cells }) => cells.length === mostSlots)?.id ?? 'two-up'
}

export const mainOrAlternativeLayout = (template: CollageTemplate, flow: CollageFlow): CollageSplitNode =>
  (flow === 'alt' && template.altLayout) || template.layout
