import type { Artwork } from '../../shared/artwork'
import type { TvPresence } from '../../shared/bridge/sending'
import type { HostTvKey } from '../../shared/tvKeys'
import type { ArtworkTrackingPayload } from '../../shared/tvArtworkTrackingUtils'

/** An artwork under one of its keys, and the TVs that hold it. */
export interface ArtworkOnTvs extends Pick<
  ArtworkTrackingPayload,
  'kind' | 'source' | 'assetId' | 'remoteUrl'
> {
  key: string
  /** The artwork as it was last sent. */
  artwork: Artwork | null
  tvs: Readonly<Record<HostTvKey, TvPresence>>
}

/** The keys of the artworks that a TV holds, by its content ids. */
export type ContentIndex = Readonly<Record<string, readonly string[]>>

/** Which artwork is on which TV. Nobody changes a state: each change makes a new one. */
export interface TrackingState {
  readonly artworks: Readonly<Record<string, ArtworkOnTvs>>
  readonly contentIndex: Readonly<Record<HostTvKey, ContentIndex>>
  /**
   * When a piece was sent whose id has gone to another one since, by TV and content id. The account isn't told of that
   * and goes on naming it.
   */
  readonly replaced?: Readonly<Record<HostTvKey, Readonly<Record<string, string>>>>
}
