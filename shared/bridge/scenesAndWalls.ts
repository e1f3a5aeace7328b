import type { Artwork } from '../artwork'
import type { PoolTvKey } from '../tvKeys'
import type { ArtworkRecipe, CollageRecipe, Orientation } from './pictures'
import type { WallPanel } from './settings'

/** Where a scene's piece comes from when the TV no longer has it. */
export type SceneItemSource = {
  recipe: ArtworkRecipe | CollageRecipe | null
  title: string | null
  /** The record under which the piece was sent. */
  artwork?: Artwork | null
} & ({ kind: 'remote'; url: string } | { kind: 'local'; localPath: string })

/** What one TV shows in a scene. */
export interface SceneItem {
  tvKey: PoolTvKey
  tvName: string | null
  /** Null for a piece that the first showing has still to upload. */
  contentId: string | null
  categoryId: string | null
  /** The date under which the TV lists the piece. With its id alone, a later piece could pass for it. */
  version?: string | null
  thumb: string | null
  thumbUrl: string | null
  source: SceneItemSource | null
}

export interface Scene {
  id: string
  name: string
  wallId: string | null
  /** Null lets the name decide, as does a null colour. */
  emoji: string | null
  color: string | null
  createdAt: string
  updatedAt: string
  shownAt: string | null
  cloudSyncedAt?: string
  /** The user whose account gets this wall's scene. On this computer everybody can use it. */
  owner?: string
  items: SceneItem[]
}

/** A piece that the TV has, or art (`source`) to upload when the scene is first shown. */
export interface SceneSaveItem {
  tvKey: PoolTvKey
  tvName: string | null
  orientation?: Orientation | null
  contentId?: string | null
  categoryId?: string | null
  version?: string | null
  /** A new thumbnail as a data URI; `thumb` and `thumbUrl` bring back what the stored item had. */
  thumbData?: string | null
  thumb?: string | null
  thumbUrl?: string | null
  source?: SceneItemSource | null
}

export interface SceneSaveRequest {
  id?: string | null
  name: string
  emoji: string | null
  color: string | null
  items: SceneSaveItem[]
}

export interface SceneShowResult {
  tvKey: PoolTvKey
  success: boolean
  /** An automation leaves a TV alone on which somebody is watching a programme. */
  skipped?: true
  reason?: 'not-in-art-mode'
  error?: string
  offline?: true
  missing?: true
  reuploaded?: true
  firstSend?: boolean
}

export interface SceneShowProgress {
  sceneId: string
  tvKey: PoolTvKey
  status: 'showing' | 'uploading' | 'done' | 'failed'
  error?: string
  firstSend?: boolean
  reuploaded?: true
}

export interface SceneTvPiece {
  contentId: string
  categoryId: string | null
  width: number | null
  height: number | null
  title: string | null
  version: string | null
}

export interface SceneTvLibrary {
  current: string | null
  items: SceneTvPiece[]
}

/** Where a picture sits on a wall: zoom from 1, and the centre as fractions of the picture. */
export interface WallFraming {
  zoom?: number
  cx?: number
  cy?: number
}

export interface WallAssignment {
  tvKey: PoolTvKey
  imagePath: string
  framing?: WallFraming | null
  artwork?: Artwork | null
}

/** One picture across the wall, the same on each TV, or each its own. */
export type WallSendMode = 'split' | 'same' | 'assign'

export interface WallSendRequest {
  wallId?: string
  /** The name under which the send is kept as a recent one. */
  setupName?: string
  panels?: WallPanel[]
  mode?: WallSendMode
  imagePath?: string
  framing?: WallFraming | null
  artwork?: Artwork | null
  assignments?: WallAssignment[]
}

export type WallSendResult =
  | { tvKey: PoolTvKey; success: true; contentId: string | null; categoryId: string | null }
  | { tvKey: PoolTvKey; success: false; error: string }

export type WallSendProgress = { tvKey: PoolTvKey } & (
  | { status: 'sending'; index: number; total: number }
  | { status: 'done' }
  | { status: 'failed'; error: string }
)

export type WallSetupPiece = Pick<SceneItem, 'tvKey' | 'categoryId' | 'version' | 'thumb'> & {
  contentId: string
}

/** A wall's recent send. */
export interface WallSetup {
  id: string
  wallId: string
  name: string
  createdAt: string
  shownAt: string | null
  tvs: WallSetupPiece[]
}

/** A scene of a wall, listed before its recent sends. */
export interface KeptWallSetup {
  id: string
  wallId: string
  name: string
  emoji: string | null
  color: string | null
  saved: true
  createdAt: string
  shownAt: string | null
  tvs: SceneItem[]
}

export type ListedWallSetup = KeptWallSetup | (WallSetup & { saved?: undefined })
