import type { Artwork } from '../../../shared/artwork'
import type { TvPresence } from '../../../shared/bridge/sending'
import type { TvKey } from '../../../shared/tvKeys'
import type { ArtworkKeys } from '../../../shared/artworkKeys'

/** One of an artwork's keys, and the TVs that have the artwork. */
export interface ArtworkOnTvs extends Pick<ArtworkKeys, 'kind' | 'source' | 'assetId' | 'remoteUrl'> {
  key: string
  /** The stored fields of the artwork that was last sent under this key. Null if there are none. */
  artwork: Artwork | null
  tvs: Readonly<Record<TvKey, TvPresence>>
}

/** For each content id on one TV, the keys of its artwork. */
export type ContentIndex = Readonly<Record<string, readonly string[]>>

/** Records which artwork is on which TV. A state is never modified: each change creates a new one. */
export interface SentArtState {
  readonly artworks: Readonly<Record<string, ArtworkOnTvs>>
  readonly contentIndex: Readonly<Record<TvKey, ContentIndex>>
  /**
   * For each TV, the ids of deleted pieces that may belong to other pieces now, and when the deleted pieces were sent.
   * The account may still list a deleted piece, which is recognised by this time.
   */
  readonly replaced?: Readonly<Record<TvKey, Readonly<Record<string, string>>>>
}
