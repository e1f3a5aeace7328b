import type { Artwork } from '../../../shared/artwork'
import type { CollageRecipe, Orientation } from '../../../shared/bridge/pictures'
import {
  DEFAULT_COLLAGE_SETTINGS,
  MAX_COLLAGE_CELLS,
  collageRecipeToEditorState,
  normalizeCollageSettings,
  pickDefaultTemplateId,
  toCollageSourceImage,
} from '../../../shared/collageLayouts'
import { createDefaultMatSettings } from '../../../shared/frameMatting'
import { layOutPhotos, type Collage } from './collage'
import { collageImageKey } from './collagePictures'

/** What a screen hands to "/collage" as the place's state. */
export interface CollageEntryState {
  /** The photos on offer. */
  images?: readonly Artwork[]
  /** Those of them that are laid out, in their order; left out, all are. */
  placed?: readonly Artwork[]
  /** The first photo goes across all openings. */
  spread?: boolean
  /** A saved collage, taken up again. */
  edit?: SavedCollage
}

export interface SavedCollage {
  recipe: CollageRecipe
  collectionId: string | null
  /** The entry of the collection that it was opened from. */
  image: Artwork
}

interface OpenedCollage {
  collage: Collage
  /** To be spread as soon as it has been measured. */
  toSpread: Artwork | null
  /** Null for a new one, which still gets the user's own mat. */
  saved: SavedCollage | null
}

export function openCollage(entry: CollageEntryState | null, orientation: Orientation): OpenedCollage {
  const { images = [], placed, spread = false, edit } = entry ?? {}
  const reopened = edit && collageRecipeToEditorState(edit.recipe, orientation)
  if (reopened) {
    const { settings, cells, images: tray } = reopened
    const slots = cells.map((cell) => cell && { ...cell, cropPct: cell.cropPct ?? null })
    return { collage: { tray, slots, settings, selected: 0, swapping: null }, toSpread: null, saved: edit }
  }

  const tray = images.filter(Boolean).map(toCollageSourceImage)
  const laidOut = placed ? inTray(placed, tray) : tray
  const toSpread = spread ? (laidOut[0] ?? tray[0] ?? null) : null
  const settings = normalizeCollageSettings({
    ...DEFAULT_COLLAGE_SETTINGS,
    templateId: pickDefaultTemplateId(toSpread ? 3 : laidOut.length),
    mat: { ...createDefaultMatSettings(orientation), enabled: true },
  })
  // Until it has been measured, the photo to spread stands in each opening.
  const photos = toSpread ? Array.from({ length: MAX_COLLAGE_CELLS }, () => toSpread) : laidOut
  const slots = layOutPhotos(photos, settings.templateId)
  return { collage: { tray, slots, settings, selected: 0, swapping: null }, toSpread, saved: null }
}

/** The tray's own records of these photos; they may have come as local copies of catalogue pictures. */
function inTray(placed: readonly Artwork[], tray: readonly Artwork[]): Artwork[] {
  const keyOf = (photo: Artwork) => collageImageKey(photo, '')
  const known = new Map(tray.toReversed().map((photo) => [keyOf(photo), photo]))
  return placed.flatMap((photo) => (photo && known.get(keyOf(toCollageSourceImage(photo)))) ?? [])
}
