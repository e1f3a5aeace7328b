import type { Artwork } from '../../../../shared/artwork'
import type {
  CollageSettings,
  CropPct,
  MatSettings,
  Orientation,
  Size,
} from '../../../../shared/bridge/pictures'
import {
  MAX_COLLAGE_CELLS,
  normalizeCollageSettings,
  pickDefaultTemplateId,
} from '../../../../shared/collageLayouts'
import { adaptLinkedMatToOrientation } from '../../../../shared/frameMatting'
import { collageImageKey } from './collagePictures'
import {
  slotsWithoutGaps,
  slotCountOf,
  slotsFilledWithPhotos,
  uncroppedSlot,
  type CollageSlot,
  type CollageSlots,
} from './collageSlots'

/** The state of a collage in the editor. Immutable: each change creates a new record. */
export interface Collage {
  /** All photos that the user can put into slots, in the order of the tray. */
  tray: readonly Artwork[]
  /**
   * One entry for each slot of the template. If one photo is spread over all slots, only the first filled entry is
   * used, and the other entries may be missing.
   */
  slots: CollageSlots
  /**
   * The photos that belong to the collage, but for which the template has no slot, with the keys of `keyOfTrayPhoto`.
   * They get slots when the user chooses a template with more slots.
   */
  withoutSlot?: ReadonlyArray<Omit<CollageSlot, 'image'> & { key: string }>
  settings: CollageSettings
  /**
   * The index of the selected slot. If the user clicks a photo in the tray, the photo goes into this slot. If this slot
   * is filled, the photo goes into the first empty slot, or replaces the photo in this slot if no slot is empty.
   */
  selected: number
  /**
   * The index of the slot whose swap button the user has clicked. The next clicked slot swaps photos with that slot.
   * Null if no swap has begun.
   */
  swapping: number | null
}

export const hasSpreadPhoto = ({ settings }: Pick<Collage, 'settings'>) => settings.span !== undefined

/**
 * Changes the settings. If the mat's values stay the same, the result contains the same mat object as before, so that
 * the mat's controls don't render again.
 */
export function changeSettings(collage: Collage, change: Partial<CollageSettings>): Collage {
  const before = collage.settings
  const settings = normalizeCollageSettings({ ...before, ...change })
  const isSameMat = JSON.stringify(settings.mat) === JSON.stringify(before.mat)
  return { ...collage, settings: isSameMat ? { ...settings, mat: before.mat } : settings }
}

export const changeMat = (
  collage: Collage,
  orientation: Orientation,
  change: (mat: MatSettings) => MatSettings,
): Collage =>
  changeSettings(collage, { mat: change(adaptLinkedMatToOrientation(collage.settings.mat, orientation)) })

/** These settings put the dividers back to their positions in the template. */
const untouched = { splits: undefined, flow: undefined }

/**
 * Changes the template. Choosing the current template again resets its dividers. If the template has more slots than
 * the tray has photos, nothing changes, unless one photo is spread over all slots.
 */
export function chooseTemplateIfEnoughPhotos(collage: Collage, templateId: string): Collage {
  const { settings, slots, selected } = collage
  const next = changeSettings({ ...collage, swapping: null }, { templateId, ...untouched })
  if (templateId === settings.templateId) return next
  if (hasSpreadPhoto(collage)) return { ...next, selected: 0 }
  const count = slotCountOf(templateId)
  if (count > collage.tray.length) return collage
  const photos = [...slots.filter((slot) => slot !== null), ...photosStillWithoutSlot(collage)]
  const changed = { ...next, slots: slotsWithoutGaps(photos, count), selected: Math.min(selected, count - 1) }
  return withPhotosWithoutSlot(changed, photos.slice(count))
}

/** Sets the photos that get slots when the template becomes larger. */
export const withPhotosWithoutSlot = (collage: Collage, photos: readonly CollageSlot[]): Collage => ({
  ...collage,
  withoutSlot: photos.map(({ image, ...crop }) => ({ ...crop, key: keyOfTrayPhoto(collage, image) })),
})

/** The photos of `withoutSlot`. Leaves out those that the user has put into another slot in the meantime. */
function photosStillWithoutSlot(collage: Collage): CollageSlot[] {
  const { tray, slots, withoutSlot = [] } = collage
  const keyOf = (photo: Artwork) => keyOfTrayPhoto(collage, photo)
  const placed = new Set(slots.map((slot) => slot && keyOf(slot.image)))
  return withoutSlot.flatMap(({ key, ...crop }) => {
    const image = placed.has(key) ? undefined : tray.find((photo) => keyOf(photo) === key)
    return image ? [{ ...crop, image }] : []
  })
}

const selectSlot = (collage: Collage, slotIndex: number): Collage => ({ ...collage, selected: slotIndex })

const withSlot = (collage: Collage, slotIndex: number, slot: CollageSlot | null): Collage => ({
  ...collage,
  slots: collage.slots.with(slotIndex, slot),
})

export const clearSlot = (collage: Collage, slotIndex: number): Collage =>
  withSlot({ ...collage, swapping: null }, slotIndex, null)

export const setSlotCrop = (
  collage: Collage,
  slotIndex: number,
  crop: Omit<CollageSlot, 'image'>,
): Collage => {
  const slot = collage.slots[slotIndex]
  return slot ? withSlot(collage, slotIndex, { ...slot, ...crop }) : collage
}

/** Puts a photo into a slot, replaces the photo that is there, and selects the slot. */
export const placePhoto = (collage: Collage, photo: Artwork, slotIndex: number): Collage => ({
  ...withSlot(collage, slotIndex, uncroppedSlot(photo)),
  selected: slotIndex,
  swapping: null,
})

/** Moves a photo from one slot to another. If the other slot has a photo, that photo moves to the first slot. */
export function moveOrSwapPhoto(collage: Collage, from: number, to: number): Collage {
  const { slots } = collage
  const slot = slots[from]
  if (from === to || !slot) return { ...collage, swapping: null }
  return { ...collage, slots: slots.with(from, slots[to] ?? null).with(to, slot), swapping: null }
}

/** Selects the clicked slot. If the user has begun a swap in another slot, the two slots also swap their photos. */
export function selectSlotAndFinishSwap(collage: Collage, slotIndex: number): Collage {
  const { swapping } = collage
  return selectSlot(swapping === null ? collage : moveOrSwapPhoto(collage, swapping, slotIndex), slotIndex)
}

/** Begins a swap in this slot, or cancels the swap that has begun in it. Also selects the slot. */
export const beginOrCancelSwap = (collage: Collage, slotIndex: number): Collage => ({
  ...collage,
  selected: slotIndex,
  swapping: collage.swapping === slotIndex ? null : slotIndex,
})

export const cancelSwap = (collage: Collage): Collage =>
  collage.swapping === null ? collage : { ...collage, swapping: null }

export const keyOfTrayPhoto = ({ tray }: Pick<Collage, 'tray'>, photo: Artwork): string =>
  collageImageKey(photo, tray.indexOf(photo))

/**
 * If the photo is in a slot, empties that slot. Otherwise, puts the photo into the selected slot. If that slot is
 * filled, puts it into the first empty slot, or replaces the photo in the selected slot if no slot is empty.
 */
export function togglePhotoInSlots(collage: Collage, photo: Artwork): Collage {
  const { slots, selected } = collage
  const key = keyOfTrayPhoto(collage, photo)
  const own = slots.findLastIndex((slot) => slot && keyOfTrayPhoto(collage, slot.image) === key)
  if (own >= 0) return clearSlot(collage, own)
  const free = slots[selected] ? slots.indexOf(null) : selected
  const slotIndex = free < 0 ? selected : free
  return { ...withSlot(collage, slotIndex, uncroppedSlot(photo)), swapping: null }
}

/**
 * Adds photos to the tray and puts them into empty slots. If there are too few slots, also chooses a larger template,
 * but none that would have empty slots. If one photo is spread over all slots, only the tray changes.
 */
export function addPhotosToTrayAndSlots(collage: Collage, photos: readonly Artwork[]): Collage {
  const next: Collage = { ...collage, tray: [...collage.tray, ...photos], swapping: null }
  if (hasSpreadPhoto(collage)) return next
  const placed = next.slots.filter((slot) => slot !== null)
  const waiting = photosStillWithoutSlot(next)
  const added = photos.slice(0, MAX_COLLAGE_CELLS).map(uncroppedSlot)
  const count = placed.length + added.length
  if (count > next.slots.length) {
    // The other photos of the tray don't count, because the tray can contain a whole collection.
    const larger = [count, count + waiting.length]
      .map(pickDefaultTemplateId)
      .find((id) => slotCountOf(id) > next.slots.length)
    if (larger) {
      const stillFree = Math.max(0, slotCountOf(larger) - count)
      const slots = [...placed, ...waiting.slice(0, stillFree), ...added]
      return chooseTemplateIfEnoughPhotos({ ...next, slots }, larger)
    }
  }
  const slots = next.slots.map((slot) => slot ?? added.shift() ?? null)
  return withPhotosWithoutSlot({ ...next, slots }, [...waiting, ...added])
}

/** Spreads one photo over all slots, so that each slot shows the part of the photo behind it. */
export const spreadPhoto = (
  collage: Collage,
  image: Artwork,
  imageSize: Size,
  cropPct: CropPct,
): Collage => ({
  ...changeSettings(collage, { span: { cropPct } }),
  slots: [{ image, imageSize, cropPct: null }],
  selected: 0,
  swapping: null,
})

/**
 * The photo that is spread over all slots if the user hasn't chosen a photo for that: the photo in the selected slot,
 * or else the first photo in a slot, or else the first photo in the tray.
 */
export const photoToSpread = ({ slots, selected, tray }: Collage): Artwork | null =>
  (slots[selected] ?? slots.find(Boolean))?.image ?? tray[0] ?? null

/**
 * Ends the spreading of one photo: puts that photo into the first slot, and the other photos of the tray into the other
 * slots.
 */
export function endSpreadAndFillSlots(collage: Collage): Collage {
  const { tray, slots, settings } = collage
  const spread = slots.find(Boolean)
  const others = tray.filter((photo) => photo !== spread?.image)
  return {
    ...changeSettings(collage, { span: undefined }),
    slots: slotsFilledWithPhotos(spread ? [spread.image, ...others] : others, settings.templateId),
    withoutSlot: [],
    selected: 0,
  }
}
