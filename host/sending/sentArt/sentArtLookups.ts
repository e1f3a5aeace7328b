import type { Artwork } from '../../../shared/artwork'
import { areOtherCatalogues, catalogueIdsOf } from '../../../shared/artworkReaders'
import type { ArtworkPresence, TrackedArtwork, TvPresence } from '../../../shared/bridge/sending'
import type { TvKey } from '../../../shared/tvKeys'
import {
  getRemoteImageUrl,
  normalizeUrl,
  type ArtworkTrackingPayload,
} from '../../../shared/artworkTrackingKeys'
import { artworkFromAddress } from './storedArtwork'
import { trackedAs } from './trackingKeys'
import type { ArtworkOnTvs, SentArtState } from './sentArtState'

/** The TVs that have each artwork with exactly this crop and mat. */
export const findTvsWithSameFraming = (
  state: SentArtState,
  artworks: readonly Artwork[],
): ArtworkPresence[] => artworks.map((artwork) => ({ tvs: statusOf(state, trackedAs(artwork)) }))

/**
 * The TVs that have each artwork with any crop or mat. Framed versions have other keys, so they are found by their
 * source.
 */
export function findTvsWithAnyFraming(
  state: SentArtState,
  artworks: readonly Artwork[],
  versions = new RecordsBySource(),
): ArtworkPresence[] {
  versions.follow(state)
  return artworks.map((artwork) => {
    const payload = trackedAs(artwork)
    const presences = new Map(statusOf(state, payload).map((presence) => [presence.tvKey, presence]))
    // The payload of a framed artwork has no web address, so the address of the original picture is used.
    const url = payload.remoteUrl ?? getRemoteImageUrl(artwork)
    for (const { tvs, source } of versions.of(catalogueIdsOf(artwork), url))
      if (!areOtherCatalogues(source, payload.source)) addLater(presences, Object.values(tvs))
    return { tvs: [...presences.values()] }
  })
}

/** The artworks on a TV, the newest first. Each piece is listed once, although it is recorded under several keys. */
export function listArtworksOnTv(state: SentArtState, tvKey: TvKey): TrackedArtwork[] {
  const pieces = new Map<string, { artwork: Artwork; presence: TvPresence }>()
  for (const record of Object.values(state.artworks)) {
    const presence = record.tvs[tvKey]
    const artwork = record.artwork ?? artworkFromAddress(record)
    if (presence?.state !== 'present' || !artwork) continue
    const piece = presence.contentId || record.key
    if (wasSentLater(presence, pieces.get(piece)?.presence)) pieces.set(piece, { artwork, presence })
  }
  return [...pieces.values()]
    .sort((left, right) => compareText(right.presence.lastSentAt, left.presence.lastSentAt))
    .map(({ artwork, presence }) => ({
      ...artwork,
      trackedContentId: presence.contentId || null,
      trackedCategoryId: presence.categoryId || null,
      trackedLastSentAt: presence.lastSentAt,
      ...(presence.version && { trackedVersion: presence.version }),
    }))
}

/**
 * True if the first argument was sent later than `held`, or if `held` is empty. False if both times are equal, so that
 * the first one found is kept.
 */
export const wasSentLater = (
  { lastSentAt }: { lastSentAt: string | null },
  held: { lastSentAt: string | null } | null | undefined,
): boolean => !held || (lastSentAt ?? '') > (held.lastSentAt ?? '')

const compareText = (left: string, right: string) => (left < right ? -1 : left > right ? 1 : 0)

function statusOf(state: SentArtState, { candidateKeys, source }: ArtworkTrackingPayload): TvPresence[] {
  const presences = new Map<TvKey, TvPresence>()
  for (const key of candidateKeys) {
    const known = state.artworks[key]
    if (known && !areOtherCatalogues(known.source, source)) addLater(presences, Object.values(known.tvs))
  }
  return [...presences.values()].sort((left, right) => left.name.localeCompare(right.name))
}

function addLater(held: Map<TvKey, TvPresence>, presences: readonly TvPresence[]): void {
  for (const presence of presences) {
    const { tvKey, state } = presence
    if (tvKey && state === 'present' && wasSentLater(presence, held.get(tvKey))) held.set(tvKey, presence)
  }
}

/**
 * Finds the framed versions of an artwork. After each send, grids look up hundreds of artworks, but only a few of
 * thousands of records have changed. So the index is kept between the calls, and only updated.
 */
export class RecordsBySource {
  private artworks: SentArtState['artworks'] = {}
  /** The keys of the records that come from each source. Some may be outdated; `of` skips them. */
  private readonly keysBySource = new Map<string, Set<string>>()

  follow({ artworks }: SentArtState): void {
    if (artworks === this.artworks) return
    for (const key in artworks) {
      const { artwork } = artworks[key]!
      if (!artwork || artwork === this.artworks[key]?.artwork) continue
      for (const source of sourcesOf(artwork)) {
        const keys = this.keysBySource.get(source)
        if (keys) keys.add(key)
        else this.keysBySource.set(source, new Set([key]))
      }
    }
    this.artworks = artworks
  }

  of(ids: readonly string[], url: string | null): ArtworkOnTvs[] {
    const versions = new Set<ArtworkOnTvs>()
    for (const source of sourceKeys(ids, [url])) {
      for (const key of this.keysBySource.get(source) ?? []) {
        const version = this.artworks[key]
        if (version?.artwork && sourcesOf(version.artwork).includes(source)) versions.add(version)
      }
    }
    return [...versions]
  }
}

/**
 * The sources of each artwork. They are cached, because normalising addresses is slow. A send keeps the objects of all
 * artworks that it doesn't change, so their cached sources stay valid.
 */
const sourcesOfArtworks = new WeakMap<Artwork, readonly string[]>()

function sourcesOf(artwork: Artwork): readonly string[] {
  const known = sourcesOfArtworks.get(artwork)
  if (known) return known
  const { remoteImageId, urls } = artwork
  const addresses = [urls?.raw, urls?.full, urls?.regular].map(normalizeUrl)
  const sources = [...new Set(sourceKeys([remoteImageId], addresses))]
  sourcesOfArtworks.set(artwork, sources)
  return sources
}

const sourceKeys = (ids: readonly (string | null | undefined)[], urls: readonly (string | null)[]) =>
  [...ids, ...urls].filter((key): key is string => Boolean(key))
