import type { Artwork } from '../../../shared/artwork'
import type { CollageSettings, CropPct, Orientation, Size } from '../../../shared/bridge/pictures'
import { adaptCropPctToAspect, getSpanCellCrops } from '../../../shared/collageLayouts'

/** A photo in its place; null is an empty place. */
export interface CollageSlot {
  image: Artwork
  /** Null fills the place from the middle of the photo. */
  cropPct: CropPct | null
  /** Absent until the photo has been measured. */
  imageSize?: Size | null
}

export type CollageSlots = Array<CollageSlot | null>

export const emptySlots = (count: number): CollageSlots => Array.from({ length: count }, () => null)

/** The same photo in a place of another shape. */
export function fitSlotCrop(slot: CollageSlot | null | undefined, aspect: number): CollageSlot | null {
  return slot?.image ? { ...slot, cropPct: adaptCropPctToAspect(slot.cropPct, slot.imageSize, aspect) } : null
}

/** The photos in their order, laid into another number of places. */
export function fillSlots(
  slots: CollageSlots,
  count: number,
  aspectOf: (place: number) => number,
): CollageSlots {
  const filled = slots.filter((slot) => slot?.image)
  return emptySlots(count).map((_, place) => fitSlotCrop(filled[place], aspectOf(place)))
}

/** One photo across every place, each with its own part of it. */
export function spreadSpanPhoto(
  slots: CollageSlots,
  settings: CollageSettings,
  orientation: Orientation,
): CollageSlots {
  const photo = settings.span && slots.find((slot) => slot?.image)
  if (!photo) return slots
  const { image, imageSize = null } = photo
  return getSpanCellCrops(orientation, settings).map((cropPct) => ({ image, imageSize, cropPct }))
}
