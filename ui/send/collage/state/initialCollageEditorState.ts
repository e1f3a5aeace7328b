import type { Artwork } from '../../../../shared/artwork'
import type { CollageRecipe, Orientation } from '../../../../shared/bridge/pictures'
import {
  DEFAULT_COLLAGE_SETTINGS,
  MAX_COLLAGE_CELLS,
  collageRecipeToEditorState,
  normalizeCollageSettings,
  pickDefaultTemplateId,
  toUncroppedOriginalIfOnline,
} from '../../../../shared/collageLayouts'
import type { TvKey } from '../../../../shared/tvKeys'
import { createDefaultMatSettings } from '../../../../shared/frameMatting'
import { withPhotosWithoutSlot, type Collage } from './collage'
import { slotsFilledWithPhotos, uncroppedSlot } from './collageSlots'
import { collageImageKey } from './collagePictures'

/** The router state that a screen passes to "/collage" when it opens the editor. */
export interface CollageEntryState {
  /** The photos that the tray contains at the start. */
  images?: readonly Artwork[]
  /**
   * The photos that are put into slots at the start, in this order. If missing, the photos of the tray are put into
   * slots.
   */
  placed?: readonly Artwork[]
  /** True if the editor opens with the first photo spread over all slots. */
  spread?: boolean
  /** The TV for which the collage is made, if the user has chosen one already. */
  tvKey?: TvKey | null
  /** A saved collage that the user wants to edit. */
  edit?: SavedCollage
}

export interface SavedCollage {
  recipe: CollageRecipe
  collectionId: string | null
  /** The collage's entry in its collection. */
  image: Artwork
}

interface InitialCollage {
  collage: Collage
  /** The photo that will be spread over all slots once its size is known. Null if no photo is to be spread. */
  toSpread: Artwork | null
  /** The saved collage that the user edits. Null for a new collage. */
  saved: SavedCollage | null
}

/**
 * Returns the collage with which the editor opens: a saved one, or a new one with the photos that the previous screen
 * has passed.
 */
export function initialCollageEditorState(
  entry: CollageEntryState | null,
  orientation: Orientation,
): InitialCollage {
  const { images = [], placed, spread = false, edit } = entry ?? {}
  const reopened = edit && collageRecipeToEditorState(edit.recipe, orientation)
  if (reopened) {
    const { settings, cells, images: tray } = reopened
    const slots = cells.map((cell) => cell && { ...cell, cropPct: cell.cropPct ?? null })
    return { collage: { tray, slots, settings, selected: 0, swapping: null }, toSpread: null, saved: edit }
  }

  const tray = images.filter(Boolean).map(toUncroppedOriginalIfOnline)
  const laidOut = placed ? findInTray(placed, tray) : tray
  const toSpread = spread ? (laidOut[0] ?? tray[0] ?? null) : null
  const settings = normalizeCollageSettings({
    ...DEFAULT_COLLAGE_SETTINGS,
    templateId: pickDefaultTemplateId(toSpread ? 3 : laidOut.length),
    mat: { ...createDefaultMatSettings(orientation), enabled: true },
  })
  // Until the size of the photo to spread is known, every slot shows the middle of that photo.
  const photos = toSpread ? Array.from({ length: MAX_COLLAGE_CELLS }, () => toSpread) : laidOut
  const slots = slotsFilledWithPhotos(photos, settings.templateId)
  const collage = { tray, slots, settings, selected: 0, swapping: null }
  const others = toSpread ? [] : laidOut.slice(slots.length, MAX_COLLAGE_CELLS)
  return { collage: withPhotosWithoutSlot(collage, others.map(uncroppedSlot)), toSpread, saved: null }
}

/**
 * Returns the tray's records of the photos in `placed`. The photos are compared by key, because `placed` may contain
 * local copies of catalogue pictures.
 */
function findInTray(placed: readonly Artwork[], tray: readonly Artwork[]): Artwork[] {
  const keyOf = (photo: Artwork) => collageImageKey(photo, '')
  const known = new Map(tray.toReversed().map((photo) => [keyOf(photo), photo]))
  return placed.flatMap((photo) => (photo && known.get(keyOf(toUncroppedOriginalIfOnline(photo)))) ?? [])
}
