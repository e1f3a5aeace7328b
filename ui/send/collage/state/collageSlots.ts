import type { Artwork } from '../../../../shared/artwork'
import type { CropPct, Size } from '../../../../shared/bridge/pictures'
import { getCollageTemplate } from '../../../../shared/collageLayouts'

/** A photo in a slot. An empty slot is null. */
export interface CollageSlot {
  image: Artwork
  /**
   * The crop that the user has chosen, or null for the middle of the photo. This crop is never changed to fit the slot;
   * `adaptCollageToOrientation` returns adapted crops instead. If an adapted crop were stored, a photo that was once in a
   * narrow slot would stay zoomed in.
   */
  cropPct: CropPct | null
  /** The photo's size in pixels. Missing or null while the size isn't known. */
  imageSize?: Size | null
}

export type CollageSlots = ReadonlyArray<CollageSlot | null>

export const uncroppedSlot = (image: Artwork): CollageSlot => ({ image, cropPct: null })

const emptySlots = (count: number): CollageSlots => Array.from({ length: count }, () => null)

export const slotCountOf = (templateId: string): number => getCollageTemplate(templateId).cells.length

/** Fills the slots of a template with the first photos. Slots for which there is no photo are null. */
export const slotsFilledWithPhotos = (photos: readonly Artwork[], templateId: string): CollageSlots =>
  emptySlots(slotCountOf(templateId)).map((_, slotIndex) =>
    photos[slotIndex] ? uncroppedSlot(photos[slotIndex]) : null,
  )

/**
 * Moves the photos into `count` slots, in the same order and without gaps. Photos for which there is no slot are left
 * out.
 */
export function slotsWithoutGaps(slots: CollageSlots, count: number): CollageSlots {
  const filled = slots.filter((slot) => slot !== null)
  return emptySlots(count).map((_, slotIndex) => filled[slotIndex] ?? null)
}
