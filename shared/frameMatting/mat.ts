import type { OrientationMode } from './panelSize'
import { getTargetDimensions } from './panelSize'
import { DEFAULT_MAT_COLOR, normalizeHexColor } from './color'

/** A record from storage or another computer. Each field may be missing or have any type. */
export type Loose<T> = { readonly [K in keyof T]?: unknown } | null | undefined

export const MAT_TYPES = Object.freeze(['bevel', 'shadowbox'] as const)

/** "bevel": an angled cut around the picture. "shadowbox": the picture floats and casts a shadow on the mat. */
export type MatType = (typeof MAT_TYPES)[number]

/**
 * A mat that Orvella draws into the picture's file. (A mat that the TV draws itself is called "matte".) The stored
 * keys of framed pictures (`buildArtworkVariantKey`) contain a hash of this record as JSON, so the order of its fields
 * must not change.
 */
export interface MatSettings {
  enabled: boolean
  type: MatType
  color: string
  /** The borders: top and bottom in per cent of the panel's height, left and right in per cent of its width. */
  topPct: number
  rightPct: number
  bottomPct: number
  leftPct: number
  /** True if one value sets all four borders, so that they have the same width. */
  linked: boolean
}

export type MatBorders = Pick<MatSettings, 'topPct' | 'rightPct' | 'bottomPct' | 'leftPct'>

export type MatPresetSettings = Omit<MatSettings, 'enabled'>

export interface MatPreset {
  id: string
  name: string
  settings: MatPresetSettings
}

/** The user's saved mats, which are stored in the settings. */
export interface MatPreferences {
  presets: MatPreset[]
  /** The id of the preset that the user has made the default mat. */
  defaultPresetId: string | null
  alwaysApply: boolean
  lastUsedSettings: MatPresetSettings | null
}

/**
 * The values for fields that are missing in a stored mat. These borders aren't equally wide, because they are in per
 * cent of the panel's height and width. For a new mat, use `createDefaultMatSettings`, whose borders are equally wide.
 */
export const DEFAULT_MAT_SETTINGS: Readonly<MatSettings> = Object.freeze({
  enabled: false,
  type: 'bevel',
  color: DEFAULT_MAT_COLOR,
  topPct: 10,
  rightPct: 10,
  bottomPct: 10,
  leftPct: 10,
  linked: true,
})

export const MAT_COLOR_SWATCHES: readonly string[] = Object.freeze([
  '#f3efe6',
  '#f8f6f1',
  '#ece6da',
  '#dfd7cb',
  '#d5ccbe',
  '#c9beb0',
  '#b8afa1',
  '#a59b8d',
  '#988d7b',
  '#7d7569',
  '#5d5a56',
  '#2d2d2c',
  '#6c7262',
  '#d8e1d7',
  '#c7d2c3',
  '#bcc8d6',
  '#d6c1bc',
  '#e7d6d1',
])

const MAX_BORDER_PCT = 45

const clampBorder = (pct: number) => Math.min(MAX_BORDER_PCT, Math.max(0, pct))

function normalizePercent(value: unknown, fallback: number): number {
  const pct = parseFloat(String(value))
  return Number.isFinite(pct) ? clampBorder(pct) : fallback
}

export function normalizeMatSettings(settings: Loose<MatSettings> = {}): MatSettings {
  const given = settings ?? {}
  return {
    enabled: Boolean(given.enabled),
    type: MAT_TYPES.find((type) => type === given.type) ?? DEFAULT_MAT_SETTINGS.type,
    color: normalizeHexColor(given.color),
    topPct: normalizePercent(given.topPct, DEFAULT_MAT_SETTINGS.topPct),
    rightPct: normalizePercent(given.rightPct, DEFAULT_MAT_SETTINGS.rightPct),
    bottomPct: normalizePercent(given.bottomPct, DEFAULT_MAT_SETTINGS.bottomPct),
    leftPct: normalizePercent(given.leftPct, DEFAULT_MAT_SETTINGS.leftPct),
    linked: given.linked === undefined ? true : Boolean(given.linked),
  }
}

/**
 * Returns the borders of a mat whose four borders are equally wide in pixels. `borderPct` is the width of the borders
 * in per cent of the panel's short side.
 */
export function getLinkedInsetPcts(
  borderPct: number,
  orientationMode: OrientationMode = 'landscape',
): MatBorders {
  const { width, height } = getTargetDimensions(orientationMode)
  const px = (clampBorder(Number(borderPct) || 0) / 100) * Math.min(width, height)
  const vertical = (px / height) * 100
  const horizontal = (px / width) * 100
  return { topPct: vertical, rightPct: horizontal, bottomPct: vertical, leftPct: horizontal }
}

/**
 * Returns the width of a mat's borders if one value sets all four of them. The width is in per cent of the panel's
 * short side, and is calculated from the top border.
 */
export function getLinkedBorderPct(
  settings: Loose<MatSettings> = {},
  orientationMode: OrientationMode = 'landscape',
): number {
  const { width, height } = getTargetDimensions(orientationMode)
  const topPct = Number(settings?.topPct) || 0
  return (((topPct / 100) * height) / Math.min(width, height)) * 100
}

/**
 * Adapts a mat whose four borders are set by one value and that was made for the other orientation. Its borders keep
 * their width in pixels. Returns any other mat unchanged.
 */
export function adaptLinkedMatToOrientation<Mat extends MatPresetSettings>(
  mat: Mat,
  orientationMode: OrientationMode,
): Mat {
  const other = orientationMode === 'portrait' ? 'landscape' : 'portrait'
  const borderPct = getLinkedBorderPct(mat, other)
  const borders = Object.entries(getLinkedInsetPcts(borderPct, other))
  const isMadeForOther = borders.every(([side, pct]) => Math.abs(mat[side as keyof MatBorders] - pct) < 0.001)
  return mat.linked && isMadeForOther ? { ...mat, ...getLinkedInsetPcts(borderPct, orientationMode) } : mat
}

/** A disabled mat with the default look. Its four borders are equally wide in pixels. */
export const createDefaultMatSettings = (orientationMode: OrientationMode = 'landscape'): MatSettings => ({
  ...DEFAULT_MAT_SETTINGS,
  ...getLinkedInsetPcts(DEFAULT_MAT_SETTINGS.topPct, orientationMode),
})

/**
 * Returns the mat with which a newly opened picture starts. This is the user's default preset, if there is one.
 * Otherwise, the mat is disabled, and has the settings that were used last, if any. Stored borders aren't adapted to
 * `orientationMode`: call `adaptLinkedMatToOrientation` for this.
 */
export function resolveInitialMatSettings(
  preferences: Partial<MatPreferences> | null = {},
  orientationMode: OrientationMode = 'landscape',
): MatSettings {
  const { presets, defaultPresetId, lastUsedSettings } = preferences ?? {}
  const start = createDefaultMatSettings(orientationMode)
  const starred =
    defaultPresetId && Array.isArray(presets) && presets.find((preset) => preset.id === defaultPresetId)
  if (starred) return { ...start, ...starred.settings, enabled: true }
  if (lastUsedSettings) return { ...normalizeMatSettings(lastUsedSettings), enabled: false }
  return start
}
