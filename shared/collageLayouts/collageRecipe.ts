import type { Artwork } from '../artwork'
import { artworkFromRecord } from '../artwork/artworkRecords'
import type { CropData, CropPct, Loose, OrientationMode, Size } from '../frameMatting'
import { hashString, toOrientationMode } from '../frameMatting'
import { clampEachCropValue } from './collageCrops'
import type { CollageImageSnapshot } from './collagePhotos'
import {
  LOCAL_SOURCES,
  findOnlinePhotoUrl,
  normalizeCellSourceRef,
  snapshotCollageImage,
} from './collagePhotos'
import type { CollageSettings } from './collageSettings'
import { normalizeCollageSettings } from './collageSettings'
import { getCollageTemplate } from './templates'

export interface CollageRenderOptions {
  orientationMode?: OrientationMode
  collage?: Partial<CollageSettings> | null
  /**
   * The photos' files: one entry for each slot, null for an empty slot. The host deletes these files after it has
   * rendered the collage.
   */
  cells?: ({ imagePath: string; cropData?: CropData | null } | null)[]
}

export interface CollageRecipeCell {
  source: string
  id: string | null
  cropPct?: CropPct
  imageSize?: Size
  image: CollageImageSnapshot
}

/**
 * Describes how a collage was made, so that the user can edit the collage again. Another device can render the collage
 * too, if `isPortableCollageRecipe` is true.
 */
export interface CollageRecipe {
  recipeVersion: 1
  kind: 'collage'
  orientationMode: OrientationMode
  collage: CollageSettings
  /** One entry for each slot of the template, null for an empty slot. */
  cells: (CollageRecipeCell | null)[]
}

/** A photo in a slot of the collage editor. */
export interface CollageEditorCell {
  image: Artwork
  cropPct?: CropPct | null
  imageSize?: Size | null
}

export interface CollageEditorState {
  settings: CollageSettings
  cells: (CollageEditorCell | null)[]
  /** The photos of the collage. Each photo is listed only once, in the order of the slots. */
  images: Artwork[]
}

const RECIPE_VERSION = 1

/**
 * Fields that are useful only on the computer where the collage was made. Some of these fields would reveal paths on
 * the computer's disk.
 */
const DEVICE_ONLY_SNAPSHOT_KEYS: readonly string[] = [
  'assetId',
  'isLocal',
  'isManagedLocalAsset',
  'localPath',
  'localUrl',
  'thumbnail',
]

function normalizeImageSize(size: Loose<Size>): Size | null {
  const width = Number(size?.width)
  const height = Number(size?.height)
  return width > 0 && height > 0 ? { width, height } : null
}

/** Returns the recipe of a collage. Photos for which the template has no slot are left out. */
export function buildCollageRecipe({
  orientationMode = 'landscape',
  collageSettings = {},
  cells = [],
}: {
  orientationMode?: OrientationMode
  collageSettings?: Loose<CollageSettings>
  cells?: readonly (CollageEditorCell | null | undefined)[]
}): CollageRecipe {
  const collage = normalizeCollageSettings(collageSettings)
  const slots = getCollageTemplate(collage.templateId, orientationMode).cells
  return {
    recipeVersion: RECIPE_VERSION,
    kind: 'collage',
    orientationMode: toOrientationMode(orientationMode),
    collage,
    cells: slots.map((_slot, index) => toRecipeCell(cells[index])),
  }
}

function toRecipeCell(cell: CollageEditorCell | null | undefined): CollageRecipeCell | null {
  const image = snapshotCollageImage(cell?.image)
  if (!cell || !image) return null
  const cropPct = clampEachCropValue(cell.cropPct)
  const imageSize = normalizeImageSize(cell.imageSize)
  return {
    ...normalizeCellSourceRef(cell.image),
    ...(cropPct && { cropPct }),
    ...(imageSize && { imageSize }),
    image,
  }
}

export function isCollageRecipe(recipe: unknown): recipe is CollageRecipe {
  const { kind, cells } = (recipe ?? {}) as Loose<CollageRecipe> & object
  return kind === 'collage' && Array.isArray(cells)
}

/** Returns null if the photo exists only on this computer. */
export const getCollageCellSourceUrl = (cell: Pick<CollageRecipeCell, 'image'> | null | undefined) =>
  findOnlinePhotoUrl(cell?.image)

/** Whether another device can render the collage. False if at least one of its photos exists only on this computer. */
export function isPortableCollageRecipe(recipe: unknown): recipe is CollageRecipe {
  if (!isCollageRecipe(recipe)) return false
  const filled = recipe.cells.filter((cell) => cell !== null)
  return filled.length > 0 && filled.every(isPortableCell)
}

const isPortableCell = (cell: CollageRecipeCell) =>
  !cell.image?.isLocal &&
  !cell.image?.localPath &&
  !LOCAL_SOURCES.includes(cell.source ?? '') &&
  Boolean(cell.id) &&
  getCollageCellSourceUrl(cell) !== null

/** The recipe in the form that is sent to the account. Null if other devices can't render the collage. */
export function toPortableCollageRecipe(recipe: unknown): CollageRecipe | null {
  if (!isPortableCollageRecipe(recipe)) return null
  return {
    ...recipe,
    cells: recipe.cells.map((cell) => cell && { ...cell, image: withoutDeviceKeys(cell.image) }),
  }
}

/**
 * Removes the fields in `DEVICE_ONLY_SNAPSHOT_KEYS` and all addresses of local files. The pattern for local files
 * contains a slash, because titles from Wikimedia also begin with "File:".
 */
function withoutDeviceKeys(image: CollageImageSnapshot): CollageImageSnapshot {
  const portable = <T extends object>(record: T) =>
    Object.fromEntries(
      Object.entries(record).filter(
        ([key, value]) =>
          !DEVICE_ONLY_SNAPSHOT_KEYS.includes(key) && !/^(local-)?file:\//i.test(String(value)),
      ),
    )
  return { ...portable(image), ...(image.urls && { urls: portable(image.urls) }) }
}

/**
 * Converts a value to JSON with sorted keys. The account returns the fields of a recipe in another order, and the
 * recipe must still get the same key.
 */
const stableStringify = (value: unknown): string =>
  JSON.stringify(value, (_key, part: unknown) =>
    typeof part === 'object' && part !== null && !Array.isArray(part)
      ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1)))
      : part,
  )

/**
 * Returns a key that identifies a collage by its layout, photos and crops. Collections store this key, so the same
 * collage must get the same key in all versions of Orvella.
 */
export function buildCollageVariantKey(recipe: unknown): string | null {
  if (!isCollageRecipe(recipe)) return null
  const { orientationMode, collage, cells } = recipe
  const photos = cells.map(
    (cell) => cell && { source: cell.source, id: cell.id, cropPct: cell.cropPct ?? null },
  )
  return `collage:${hashString(stableStringify({ orientationMode, collage, cells: photos }))}`
}

/**
 * Converts a recipe back to the state of the collage editor. If a photo is in several slots, these slots share one
 * record. The crops and the mat aren't adapted to `orientationMode`.
 */
export function collageRecipeToEditorState(
  recipe: unknown,
  orientationMode: OrientationMode = 'landscape',
): CollageEditorState | null {
  if (!isCollageRecipe(recipe)) return null
  const settings = normalizeCollageSettings(recipe.collage)
  const photos = new Map<string, Artwork>()
  const cells = getCollageTemplate(settings.templateId, orientationMode).cells.map((_slot, index) => {
    const cell = recipe.cells[index]
    if (!cell?.image) return null
    const photo = artworkFromRecord(cell.image)
    const { assetId, original, id, localPath } = photo
    const key = String(assetId || original?.id || id || localPath || `${cell.source}:${cell.id}`)
    const image = photos.get(key) ?? photo
    photos.set(key, image)
    return { image, cropPct: clampEachCropValue(cell.cropPct), imageSize: normalizeImageSize(cell.imageSize) }
  })
  return { settings, cells, images: [...photos.values()] }
}
