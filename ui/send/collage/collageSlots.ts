import type { Artwork } from '../../../shared/artwork'
import type { CollageSettings, CropPct, Orientation, Size } from '../../../shared/bridge/pictures'
import { adaptCropPctToAspect, getCollageGeometry, getSpanCellCrops } from '../../../shared/collageLayouts'

/** A photo in a slot. An empty slot is null. */
export interface CollageSlot {
  image: Artwork
  /**
   * The crop that the user has chosen, or null for the middle of the photo. It stays as the user has chosen it, and
   * `slotsWithVisibleCrops` adapts it to the slot's shape. If the adapted crop were stored, a photo that was once in a
   * narrow slot would stay zoomed in.
   */
  cropPct: CropPct | null
  /** The photo's size in pixels. Undefined until it is known. */
  imageSize?: Size | null
}

export type CollageSlots = ReadonlyArray<CollageSlot | null>

export const emptySlots = (count: number): CollageSlots => Array.from({ length: count }, () => null)

/** Moves the photos into another number of slots, in the same order and without gaps. */
export function changeSlotCount(slots: CollageSlots, count: number): CollageSlots {
  const filled = slots.filter((slot) => slot !== null)
  return emptySlots(count).map((_, slotIndex) => filled[slotIndex] ?? null)
}

/** Returns the slots with their crops adapted to the aspect ratio of each slot. */
export function slotsWithVisibleCrops(
  slots: CollageSlots,
  settings: CollageSettings,
  orientation: Orientation,
): CollageSlots {
  if (settings.span) return spreadSpanPhoto(slots, settings, orientation)
  return getCollageGeometry(orientation, settings).cells.map(({ width, height }, slotIndex) => {
    const slot = slots[slotIndex] ?? null
    if (!slot?.cropPct) return slot
    return { ...slot, cropPct: adaptCropPctToAspect(slot.cropPct, slot.imageSize, width / height) }
  })
}

/** Gives every slot its part of the spread photo. */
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
