import type { Artwork } from '../../../shared/artwork'
import type { CollageSettings, CropPct, Orientation, Size } from '../../../shared/bridge/pictures'
import { adaptCropPctToAspect, getCollageGeometry, getSpanCellCrops } from '../../../shared/collageLayouts'

/** A photo in its place; null is an empty place. */
export interface CollageSlot {
  image: Artwork
  /**
   * As its user chose it. Null fills the place from the middle of the photo. Each place shows it in its own shape, and
   * it stays as it is, so that a photo that has been through a narrow place isn't enlarged for good.
   */
  cropPct: CropPct | null
  /** Absent until the photo has been measured. */
  imageSize?: Size | null
}

export type CollageSlots = ReadonlyArray<CollageSlot | null>

export const emptySlots = (count: number): CollageSlots => Array.from({ length: count }, () => null)

/** The photos in their order, laid into another number of places. */
export function fillSlots(slots: CollageSlots, count: number): CollageSlots {
  const filled = slots.filter((slot) => slot !== null)
  return emptySlots(count).map((_, place) => filled[place] ?? null)
}

/** The slots with what of its photo each one shows. */
export function shownSlots(
  slots: CollageSlots,
  settings: CollageSettings,
  orientation: Orientation,
): CollageSlots {
  if (settings.span) return spreadSpanPhoto(slots, settings, orientation)
  return getCollageGeometry(orientation, settings).cells.map(({ width, height }, place) => {
    const slot = slots[place] ?? null
    if (!slot?.cropPct) return slot
    return { ...slot, cropPct: adaptCropPctToAspect(slot.cropPct, slot.imageSize, width / height) }
  })
}

/** One photo across every place, each with its own part of it. */
function spreadSpanPhoto(
  slots: CollageSlots,
  settings: CollageSettings,
  orientation: Orientation,
): CollageSlots {
  const photo = settings.span && slots.find((slot) => slot !== null)
  if (!photo) return slots
  const { image, imageSize = null } = photo
  return getSpanCellCrops(orientation, settings).map((cropPct) => ({ image, imageSize, cropPct }))
}
