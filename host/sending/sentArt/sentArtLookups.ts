import type { Artwork } from '../../../shared/artwork'
import { areFromDifferentCatalogues } from '../../../shared/artwork/sameOriginal'
import {
  artworkFromRecord,
  originalFromRecord,
  type ArtworkRecord,
} from '../../../shared/artwork/artworkRecords'
import type { ArtworkPresence, TrackedArtwork, TvPresence } from '../../../shared/bridge/sending'
import type { TvKey } from '../../../shared/tvKeys'
import {
  artworkKeysOf,
  isFramedArtworkOrCollageKey,
  normalizedOwnOrCatalogueUrlOf,
  normalizeUrl,
  type ArtworkKeys,
} from '../../../shared/artwork/artworkKeys'
import { artworkFromUrlOrAssetId } from './storedArtwork'
import type { ArtworkOnTvs, SentArtState } from './sentArtState'

/** For each artwork, the TVs that have it with the same crop and mat. */
export const findTvsPerArtworkInSameFraming = (
  state: SentArtState,
  artworks: readonly Artwork[],
): ArtworkPresence[] => artworks.map((artwork) => ({ tvs: tvsUnderKeys(state, artworkKeysOf(artwork)) }))

/**
 * For each artwork, the TVs that have it with any crop or mat. Each framing of an artwork has its own keys, so framed
 * copies are found by the original picture.
 */
export function findTvsPerArtworkInAnyFraming(
  state: SentArtState,
  artworks: readonly Artwork[],
  recordsByOriginal = new RecordsByOriginal(),
): ArtworkPresence[] {
  return artworks.map((artwork) => {
    const keys = artworkKeysOf(artwork)
    const presences = new Map(tvsUnderKeys(state, keys).map((presence) => [presence.tvKey, presence]))
    for (const { tvs, source } of recordsByOriginal.findRecords(
      state,
      artwork.original?.id,
      normalizedOwnOrCatalogueUrlOf(artwork),
    ))
      if (!areFromDifferentCatalogues({ source }, keys)) keepLatestOfEachTv(presences, Object.values(tvs))
    return { tvs: [...presences.values()] }
  })
}

/**
 * Returns the piece on a TV that shows a file of the library as it is. Null if the TV only has the file's picture with
 * another crop or mat, which is also recorded under the file's id.
 */
export function findPieceOfLibraryFile(
  { artworks, contentIndex }: SentArtState,
  tvKey: TvKey,
  file: Artwork,
): TvPresence | null {
  const { keys, assetId } = artworkKeysOf(file)
  const presence = assetId && artworks[`asset:${assetId}`]?.tvs[tvKey]
  if (!presence || !presence.contentId || presence.state !== 'present') return null
  const framings = (contentIndex[tvKey]?.[presence.contentId] ?? []).filter(isFramedArtworkOrCollageKey)
  return framings.every((key) => keys.includes(key)) ? presence : null
}

/** The artworks on a TV, the newest first. Each piece is listed once, although it is recorded under several keys. */
export function listArtworksOnTv(state: SentArtState, tvKey: TvKey): TrackedArtwork[] {
  const pieces = new Map<string, { artwork: ArtworkRecord; presence: TvPresence }>()
  for (const record of Object.values(state.artworks)) {
    const presence = record.tvs[tvKey]
    const artwork = record.artwork ?? artworkFromUrlOrAssetId(record)
    if (presence?.state !== 'present' || !artwork) continue
    const piece = presence.contentId || record.key
    if (isFirstOrSentLater(presence, pieces.get(piece)?.presence)) pieces.set(piece, { artwork, presence })
  }
  return [...pieces.values()]
    .sort((left, right) => compareText(right.presence.lastSentAt, left.presence.lastSentAt))
    .map(({ artwork, presence }) => ({
      ...artworkFromRecord(artwork),
      trackedContentId: presence.contentId || null,
      trackedCategoryId: presence.categoryId || null,
      trackedLastSentAt: presence.lastSentAt,
      ...(presence.version && { trackedVersion: presence.version }),
    }))
}

/** True if a piece was sent later than `other`, or if there is no `other`. */
export const isFirstOrSentLater = (
  { lastSentAt }: { lastSentAt: string | null },
  other: { lastSentAt: string | null } | null | undefined,
): boolean => !other || (lastSentAt ?? '') > (other.lastSentAt ?? '')

const compareText = (left: string, right: string) => (left < right ? -1 : left > right ? 1 : 0)

function tvsUnderKeys(state: SentArtState, { keys, source }: ArtworkKeys): TvPresence[] {
  const presences = new Map<TvKey, TvPresence>()
  for (const key of keys) {
    const known = state.artworks[key]
    if (known && !areFromDifferentCatalogues(known, { source }))
      keepLatestOfEachTv(presences, Object.values(known.tvs))
  }
  return [...presences.values()].sort((left, right) => left.name.localeCompare(right.name))
}

function keepLatestOfEachTv(held: Map<TvKey, TvPresence>, presences: readonly TvPresence[]): void {
  for (const presence of presences) {
    const { tvKey, state } = presence
    if (tvKey && state === 'present' && isFirstOrSentLater(presence, held.get(tvKey)))
      held.set(tvKey, presence)
  }
}

/**
 * An index of the records by their original picture. Records with different crops or mats can have the same original.
 * The index is updated after each send, not rebuilt, because a send changes only a few of thousands of records.
 */
export class RecordsByOriginal {
  private artworks: SentArtState['artworks'] = {}
  /**
   * The keys of all records that were made from an original picture, by the picture's id or web address. Some keys may
   * be outdated; `findRecords` skips them.
   */
  private readonly keysByOriginal = new Map<string, Set<string>>()

  private update({ artworks }: SentArtState): void {
    if (artworks === this.artworks) return
    for (const key in artworks) {
      const { artwork } = artworks[key]!
      if (!artwork || artwork === this.artworks[key]?.artwork) continue
      for (const original of originalsOf(artwork)) {
        const keys = this.keysByOriginal.get(original)
        if (keys) keys.add(key)
        else this.keysByOriginal.set(original, new Set([key]))
      }
    }
    this.artworks = artworks
  }

  /** Finds the records that were made from the original picture with this id or this web address. */
  findRecords(state: SentArtState, id: string | undefined, normalizedUrl: string | null): ArtworkOnTvs[] {
    this.update(state)
    const records = new Set<ArtworkOnTvs>()
    for (const original of originalKeys(id, [normalizedUrl])) {
      for (const key of this.keysByOriginal.get(original) ?? []) {
        const record = this.artworks[key]
        if (record?.artwork && originalsOf(record.artwork).includes(original)) records.add(record)
      }
    }
    return [...records]
  }
}

/**
 * For each artwork, the ids and web addresses of its original picture. They are cached, because normalising addresses
 * is slow. A send doesn't replace the objects of unchanged artworks, so their entries stay in the cache.
 */
const originalsOfArtworks = new WeakMap<ArtworkRecord, readonly string[]>()

function originalsOf(artwork: ArtworkRecord): readonly string[] {
  const known = originalsOfArtworks.get(artwork)
  if (known) return known
  const { urls } = artwork
  const addresses = [urls?.raw, urls?.full, urls?.regular].map(normalizeUrl)
  const originals = [...new Set(originalKeys(originalFromRecord(artwork)?.id, addresses))]
  originalsOfArtworks.set(artwork, originals)
  return originals
}

const originalKeys = (id: string | undefined, urls: readonly (string | null)[]) =>
  [id, ...urls].filter((key): key is string => Boolean(key))
