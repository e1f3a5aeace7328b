import type { Artwork } from '../../../shared/artwork'
import { urlLargeEnoughForTv } from '../../../shared/artwork/artworkReaders'
import { toStoredArtwork } from '../../../shared/artwork/artworkRecords'
import { findWholePicture } from '../../../shared/artwork/wholePicture'
import type { Orientation } from '../../../shared/bridge/pictures'
import type {
  SceneItem,
  SceneItemSource,
  SceneSaveItem,
  SceneSaveRequest,
} from '../../../shared/bridge/scenesAndWalls'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { buildArtworkVariantKey } from '../../../shared/frameMatting'
import { isUnchangedFill, recipeFromAdjustment, type ImageAdjustment } from '../../send/framing/adjustment'
import { readFileOrientation } from '../../send/framing/readFileOrientation'
import { tvOrientationOr } from '../../tv/tvOrientation'
import type { TvLiveState } from '../../tv/connection/useTvLiveStates'
import type { WindowTv } from '../../window/savedTvs'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'

/** A TV in the scene editor. */
export interface ComposerTv {
  tvKey: TvKey
  name: string
  orientation: Orientation
  /** True for a TV that is in the edited scene but isn't saved any more. */
  removed?: boolean
}

/** The art that a TV gets in the scene. */
export type SceneSlot =
  /** A piece that is already on the TV. */
  | {
      kind: 'tv'
      contentId: string
      categoryId: string | null
      version?: string | null
      thumb: string | null
    }
  /** The art that a stored scene already has for this TV. */
  | { kind: 'saved'; item: SceneItem }
  /** A picture that is sent when the scene is shown for the first time. */
  | { kind: 'art'; image: Artwork; adjustment: ImageAdjustment; preview: string | null }

export type SceneSlots = ReadonlyMap<TvKey, SceneSlot>

/** The TVs that the scene editor shows: all saved ones, and those of the scene that aren't saved any more. */
export function composerTvs(saved: readonly WindowTv[], slots: SceneSlots): ComposerTv[] {
  const tvs = new Map<TvKey, ComposerTv>()
  for (const tv of saved) {
    const tvKey = tvKeyOf(tv)
    if (tvKey && !tvs.has(tvKey)) {
      tvs.set(tvKey, { tvKey, name: tvNameOf(tv), orientation: tvOrientationOr(tv, 'landscape') })
    }
  }
  for (const [tvKey, slot] of slots) {
    if (tvs.has(tvKey)) continue
    const name = (slot.kind === 'saved' && slot.item.tvName) || 'Removed TV'
    tvs.set(tvKey, { tvKey, name, orientation: 'landscape', removed: true })
  }
  return [...tvs.values()]
}

/** What the TV shows now. Null if the TV is offline or doesn't report its current piece. */
export const slotOfShownPiece = (live: TvLiveState | undefined): SceneSlot | null =>
  live?.state === 'authorized' && live.contentId
    ? {
        kind: 'tv',
        contentId: live.contentId,
        version: live.version ?? null,
        categoryId: live.categoryId ?? null,
        thumb: live.thumbnail ?? null,
      }
    : null

/** Says whether a slot's art is on the TV already, or will be sent when the scene is first shown. */
export const sceneSlotStatusLabel = (slot: SceneSlot): string =>
  slot.kind === 'art' || (slot.kind === 'saved' && !slot.item.contentId)
    ? 'Sent when first shown'
    : 'On the TV'

/**
 * True for a collage without a file, for example from another computer. Such a collage is drawn from its recipe, so the
 * user can't frame it.
 */
export const isCollageWithoutFile = ({ localPath, recipe }: Artwork): boolean =>
  !localPath && isCollageRecipe(recipe)

/**
 * Returns the picture that the user frames for a TV. If the picture's file was cropped for the other orientation, this
 * is the whole picture, without that crop.
 */
export async function loadPictureToFrame(image: Artwork, orientation: Orientation): Promise<Artwork> {
  const whole = findWholePicture(image)
  return whole && (await readFileOrientation(image.localPath!)) !== orientation ? whole : image
}

/**
 * What the host needs to send the picture later: a file or an address, and the framing. Null if there is no file, and
 * no address except that of a thumbnail.
 */
export function buildSceneItemSource(
  image: Artwork & { alt_description?: string | null },
  adjustment: ImageAdjustment | null,
  orientation: Orientation,
): SceneItemSource | null {
  const { localPath, urls } = image
  const title = image.title || image.username || image.alt_description || image.description || null
  const url = urlLargeEnoughForTv(image) || urls?.regular
  if (isCollageWithoutFile(image)) {
    const artwork = toStoredArtwork(image)
    return url ? { kind: 'remote', url, recipe: image.recipe ?? null, title, artwork } : null
  }

  const recipe = recipeFromAdjustment(adjustment, orientation)
  const defaultFraming = !localPath && adjustment !== null && isUnchangedFill(adjustment)
  const artwork = toStoredArtwork({
    ...image,
    ...(recipe && {
      recipe,
      variantKey: buildArtworkVariantKey(recipe),
      trackAsDistinctVariant: true,
      defaultFraming,
    }),
  })
  if (localPath) return { kind: 'local', localPath, recipe, title, artwork: { ...artwork, kind: 'local' } }
  return url ? { kind: 'remote', url, recipe, title, artwork } : null
}

interface SceneForm {
  /** Null for a new scene. */
  id: string | null
  name: string
  /** The emoji that the user has chosen. If null, the emoji is derived from the scene's name. */
  emoji: string | null
  /** The colour that the user has chosen. If null, the colour is derived from the scene's name. */
  color: string | null
  slots: SceneSlots
}

/** Throws if a chosen picture has no file or address from which it can be sent. The message is for the user. */
export function buildSceneSaveRequest(
  { id, name, emoji, color, slots }: SceneForm,
  tvs: readonly ComposerTv[],
): SceneSaveRequest {
  const items = tvs.flatMap((tv): SceneSaveItem[] => {
    const slot = slots.get(tv.tvKey)
    return slot ? [toSaveItemOrThrow(tv, slot)] : []
  })
  return { id, name: name.trim(), emoji, color, items }
}

function toSaveItemOrThrow(
  { tvKey, name: tvName, orientation, removed }: ComposerTv,
  slot: SceneSlot,
): SceneSaveItem {
  const place = { tvKey, tvName, orientation }
  if (slot.kind === 'saved') {
    const { item } = slot
    return { ...item, ...place, ...(removed && { tvName: item.tvName }) }
  }
  if (slot.kind === 'tv') {
    const { contentId, categoryId, version, thumb } = slot
    return { ...place, contentId, categoryId, version, thumbData: thumb?.startsWith('data:') ? thumb : null }
  }
  const source = buildSceneItemSource(slot.image, slot.adjustment, orientation)
  if (!source) throw new Error(`The art for ${tvName} has no original to send.`)
  return { ...place, source }
}
