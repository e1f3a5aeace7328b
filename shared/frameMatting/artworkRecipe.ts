import type { OrientationMode } from './panelSize'
import { toOrientationMode } from './panelSize'
import type { CropData, CropPct } from './crop'
import { normalizeCropPct, toFourDecimals } from './crop'
import type { Loose, MatSettings } from './mat'
import { normalizeMatSettings } from './mat'

export const ARTWORK_BACKGROUNDS = Object.freeze(['black', 'blur'] as const)

/** What is visible around a picture that has no mat and whose shape differs from that of the screen. */
export type ArtworkBackground = (typeof ARTWORK_BACKGROUNDS)[number]

/** How the host renders a picture for a TV's panel. */
export interface FrameRenderOptions {
  orientationMode?: OrientationMode
  cropData?: CropData | null
  mat?: Partial<MatSettings> | null
  background?: ArtworkBackground | null
}

/**
 * Describes how a picture's file for a TV was made from the original picture. With this recipe, another device can make
 * the same file.
 */
export interface ArtworkRecipe {
  recipeVersion: 1
  orientationMode: OrientationMode
  cropPct?: CropPct
  mat?: MatSettings
  background?: ArtworkBackground
}

const RECIPE_VERSION = 1

export const validBackgroundOrNull = (value: unknown): ArtworkBackground | null =>
  ARTWORK_BACKGROUNDS.find((background) => background === value) ?? null

/**
 * Returns the 32-bit FNV-1a hash of the text's UTF-16 units, as eight hexadecimal digits. Stored keys of pictures
 * contain this hash, so it must never change.
 */
export function hashString(text: string): string {
  let hash = 2166136261
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 16777619)
  return (hash >>> 0).toString(16).padStart(8, '0')
}

/** Returns the recipe of a framed picture. Null if the picture is neither cropped nor has a mat. */
export function buildArtworkRecipe({
  orientationMode = 'landscape',
  matSettings = {},
  cropSelection = null,
  background = null,
}: {
  orientationMode?: OrientationMode
  matSettings?: Loose<MatSettings>
  cropSelection?: Loose<CropPct>
  background?: string | null
} = {}): ArtworkRecipe | null {
  const mat = normalizeMatSettings(matSettings)
  const cropPct = normalizeCropPct(cropSelection)
  if (!mat.enabled && !cropPct) return null
  const surround = mat.enabled ? null : validBackgroundOrNull(background)
  return {
    recipeVersion: RECIPE_VERSION,
    orientationMode: toOrientationMode(orientationMode),
    ...(cropPct && { cropPct }),
    ...(mat.enabled && { mat }),
    ...(surround && { background: surround }),
  }
}

/**
 * Whether the recipe only crops the picture so that its middle fills the panel. Pictures get this crop if the user
 * changes nothing.
 */
export function hasOnlyLargestCentredCrop({ cropPct, mat, background }: Partial<ArtworkRecipe>): boolean {
  if (!cropPct || mat?.enabled || background) return false
  const { xPct, yPct, widthPct, heightPct } = cropPct
  const isCentred = [2 * xPct + widthPct, 2 * yPct + heightPct].every((sum) => Math.abs(sum - 1) < 0.002)
  return isCentred && Math.max(widthPct, heightPct) > 0.998
}

/** Like `buildArtworkVariantKey`, for a picture with a mat. Null if the mat is disabled. */
export function buildMatVariantKey(
  orientationMode: OrientationMode = 'landscape',
  settings: Loose<MatSettings> = {},
  cropSelection: Loose<CropPct> = null,
): string | null {
  const mat = normalizeMatSettings(settings)
  if (!mat.enabled) return null
  const rounded = (value: unknown) => toFourDecimals(Number(value || 0))
  const selection = cropSelection && {
    xPct: rounded(cropSelection.xPct),
    yPct: rounded(cropSelection.yPct),
    widthPct: rounded(cropSelection.widthPct),
    heightPct: rounded(cropSelection.heightPct),
  }
  const made = { orientationMode: toOrientationMode(orientationMode), mat, cropSelection: selection }
  return `frame-mat:${hashString(JSON.stringify(made))}`
}

/**
 * Returns a key that distinguishes versions of the same picture with different crops or mats. Collections and the
 * account store this key, so the same recipe must get the same key in all versions of Orvella.
 */
export function buildArtworkVariantKey(recipe: ArtworkRecipe | null | undefined): string | null {
  if (!recipe) return null
  const { orientationMode, mat, cropPct, background } = recipe
  if (mat?.enabled) return buildMatVariantKey(orientationMode, mat, cropPct ?? null)
  if (!cropPct) return null
  const made = { orientationMode, cropSelection: cropPct, ...(background && { background }) }
  return `orvella:${hashString(JSON.stringify(made))}`
}
