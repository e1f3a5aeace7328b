import type { CropPct, Loose, MatSettings } from '../frameMatting'
import { DEFAULT_MAT_SETTINGS, normalizeMatSettings } from '../frameMatting'
import { clampEachCropValue } from './collageCrops'
import type { CollageSplits } from './splitTree'
import { collectLayoutNodes, normalizeSizes } from './splitTree'
import { mainOrAlternativeLayout, getCollageTemplate } from './templates'

/**
 * The layout and look of a collage. The collage's key is computed from this record, so optional fields must be missing
 * if they have their default value.
 */
export interface CollageSettings {
  templateId: string
  /** The gap between photos, in per cent of the canvas's short side. */
  gutterPct: number
  /**
   * The mat that Orvella draws. It is always enabled. Its borders surround the whole collage, and its type and colour
   * apply to all slots.
   */
  mat: MatSettings
  /**
   * The fractions into which the user has divided areas by moving dividers. All other areas are divided as in the
   * template.
   */
  splits?: CollageSplits
  /** "alt" if `splits` refers to the second of the template's two trees (`altLayout`). */
  flow?: 'alt'
  /** The photos' corner radius, in per cent of the canvas's short side. */
  cornerPct?: number
  /**
   * The single photo that is spread over all slots, if there is one. `cropPct` is the part of the photo that lies
   * behind the whole canvas, also behind the mat.
   */
  span?: { cropPct: CropPct }
}

export const DEFAULT_COLLAGE_SETTINGS: Readonly<CollageSettings> = Object.freeze({
  templateId: 'two-up',
  gutterPct: 2,
  mat: Object.freeze({ ...DEFAULT_MAT_SETTINGS, enabled: true }),
})

const MAX_GUTTER_PCT = 12
const MAX_CORNER_PCT = 8

function readPct(value: unknown, fallback: number, max: number): number {
  const pct = Number(value)
  return Number.isFinite(pct) ? Math.min(max, Math.max(0, pct)) : fallback
}

/** Ignores rounding differences. */
export const sameSizes = (a: readonly number[], b: readonly number[]) =>
  a.length === b.length && a.every((size, index) => Math.abs(size - b[index]!) < 0.0005)

/**
 * Makes valid settings from stored or changed ones.
 *
 * Normalizing the result again can change the sizes of slots by 0.0001: they are scaled to a sum of 1 and then rounded,
 * which can change their sum. The key that collections store for a collage is made from the sizes after several calls.
 * One call more or less between a user's change and `buildCollageVariantKey` would give the same collage another key
 * than earlier versions do, so it would count as another picture.
 */
export function normalizeCollageSettings(settings: Loose<CollageSettings> = {}): CollageSettings {
  const given = settings ?? {}
  const template = getCollageTemplate(given.templateId)
  const flow = given.flow === 'alt' && template.altLayout ? 'alt' : 'main'
  const givenSplits = (given.splits ?? {}) as Record<string, unknown>
  const moved = collectLayoutNodes(mainOrAlternativeLayout(template, flow))
    .map(({ id, sizes }) => ({ id, sizes, shares: normalizeSizes(givenSplits[id], sizes) }))
    .filter(({ sizes, shares }) => !sameSizes(shares, sizes))
  const cornerPct = Math.floor(readPct(given.cornerPct, 0, MAX_CORNER_PCT) * 100 + 0.5) / 100
  const spanCrop = clampEachCropValue((given.span as Loose<{ cropPct: CropPct }>)?.cropPct as Loose<CropPct>)
  const mat = { ...DEFAULT_COLLAGE_SETTINGS.mat, ...(given.mat as Loose<MatSettings>) }

  return {
    templateId: template.id,
    gutterPct: readPct(given.gutterPct, DEFAULT_COLLAGE_SETTINGS.gutterPct, MAX_GUTTER_PCT),
    mat: { ...normalizeMatSettings(mat), enabled: true },
    ...(moved.length > 0 && {
      splits: Object.fromEntries(moved.map(({ id, shares }) => [id, shares])),
      ...(flow === 'alt' && { flow }),
    }),
    ...(cornerPct > 0 && { cornerPct }),
    ...(spanCrop && { span: { cropPct: spanCrop } }),
  }
}
