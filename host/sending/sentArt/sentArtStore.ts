import { isObject } from '../../../shared/jsonObject'
import type { AtomicStorageService } from '../../storage/atomicStorageService'
import type { ArtworkOnTvs, SentArtState } from './sentArtState'
import { withCurrentFramingKeys } from './withCurrentFramingKeys'

const STORE_KEY = 'tvArtworkTracking'
const partKeys = Array.from({ length: 256 }, (_, part) => `${STORE_KEY}/${part}`)

type Artworks = Readonly<Record<string, ArtworkOnTvs>>

/** Stores the record of sent art. It is split into 256 parts, so that a change rewrites only a few of them. */
export class SentArtStore {
  private stored: readonly unknown[] = []
  private state!: SentArtState

  constructor(private readonly storage: AtomicStorageService) {}

  read(): SentArtState {
    const stored = this.view()
    if (stored.some((value, at) => value !== this.stored[at]) || this.stored.length === 0) {
      this.stored = stored
      this.state = stateOf(stored)
    }
    return this.state
  }

  async write(state: SentArtState): Promise<boolean> {
    const { artworks } = this.read()
    const [head, ...parts] = this.view()
    const inParts: Artworks = isWhole(head) ? {} : artworks
    const changed: Record<string, Record<string, ArtworkOnTvs>> = {}
    const partOf = (key: string) => {
      const part = partNumberOf(key)
      return (changed[partKeys[part]!] ??= isWhole(head) ? {} : { ...(parts[part] as Artworks | null) })
    }
    for (const [key, artwork] of Object.entries(state.artworks)) {
      if (inParts[key] !== artwork) partOf(key)[key] = artwork
    }
    for (const key of Object.keys(inParts)) if (!state.artworks[key]) delete partOf(key)[key]

    const { replaced } = state
    const isWritten = await this.storage.atomicWriteAllWithoutCopy({ ...changed, [STORE_KEY]: { replaced } })
    if (isWritten) {
      this.stored = this.view()
      this.state = state
    }
    return isWritten
  }

  private view(): (Readonly<Record<string, unknown>> | null)[] {
    return [STORE_KEY, ...partKeys].map((key) => this.storage.view<Record<string, unknown>>(key, isObject))
  }
}

/** True if an earlier version of Orvella has written the record, which then isn't split into parts. */
const isWhole = (head: Readonly<Record<string, unknown>> | null | undefined): boolean =>
  isObject(head?.artworks)

function stateOf([head, ...parts]: readonly (Readonly<Record<string, unknown>> | null)[]): SentArtState {
  const held = isWhole(head)
    ? [withCurrentFramingKeys(head!.artworks as Artworks)]
    : (parts as (Artworks | null)[])
  const artworks = held
    .flatMap((part) => Object.entries(part ?? {}))
    .map(([key, artwork]) => ({ key, artwork, since: firstSent(artwork) }))
    .sort((one, other) => (one.since < other.since ? -1 : one.since > other.since ? 1 : 0))
    .map(({ key, artwork }) => [key, artwork] as const)
  return {
    artworks: Object.fromEntries(artworks),
    contentIndex: contentIndexOf(artworks),
    ...(isObject(head?.replaced) && { replaced: head.replaced as SentArtState['replaced'] }),
  }
}

function contentIndexOf(
  artworks: readonly (readonly [string, ArtworkOnTvs])[],
): SentArtState['contentIndex'] {
  const index: Record<string, Record<string, string[]>> = {}
  for (const [key, { tvs }] of artworks) {
    for (const [tvKey, { contentId }] of Object.entries(tvs)) {
      if (contentId) ((index[tvKey] ??= {})[contentId] ??= []).push(key)
    }
  }
  return index
}

const firstSent = ({ tvs }: ArtworkOnTvs): string =>
  Object.values(tvs).reduce((first, { lastSentAt }) => (lastSentAt < first ? lastSentAt : first), '~')

function partNumberOf(key: string): number {
  let hash = 0
  for (let i = 0; i < key.length; i++) hash = (hash * 31 + key.charCodeAt(i)) | 0
  return hash & (partKeys.length - 1)
}
