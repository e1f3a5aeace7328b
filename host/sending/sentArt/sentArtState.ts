import type { ArtworkRecord } from '../../../shared/artwork/artworkRecords'
import type { TvPresence } from '../../../shared/bridge/sending'
import type { TvKey } from '../../../shared/tvKeys'
import type { ArtworkKeys } from '../../../shared/artwork/artworkKeys'

/** One of an artwork's keys, and the TVs that have the artwork. */
export interface ArtworkOnTvs extends Pick<ArtworkKeys, 'kind' | 'source' | 'assetId' | 'remoteUrl'> {
  key: string
  /**
   * The stored fields of the artwork that was last sent under this key. Null if only its ids and addresses are known.
   */
  artwork: ArtworkRecord | null
  tvs: Readonly<Record<TvKey, TvPresence>>
}

/** The pieces on one TV: maps each piece's content id to the keys of the artwork that the piece shows. */
export type ContentIndex = Readonly<Record<string, readonly string[]>>

/** Records which artwork is on which TV. A state is never modified: each change creates a new one. */
export interface SentArtState {
  readonly artworks: Readonly<Record<string, ArtworkOnTvs>>
  readonly contentIndex: Readonly<Record<TvKey, ContentIndex>>
  /**
   * Deleted pieces whose ids the TV may have given to other pieces. For each TV, the keys are the deleted pieces'
   * content ids, and the values are the times at which the last pieces with these ids were sent. Orvella compares these
   * times with the account's entries, to ignore entries of deleted pieces.
   */
  readonly replaced?: Readonly<Record<TvKey, Readonly<Record<string, string>>>>
}
