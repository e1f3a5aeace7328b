import type { Artwork } from '../artwork'
import type { ArtworkRecord } from '../artwork/artworkRecords'
import type { TvKey } from '../tvKeys'
import type { ArtworkRecipe, CollageRecipe, Orientation } from './pictures'
import type { WallPanel } from './settings'

/** Where a scene finds the picture of a piece, to send it again if the TV no longer has it. */
export type SceneItemSource = {
  recipe: ArtworkRecipe | CollageRecipe | null
  title: string | null
  /** The artwork record with which the piece was sent. */
  artwork?: ArtworkRecord | null
} & ({ kind: 'remote'; url: string } | { kind: 'local'; localPath: string })

/** The piece that one TV shows in a scene. */
export interface SceneItem {
  tvKey: TvKey
  tvName: string | null
  /** The piece's id on the TV. Null for a picture that is uploaded when the scene is shown for the first time. */
  contentId: string | null
  categoryId: string | null
  /** The date that the TV lists for the piece. A later piece with the same id has another date. */
  version?: string | null
  /** The path of the thumbnail's file on this computer. */
  thumb: string | null
  /** The thumbnail's address on the account server. */
  thumbUrl: string | null
  source: SceneItemSource | null
}

export interface Scene {
  id: string
  name: string
  wallId: string | null
  /** Null if the emoji is derived from the scene's name. The colour can be null for the same reason. */
  emoji: string | null
  color: string | null
  createdAt: string
  updatedAt: string
  shownAt: string | null
  cloudSyncedAt?: string
  /**
   * The id of the user who made the scene. Only this user's account gets the scene, but everybody who uses this
   * computer can show it.
   */
  owner?: string
  items: SceneItem[]
}

/**
 * An item of a scene that is to be saved. It is a piece that is on the TV, or a picture (`source`) that is uploaded
 * when the scene is shown for the first time.
 */
export interface SceneSaveItem {
  tvKey: TvKey
  tvName: string | null
  orientation?: Orientation | null
  contentId?: string | null
  categoryId?: string | null
  version?: string | null
  /** A new thumbnail as a data URI. To keep the stored item's thumbnail, pass its `thumb` and `thumbUrl` instead. */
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
  tvKey: TvKey
  success: boolean
  /** True if the host has left this TV as it was, because other art was chosen for it meanwhile. */
  skipped?: true
  /** Set if the TV shows a programme. The piece then appears when Art Mode begins. */
  reason?: 'waits-for-art-mode'
  error?: string
  offline?: true
  missing?: true
  reuploaded?: true
  firstSend?: boolean
}

export interface SceneShowProgress {
  sceneId: string
  tvKey: TvKey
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

export interface SceneTvArt {
  current: string | null
  items: SceneTvPiece[]
}

/**
 * Which part of a picture a wall or a TV shows: the zoom (1 or more), and the centre as fractions of the picture's
 * size.
 */
export interface WallFraming {
  zoom?: number
  cx?: number
  cy?: number
}

export interface WallAssignment {
  tvKey: TvKey
  imagePath: string
  framing?: WallFraming | null
  artwork?: Artwork | null
}

/**
 * "split": one picture across the wall. "same": the same picture on each TV. "assign": the user has chosen the pictures
 * for each TV. Then a TV can get several pictures, or none.
 */
export type WallSendMode = 'split' | 'same' | 'assign'

export interface WallSendRequest {
  wallId?: string
  /** The name of this send in the wall's list of recent sends. */
  setupName?: string
  panels?: WallPanel[]
  mode?: WallSendMode
  imagePath?: string
  framing?: WallFraming | null
  artwork?: Artwork | null
  assignments?: WallAssignment[]
}

export type WallSendResult =
  | { tvKey: TvKey; success: true; contentId: string | null; categoryId: string | null }
  | {
      tvKey: TvKey
      success: false
      error: string
      /** Set if the TV has refused the picture, for example because it is full. */
      code?: 'UPLOAD_REFUSED'
    }

export type WallSendProgress = { tvKey: TvKey } & (
  | { status: 'sending'; index: number; total: number }
  | { status: 'done' }
  | { status: 'failed'; error: string }
)

export type RecentSendPiece = Pick<SceneItem, 'tvKey' | 'categoryId' | 'version' | 'thumb'> & {
  contentId: string
}

/** The answer to a request to save what a wall shows now. */
export interface SaveCurrentResult {
  /** The saved scene. This answer calls it a "setup", as earlier versions did. */
  setup: Scene
  /** The number of TVs that are missing in the scene, because they didn't report what they show. */
  missing: number
  /**
   * If a scene with the same pieces already existed, that scene was renamed, and this is its earlier name. Null if the
   * scene is new or has kept its name.
   */
  renamedFrom: string | null
}

/** A send of pictures to a wall, which can be shown again without another upload. */
export interface RecentSend {
  id: string
  wallId: string
  name: string
  createdAt: string
  shownAt: string | null
  tvs: RecentSendPiece[]
}

/** A wall's scene, as an entry in the list of the wall's scenes and recent sends. */
export interface ListedScene {
  id: string
  wallId: string
  name: string
  emoji: string | null
  color: string | null
  saved: true
  /** True if deleting the wall also deletes the scene. False for scenes of other users of this computer. */
  goesWithWall: boolean
  createdAt: string
  shownAt: string | null
  tvs: SceneItem[]
}

export type SceneOrRecentSend = ListedScene | (RecentSend & { saved?: undefined })
