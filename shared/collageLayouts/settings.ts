import type { CropPct, Loose, MatSettings } from '../frameMatting'
import { DEFAULT_MAT_SETTINGS, normalizeMatSettings } from '../frameMatting'
import { normalizeCropPct } from './crops'
import type { CollageSplits } from './splitTree'
import { collectLayoutNodes, normalizeSizes } from './splitTree'
import { getActiveLayout, getCollageTemplate } from './templates'

/** A collage's layout. The order of the members, and which are left out, is part of its key. */
export interface CollageSettings {
  templateId: string
  /** The gap between photos, in per cent of the canvas's short side. */
  gutterPct: number
  /** Always on. Its borders surround the collage, its type and colour hold for every opening. */
  mat: MatSettings
  /** Only the splits that someone moved. */
  splits?: CollageSplits
  /** A grid in its second tree; only together with `splits`. */
  flow?: 'alt'
  /** The photos' corner radius, in per cent of the canvas's short side. */
  cornerPct?: number
  /** One photo spread over every slot: the part of it that the whole canvas shows, mat included. */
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

export const sameSizes = (a: readonly number[], b: readonly number[]) =>
  a.length === b.length && a.every((size, index) => Math.abs(size - b[index]!) < 0.0005)

/**
 * Normalising twice can give other shares than normalising once, and keys are made of the result: each caller
 * normalises exactly as often as it always did.
 */
export function normalizeCollageSettings(settings: Loose<CollageSettings> = {}): CollageSettings {
  const given = settings ?? {}
  const template = getCollageTemplate(given.templateId)
  const flow = given.flow === 'alt' && template.altLayout ? 'alt' : 'main'
  const givenSplits = (given.splits ?? {}) as Record<string, unknown>
  const moved = collectLayoutNodes(getActiveLayout(template, flow))
    .map(({ id, sizes }) => ({ id, sizes, shares: normalizeSizes(givenSplits[id], sizes) }))
    .filter(({ sizes, shares }) => !sameSizes(shares, sizes))
  const cornerPct = Math.floor(readPct(given.cornerPct, 0, MAX_CORNER_PCT) * 100 + 0.5) / 100
  const spanCrop = normalizeCropPct((given.span as Loose<{ cropPct: CropPct }>)?.cropPct as Loose<CropPct>)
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
