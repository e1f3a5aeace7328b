import type { Loose, OrientationMode } from '../frameMatting'
import type { CollageSettings } from './collageSettings'
import { normalizeCollageSettings, sameSizes } from './collageSettings'
import type { CollageSplitNode, CollageSplits, SplitLine } from './splitTree'
import {
  MIN_SPLIT_SHARE,
  childSplitNodes,
  collectLayoutNodes,
  normalizeSizes,
  resolveLayout,
} from './splitTree'
import type { CollageFlow, CollageTemplate } from './templates'
import { mainOrAlternativeLayout, getCollageTemplate } from './templates'

/**
 * A line between slots that the user can drag. `flow` says which of the template's two layouts (`layout` or
 * `altLayout`) contains the line.
 */
export interface CollageDivider extends SplitLine {
  flow: CollageFlow
}

/**
 * A dragged divider snaps to a divider of another row or column if the distance between them is at most this fraction
 * of the divided area.
 */
const SNAP_SHARE = 0.025

const getFlow = (settings: CollageSettings): CollageFlow => settings.flow ?? 'main'

/** The fractions into which each row (or column) of a grid is divided. Null if the rows are divided differently. */
function getAlignedChildSizes(tree: CollageSplitNode, splits: CollageSplits): readonly number[] | null {
  const children = childSplitNodes(tree)
  if (children.length < tree.children.length) return null
  const [first, ...others] = children.map((child) => normalizeSizes(splits[child.id], child.sizes))
  return first && others.every((sizes) => sameSizes(sizes, first)) ? first : null
}

/**
 * A grid has two trees: one is divided into rows first (`layout` or `altLayout`), the other into columns first.
 * Converts the dividers that the user has moved from one tree to the other, so that the collage looks the same. Null if
 * the other tree can't describe this layout.
 */
function convertFlow(
  template: CollageTemplate,
  flow: CollageFlow,
  splits: CollageSplits = {},
): { flow: CollageFlow; splits: CollageSplits } | null {
  if (!template.altLayout) return null
  const tree = mainOrAlternativeLayout(template, flow)
  const childSizes = getAlignedChildSizes(tree, splits)
  if (!childSizes) return null
  const otherFlow = flow === 'alt' ? 'main' : 'alt'
  const otherTree = mainOrAlternativeLayout(template, otherFlow)
  const rootSizes = normalizeSizes(splits[tree.id], tree.sizes)
  return {
    flow: otherFlow,
    splits: {
      [otherTree.id]: childSizes,
      ...Object.fromEntries(childSplitNodes(otherTree).map(({ id }) => [id, rootSizes])),
    },
  }
}

/**
 * Lists the lines that the user can drag. In a grid whose rows are all divided in the same way, these are the short
 * lines between two neighbouring slots. The long lines across the whole grid are left out, because their handles would
 * cover those of short lines.
 */
export function listDividers(template: CollageTemplate, settings: CollageSettings): CollageDivider[] {
  const flow = getFlow(settings)
  const linesOf = (flowOfTree: CollageFlow, splits?: CollageSplits) =>
    resolveLayout(mainOrAlternativeLayout(template, flowOfTree), splits).dividers.map((line) => ({
      ...line,
      flow: flowOfTree,
    }))
  const own = linesOf(flow, settings.splits)
  const converted = convertFlow(template, flow, settings.splits)
  if (!converted) return own
  return [...own, ...linesOf(converted.flow, converted.splits)].filter(
    (line) => line.nodeId !== mainOrAlternativeLayout(template, line.flow).id,
  )
}

/** Does the same as `listDividers`, for the template whose id is in the settings. */
export function getCollageDividers(
  orientationMode: OrientationMode = 'landscape',
  settings: Loose<CollageSettings> = {},
): CollageDivider[] {
  const normalized = normalizeCollageSettings(settings)
  return listDividers(getCollageTemplate(normalized.templateId, orientationMode), normalized)
}

/**
 * Moves a divider by `deltaShare`, a fraction of the area that the divider divides, and returns the new settings. Only
 * the slots beside the divider change their size. The divider stops before a slot gets too small, and snaps to the
 * dividers of other rows or columns. Moves nothing if the collage has no divider with this `nodeId` and `dividerIndex`.
 */
export function moveCollageDivider(
  settings: Loose<CollageSettings>,
  nodeId: string,
  dividerIndex: number,
  deltaShare: number,
  flow: CollageFlow | null = null,
): CollageSettings {
  const normalized = normalizeCollageSettings(settings)
  // The portrait template has the same ids and sizes, so the landscape template can be used for both orientations.
  const template = getCollageTemplate(normalized.templateId)
  let current: { flow: CollageFlow; splits: CollageSplits } = {
    flow: getFlow(normalized),
    splits: normalized.splits ?? {},
  }
  if (flow && flow !== current.flow) {
    const converted = convertFlow(template, current.flow, current.splits)
    if (converted?.flow !== flow) return normalized
    current = converted
  }

  const tree = mainOrAlternativeLayout(template, current.flow)
  const node = collectLayoutNodes(tree).find(({ id }) => id === nodeId)
  const sizes = node ? [...normalizeSizes(current.splits[nodeId], node.sizes)] : []
  const before = sizes[dividerIndex]
  const after = sizes[dividerIndex + 1]
  if (before === undefined || after === undefined || !Number.isFinite(deltaShare)) {
    return normalizeCollageSettings({ ...normalized, ...current })
  }

  const pair = before + after
  const most = pair - MIN_SPLIT_SHARE
  let share = Math.min(most, Math.max(MIN_SPLIT_SHARE, before + deltaShare))
  if (template.altLayout && nodeId !== tree.id) {
    const sumTo = (list: readonly number[], end: number) => list.slice(0, end).reduce((a, b) => a + b, 0)
    const leading = sumTo(sizes, dividerIndex)
    const linedUp = childSplitNodes(tree)
      .filter(({ id }) => id !== nodeId)
      .map(({ id, sizes: defaults }) => normalizeSizes(current.splits[id], defaults))
      .map((neighbour) => sumTo(neighbour, dividerIndex + 1) - leading)
      .find((target) => Math.abs(target - share) <= SNAP_SHARE && target >= MIN_SPLIT_SHARE && target <= most)
    share = linedUp ?? share
  }
  sizes[dividerIndex] = share
  sizes[dividerIndex + 1] = pair - share
  return normalizeCollageSettings({
    ...normalized,
    flow: current.flow,
    splits: { ...current.splits, [nodeId]: sizes },
  })
}
