import type { Artwork } from '../../../shared/artwork'
import type { TvPresence } from '../../../shared/bridge/sending'
import type { TvKey } from '../../../shared/tvKeys'
import type { ArtworkKeys } from '../../../shared/artworkKeys'

/** An artwork under one of its keys, and the TVs that have it. */
export interface ArtworkOnTvs extends Pick<ArtworkKeys, 'kind' | 'source' | 'assetId' | 'remoteUrl'> {
  key: string
  /** The stored fields of the artwork that was last sent under this key. Null if there are none. */
  artwork: Artwork | null
  tvs: Readonly<Record<TvKey, TvPresence>>
}

/** The artwork keys that belong to each content id on one TV. */
export type ContentIndex = Readonly<Record<string, readonly string[]>>

/** Records which artwork is on which TV. A state is never modified: each change creates a new one. */
export interface SentArtState {
  readonly artworks: Readonly<Record<string, ArtworkOnTvs>>
  readonly contentIndex: Readonly<Record<TvKey, ContentIndex>>
  /**
   * For each TV, the content ids that belong to another piece now, with the time at which the old piece was sent. The
   * account's record may still contain the old piece, which is recognised by this time.
   */
  readonly replaced?: Readonly<Record<TvKey, Readonly<Record<string, string>>>>
}
