import type { Automation } from '../../shared/bridge/automations'
import type { Wall } from '../../shared/bridge/settings'

/** The changed fields of an automation that describe its last run. */
export type AutomationRuntime = Partial<Automation>

/** The facts by which another device recognises the same artwork. */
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

/**
 * One TV's piece in a wall's scene. The first request sends the thumbnail itself, as `thumbBase64`. The account answers
 * with the thumbnail's address, and later requests send only this address, as `thumbUrl`.
 */
export interface ScenePayloadPiece {
  tvKey: string
  contentId: string
  categoryId: string | null
  /** The date under which the TV lists the piece. */
  version?: string
  thumbUrl?: string
  thumbBase64?: string
}

export interface ScenePayload {
  id: string
  wallId: string
  name: string
  tvs: ScenePayloadPiece[]
  createdAt: string | null
  shownAt: string | null
}

export interface RemoteWalls {
  walls: RemoteWall[]
  scenes: ScenePayload[]
}
