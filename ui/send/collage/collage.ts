import type { Artwork } from '../../../shared/artwork'
import type {
  CollageSettings,
  CropPct,
  MatSettings,
  Orientation,
  Size,
} from '../../../shared/bridge/pictures'
import {
  adaptCropPctToAspect,
  getCollageCanvasAspectRatio,
  getCollageTemplate,
  normalizeCollageSettings,
  pickDefaultTemplateId,
} from '../../../shared/collageLayouts'
import { turnLinkedMat } from '../../../shared/frameMatting'
import { collageImageKey } from './collagePictures'
import { emptySlots, fillSlots, shownSlots, type CollageSlot, type CollageSlots } from './collageSlots'

/** A collage on the editor's table. */
export interface Collage {
  /** The photos on offer, in their order. */
  tray: readonly Artwork[]
  /** One for each opening of the template; of a photo that is spread over all of them, one alone. */
  slots: CollageSlots
  settings: CollageSettings
  /** The slot that the next photo goes to. */
  selected: number
  /** The slot whose photo waits to be exchanged for another slot's. */
  swapping: number | null
}

export const isSpread = ({ settings }: Pick<Collage, 'settings'>) => settings.span !== undefined

const slotsOf = (templateId: string) => getCollageTemplate(templateId).cells.length
const uncropped = (image: Artwork): CollageSlot => ({ image, cropPct: null })

/** The first photos, each in a slot of its own. */
export const layOutPhotos = (photos: readonly Artwork[], templateId: string): CollageSlots =>
  emptySlots(slotsOf(templateId)).map((_, place) => (photos[place] ? uncropped(photos[place]) : null))

/** The collage as it looks on a screen that hangs this way: to the preview, the render and the recipe alike. */
export function showCollage(
  { settings, slots }: Pick<Collage, 'settings' | 'slots'>,
  orientation: Orientation,
): Pick<Collage, 'settings' | 'slots'> {
  const { span, ...others } = settings
  const aspect = getCollageCanvasAspectRatio(orientation)
  const cropPct = span && adaptCropPctToAspect(span.cropPct, slots.find(Boolean)?.imageSize, aspect)
  const shown = {
    ...others,
    mat: turnLinkedMat(settings.mat, orientation),
    ...(cropPct && { span: { cropPct } }),
  }
  return { settings: shown, slots: shownSlots(slots, shown, orientation) }
}

/** A mat that hasn't changed stays the same record, so that its controls aren't drawn anew. */
export function changeSettings(collage: Collage, change: Partial<CollageSettings>): Collage {
  const before = collage.settings
  const settings = normalizeCollageSettings({ ...before, ...change })
  const isSameMat = JSON.stringify(settings.mat) === JSON.stringify(before.mat)
  return { ...collage, settings: isSameMat ? { ...settings, mat: before.mat } : settings }
}

export const changeMat = (
  collage: Collage,
  orientation: Orientation,
  next: (mat: MatSettings) => MatSettings,
): Collage => changeSettings(collage, { mat: next(turnLinkedMat(collage.settings.mat, orientation)) })

/** The dividers where the template has them. */
const untouched = { splits: undefined, flow: undefined }

/** The template in use, chosen again, gets its dividers back to where they began. */
export function chooseTemplate(collage: Collage, templateId: string): Collage {
  const { settings, slots, selected } = collage
  const next = changeSettings({ ...collage, swapping: null }, { templateId, ...untouched })
  if (templateId === settings.templateId) return next
  if (isSpread(collage)) return { ...next, selected: 0 }
  const count = slotsOf(templateId)
  if (count > collage.tray.length) return collage
  return { ...next, slots: fillSlots(slots, count), selected: Math.min(selected, count - 1) }
}

const selectSlot = (collage: Collage, place: number): Collage => ({ ...collage, selected: place })

const withSlot = (collage: Collage, place: number, slot: CollageSlot | null): Collage => ({
  ...collage,
  slots: collage.slots.with(place, slot),
})

export const emptySlot = (collage: Collage, place: number): Collage =>
  withSlot({ ...collage, swapping: null }, place, null)

export const cropSlot = (collage: Collage, place: number, crop: Omit<CollageSlot, 'image'>): Collage => {
  const slot = collage.slots[place]
  return slot ? withSlot(collage, place, { ...slot, ...crop }) : collage
}

/** Puts a photo of the tray into a slot, whatever was there. */
export const placePhoto = (collage: Collage, photo: Artwork, place: number): Collage => ({
  ...withSlot(collage, place, uncropped(photo)),
  selected: place,
  swapping: null,
})

export function swapSlots(collage: Collage, from: number, to: number): Collage {
  const { slots } = collage
  const slot = slots[from]
  if (from === to || !slot) return { ...collage, swapping: null }
  return { ...collage, slots: slots.with(from, slots[to] ?? null).with(to, slot), swapping: null }
}

/** A click on a slot chooses it, or ends the exchange that another one waits for. */
export function clickSlot(collage: Collage, place: number): Collage {
  const { swapping } = collage
  return selectSlot(swapping === null ? collage : swapSlots(collage, swapping, place), place)
}

export const toggleSwap = (collage: Collage, place: number): Collage => ({
  ...collage,
  selected: place,
  swapping: collage.swapping === place ? null : place,
})

export const cancelSwap = (collage: Collage): Collage =>
  collage.swapping === null ? collage : { ...collage, swapping: null }

/** Tells a photo of the tray from all others. */
export const photoKey = ({ tray }: Pick<Collage, 'tray'>, photo: Artwork): string =>
  collageImageKey(photo, tray.indexOf(photo))

/** A click on a photo of the tray lays it into the collage, or takes it out again. */
export function clickPhoto(collage: Collage, photo: Artwork): Collage {
  const { slots, selected } = collage
  const key = photoKey(collage, photo)
  const own = slots.findLastIndex((slot) => slot && photoKey(collage, slot.image) === key)
  if (own >= 0) return emptySlot(collage, own)
  const free = slots[selected] ? slots.indexOf(null) : selected
  const place = free < 0 ? selected : free
  return { ...withSlot(collage, place, uncropped(photo)), swapping: null }
}

/** New photos fill the empty slots, and a larger template where that has room for more of them. */
export function addPhotos(collage: Collage, photos: readonly Artwork[]): Collage {
  const tray = [...collage.tray, ...photos]
  let next: Collage = { ...collage, tray, swapping: null }
  if (isSpread(collage)) return next
  const filled = next.slots.filter(Boolean).length
  if (filled + photos.length > next.slots.length) {
    const larger = pickDefaultTemplateId(tray.length)
    if (slotsOf(larger) > next.slots.length) next = chooseTemplate(next, larger)
  }
  const waiting = [...photos]
  const fill = (slot: CollageSlot | null) => {
    const photo = slot ? undefined : waiting.shift()
    return photo ? uncropped(photo) : slot
  }
  return { ...next, slots: next.slots.map(fill) }
}

/** One photo across all openings, like a print behind a mat. */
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

/** The photo to spread when nobody says which. */
export const photoToSpread = ({ slots, selected, tray }: Collage): Artwork | null =>
  (slots[selected] ?? slots.find(Boolean))?.image ?? tray[0] ?? null

/** The spread photo gets the first opening, the others of the tray follow. */
export function endSpread(collage: Collage): Collage {
  const { tray, slots, settings } = collage
  const spread = slots.find(Boolean)
  const others = tray.filter((photo) => photo !== spread?.image)
  return {
    ...changeSettings(collage, { span: undefined }),
    slots: layOutPhotos(spread ? [spread.image, ...others] : others, settings.templateId),
    selected: 0,
  }
}
