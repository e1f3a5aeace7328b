import { artworkFromRecord, type ArtworkRecord } from '../../../shared/artwork/artworkRecords'
import { areFromDifferentCatalogues } from '../../../shared/artwork/sameOriginal'
import type { TvPresence } from '../../../shared/bridge/sending'
import type { PieceVersions } from '../../../shared/bridge/tv'
import type { TvKey } from '../../../shared/tvKeys'
import { isFramedArtworkOrCollageKey, type ArtworkKeys } from '../../../shared/artwork/artworkKeys'
import { isOtherPiece } from '../isStillListed'
import { artworkIdentityForAccount } from './artworkIdentity'
import type { ArtworkOnTvs, SentArtState } from './sentArtState'
import { withTvKeyRenamed } from '../../tv/withTvKeyRenamed'

/** How long it may take until a TV lists a new piece. */
export const NEW_PIECE_LISTED_WITHIN_MS = 2 * 60 * 1000

interface SentPieceOfArtwork {
  artworkKeys: ArtworkKeys
  snapshot: ArtworkRecord | null
  presence: TvPresence
}

/** Records which artworks are on a TV, each under all of its keys. */
export function withPieces(
  state: SentArtState,
  tvKey: TvKey,
  pieces: readonly SentPieceOfArtwork[],
): SentArtState {
  // Copies the recorded artworks only once for all pieces, because a sync can record a thousand pieces.
  const artworks = { ...state.artworks }
  const listed = { ...state.contentIndex[tvKey] }
  for (const piece of pieces) addPiece(artworks, listed, piece)
  return { ...state, artworks, contentIndex: withListed(state, tvKey, listed) }
}

function addPiece(
  artworks: Record<string, ArtworkOnTvs>,
  listed: Record<string, readonly string[]>,
  { artworkKeys, snapshot, presence }: SentPieceOfArtwork,
): void {
  const { tvKey, contentId } = presence
  const isFramed = snapshot?.recipe && artworkKeys.keys.some(isFramedArtworkOrCollageKey)
  // A photo file has one key for each of its framings, and other keys that all framings share. A recipe fits only one
  // framing, so the artwork is stored without its recipe under the shared keys.
  const unframed =
    isFramed && !artworkIdentityForAccount(artworkFromRecord(snapshot))
      ? { ...snapshot, recipe: null }
      : snapshot
  for (const key of artworkKeys.keys) {
    const recorded = artworks[key]
    // Two museums may use the same picture id, so the existing record may be of another museum's picture.
    const isOther = recorded && areFromDifferentCatalogues(recorded, artworkKeys)
    const known = isOther ? undefined : recorded
    artworks[key] = {
      key,
      kind: artworkKeys.kind ?? known?.kind ?? null,
      source: artworkKeys.source ?? known?.source ?? null,
      assetId: artworkKeys.assetId ?? known?.assetId ?? null,
      remoteUrl: artworkKeys.remoteUrl ?? known?.remoteUrl ?? null,
      artwork: (isFramedArtworkOrCollageKey(key) ? snapshot : unframed) ?? known?.artwork ?? null,
      tvs: { ...known?.tvs, [tvKey]: presence },
    }
    const before = recorded?.tvs[tvKey]
    if (before && before.contentId !== contentId) {
      unlist(listed, before.contentId, key)
      // After "Send again", the earlier copy is still on the TV. It gets a key of its own, so that it keeps its title.
      if (before.contentId && !listed[before.contentId]) {
        const ownKey = `copy:${before.contentId}:${before.lastSentAt}`
        artworks[ownKey] = { ...recorded, key: ownKey, tvs: { [tvKey]: before } }
        listed[before.contentId] = [ownKey]
      }
    }
    if (contentId) listed[contentId] = [...new Set(listed[contentId]).add(key)]
  }
}

/** Removes pieces from the records of a TV. Returns the same state if none of them was recorded. */
export function withoutPieces(
  state: SentArtState,
  tvKey: TvKey,
  contentIds: readonly string[],
): SentArtState {
  const listed = state.contentIndex[tvKey] ?? {}
  const keys = contentIds.flatMap((id) => listed[id] ?? [])
  return withoutPresences(state, tvKey, keys)
}

/**
 * Removes pieces that a TV no longer lists, and pieces whose ids now belong to other pieces. Pieces that were just sent
 * may not be listed yet, so they are kept. `versions` are the dates in the TV's list.
 */
export function withoutMissingPieces(
  state: SentArtState,
  tvKey: TvKey,
  liveContentIds: readonly string[],
  versions: PieceVersions,
  now: number,
): SentArtState {
  const live = new Set(liveContentIds)
  const gone: string[] = []
  const replaced: string[] = []
  for (const { key, tvs } of Object.values(state.artworks)) {
    const presence = tvs[tvKey]
    if (!presence?.contentId) continue
    const { contentId, lastSentAt: uploadedAt, version } = presence
    const listed = { content_id: contentId, image_date: versions[contentId] }
    if (!live.has(contentId)) {
      if (!isJustSent(presence, now)) gone.push(key)
    } else if (isOtherPiece(listed, { contentId, uploadedAt, version })) {
      replaced.push(contentId)
    }
  }
  return withoutReplacedPieces(withoutPresences(state, tvKey, gone), tvKey, replaced)
}

/**
 * Removes the records of deleted pieces whose ids may belong to other pieces now. Stores when each deleted piece was
 * sent, because `wasReplaced` needs this time to recognise the piece if the account still lists it.
 */
export function withoutReplacedPieces(
  state: SentArtState,
  tvKey: TvKey,
  contentIds: readonly string[],
): SentArtState {
  const sent = contentIds.flatMap((id) =>
    (state.contentIndex[tvKey]?.[id] ?? []).map((key) => [id, state.artworks[key]!.tvs[tvKey]!.lastSentAt]),
  )
  if (sent.length === 0) return state
  const replaced = { ...state.replaced?.[tvKey], ...(Object.fromEntries(sent) as Record<string, string>) }
  return {
    ...withoutPieces(state, tvKey, contentIds),
    replaced: { ...state.replaced, [tvKey]: replaced },
  }
}

/** Moves a TV's records to its new key. */
export function withTvKeyChanged(state: SentArtState, from: TvKey, to: TvKey): SentArtState {
  const artworks = Object.entries(state.artworks).map(([key, artwork]) => {
    if (!artwork.tvs[from]) return [key, artwork]
    const tvs = withTvKeyRenamed(artwork.tvs, from, to)
    return [key, { ...artwork, tvs: { ...tvs, [to]: { ...tvs[to], tvKey: to } } }]
  })
  return {
    artworks: Object.fromEntries(artworks) as SentArtState['artworks'],
    contentIndex: withTvKeyRenamed(state.contentIndex, from, to),
    replaced: withTvKeyRenamed(state.replaced ?? {}, from, to),
  }
}

const isJustSent = ({ lastSentAt }: Pick<TvPresence, 'lastSentAt'>, now: number): boolean =>
  now - Date.parse(lastSentAt) < NEW_PIECE_LISTED_WITHIN_MS

function withoutPresences(state: SentArtState, tvKey: TvKey, keys: readonly string[]): SentArtState {
  const artworks = { ...state.artworks }
  const listed = { ...state.contentIndex[tvKey] }
  let hasChanged = false
  for (const key of keys) {
    const artwork = artworks[key]
    const presence = artwork?.tvs[tvKey]
    if (!artwork || !presence) continue
    const { [tvKey]: _left, ...tvs } = artwork.tvs
    if (Object.keys(tvs).length > 0) artworks[key] = { ...artwork, tvs }
    else delete artworks[key]
    unlist(listed, presence.contentId, key)
    hasChanged = true
  }
  return hasChanged ? { ...state, artworks, contentIndex: withListed(state, tvKey, listed) } : state
}

function unlist(
  listed: Record<string, readonly string[]>,
  contentId: string | null | undefined,
  key: string,
): void {
  if (!contentId) return
  const left = (listed[contentId] ?? []).filter((other) => other !== key)
  if (left.length > 0) listed[contentId] = left
  else delete listed[contentId]
}

function withListed(
  { contentIndex }: SentArtState,
  tvKey: TvKey,
  listed: Record<string, readonly string[]>,
): SentArtState['contentIndex'] {
  const { [tvKey]: _before, ...others } = contentIndex
  return Object.keys(listed).length > 0 ? { ...others, [tvKey]: listed } : others
}
