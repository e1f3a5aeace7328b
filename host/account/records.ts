import type { Schedule } from '../../shared/bridge/automations'
import type { Wall } from '../../shared/bridge/settings'

/** The last run of an automation, as far as it has changed. */
export type AutomationRuntime = Partial<Schedule>

/** By what another device recognises an artwork. */
export interface ArtworkIdentity {
  source: string | null
  id: string | null
  variantKey: string
  urls: string[]
  title: string | null
}

export interface TvArtCloudItem extends ArtworkIdentity {
  contentId: string
  categoryId: string | null
  sentAt: string | null
}

export interface TvArtEntry extends Omit<TvArtCloudItem, 'id'> {
  imageId: string | null
}

export type TvArtMatch = Pick<TvArtCloudItem, 'contentId' | 'categoryId' | 'sentAt' | 'variantKey'>

export type RemoteWall = Wall & { updatedAt?: string }

/** One TV's piece in a scene of a wall. The picture goes up once; from then on the account has its address. */
export interface WallSetupTv {
  tvKey: string
  contentId: string
  categoryId: string | null
  /** The date under which the TV lists the piece. */
  version?: string
  thumbUrl?: string
  thumbBase64?: string
}

export interface WallSetupPayload {
  id: string
  wallId: string
  name: string
  tvs: WallSetupTv[]
  createdAt: string | null
  shownAt: string | null
}

export interface RemoteWalls {
  walls: RemoteWall[]
  setups: WallSetupPayload[]
}
