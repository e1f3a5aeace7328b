import type { ErrorCode } from '../errorCodes'
import type { TvKey } from '../tvKeys'
import type { Orientation } from './pictures'

export type TvConnectionState =
  'disconnected' | 'pre-check' | 'connecting' | 'awaiting_authorization' | 'authorized' | 'error'

export interface TvDeviceInfo {
  id: string
  manufacturer: string
  type: string | null
  /** A string or `true`, as the TV sent it. Null if the TV sent `false` or nothing. */
  frameTVSupport: unknown
  isFrame: boolean
  firmwareVersion: string | null
  resolution: string | null
  networkType: string | null
  os: string | null
}

export interface DiscoveredTv {
  ip: string
  name: string
  modelName: string | null
  deviceInfo: TvDeviceInfo
  apiVersion: string | null
  /** The port from which the TV's information was read. */
  port: number
}

/** A saved or discovered TV, in the form that requests such as `tvArt.getArtList` accept. */
export interface TvRecord {
  ip: string
  id?: string | null
  deviceKey?: string | null
  /** Only for `tvNameOf`, as in `SavedTv`. */
  name?: unknown
  customName?: unknown
  deviceName?: unknown
  modelName?: unknown
  deviceInfo?: Partial<TvDeviceInfo> | null
  orientation?: Orientation | null
  reportedOrientation?: Orientation | null
  _detectedModelYear?: unknown
  _detectedModel?: unknown
  _is2024OrNewer?: unknown
}

export interface ScanProgress {
  scanned: number
  total: number
  found: number
}

export type ArtModeCheckResult =
  | { supported: true; artMode: string }
  | { supported: true; apiVersion: string }
  | { supported: false; reason: 'no-tv' | 'no-answer' | 'no-art-answer' }

export interface TvConnectOptions {
  /**
   * True if a screen connects its TV when it opens, without a click by the user. If connecting fails, no dialog
   * appears.
   */
  byItself?: boolean
  /**
   * True if the user has opened the screen of this TV, so that the TV is woken if it is off. False if, for example,
   * only the window was reopened.
   */
  wakes?: boolean
}

export interface TvReachOptions {
  /**
   * The time of the user's click, if other work has run since. A TV that was switched off after this time isn't woken.
   */
  wantedAt?: number
  /** A new id for this request. To cancel the request, pass the same id to `stopWaiting`. */
  waitId?: string
}

export type TvConnectResult =
  { success: true; reason?: 'already_connected' } | { success: false; reason: 'duplicate' }

/**
 * The state of the connection to the TV whose screen was last open in the window. The code calls this TV "the connected
 * TV" even while it can't be reached.
 */
export interface TvConnectionStatus {
  state: TvConnectionState
  ip: string | null
  tvKey: TvKey | null
  tvName: string | null
}

export interface TvConnectionChange {
  state: TvConnectionState
  tv: TvRecord | null
  tvKey: TvKey | null
}

interface AuthorizationPromptBase {
  canDismiss: true
  is2024OrNewer: boolean
  tv: { name: string; ip: string | null; modelName: string | null } | null
}

interface AuthorizationPromptTexts {
  title: string
  message: string
  detail: string
}

export type TvAuthorizationWaiting = 'token_waiting_for_approval' | 'connection_waiting_for_approval'
export type TvAuthorizationFailure = 'authorization_timed_out' | 'authorization_rejected'

/**
 * The texts and the state of the dialog that the window shows while a TV asks for permission. `reason` always has the
 * same value as `phase`.
 */
export type TvAuthorizationPrompt =
  | (AuthorizationPromptBase &
      AuthorizationPromptTexts & {
        phase: TvAuthorizationWaiting
        reason: TvAuthorizationWaiting
        status: 'waiting'
        waiting: true
        terminal: false
      })
  | (AuthorizationPromptBase &
      AuthorizationPromptTexts & {
        phase: TvAuthorizationFailure
        reason: TvAuthorizationFailure
        status: 'error'
        waiting: false
        terminal: true
      })
  | (AuthorizationPromptBase & {
      phase: 'authorization_complete'
      reason: 'authorization_complete'
      status: 'complete'
      waiting: false
      terminal: false
    })

/** An answer or an event of the TV's art app, with the TV's own field names. */
export interface TvAnswer {
  event?: string
  id?: string
  request_id?: string
  [field: string]: unknown
}

/** An entry of a TV's art list, with every field that the TV sent. */
export interface TvArtItem {
  content_id: string
  category_id?: string | null
  matte_id?: string | null
  portrait_matte_id?: string | null
  width?: number | string | null
  height?: number | string | null
  title?: string | null
  file_name?: string | null
  /** The piece's date in the form "year:month:day hours:minutes:seconds". */
  image_date?: string | null
  filter_id?: string | null
  photo_filter_id?: string | null
  current_filter_id?: string | null
  [field: string]: unknown
}

export interface DisplayLabels {
  display_title: string | null
  display_source: string | null
  display_metadata?: Record<string, unknown> | null
  /** Where the title comes from: the record of sent art, the TV, or a general text. */
  display_label_source: 'tracking' | 'tv' | 'fallback'
}

export type LabelledTvArtItem = TvArtItem & DisplayLabels

/** Reported when a TV may show another piece, or when its pieces have changed. */
export interface TvArtChange {
  tvKey: TvKey
  /**
   * The ids of pieces that were added or deleted. Empty if the ids aren't known. Missing if only the piece on the
   * screen may have changed.
   */
  pieces?: readonly string[]
}

export interface CurrentArtChange {
  updatedAt: number
  tvIp: string | null
  currentArt: { content_id: string; category_id: string | null; title?: string }
}

/**
 * For each content id, the piece's date as the caller has last read it. TVs reuse the ids of deleted pieces, so only
 * the id and the date together identify a piece.
 */
export type PieceVersions = Readonly<Record<string, string | null | undefined>>

export interface DeletedArt {
  deleted: string[]
  failed: string[]
  /**
   * The pieces that should be deleted, but were no longer on the TV. If another piece has one of these ids now, that
   * piece stays on the TV.
   */
  gone?: string[]
}

export interface CachedThumbnail {
  contentId: string
  /** The piece's date with underscores instead of colons and spaces, or "nodate" if the date isn't known. */
  version: string
}

export interface MatteType {
  matte_type?: string
  [field: string]: unknown
}

export interface MatteColor {
  color?: string
  R?: number | string
  G?: number | string
  B?: number | string
  [field: string]: unknown
}

export interface MatteList {
  matteTypes: (MatteType | string)[]
  matteColors: (MatteColor | string)[]
}

/** A photo filter as the TV sends it. Some models send only a string. */
export type PhotoFilter =
  string | { filter_id?: string; id?: string; value?: string; filter_name?: string; [field: string]: unknown }

export interface ArtItemSettings {
  contentId: string
  matteId: string
  /** "None" if the piece has no filter. Null if the filter isn't known. */
  filterId: string | null
  filterResolved: boolean
  supportsMattes: boolean
  isDeletable: boolean
  filterError: string | null
}

export interface BulkArtChangeResult {
  updatedContentIds: string[]
  failed: { contentId: string; message: string; code?: ErrorCode }[]
}

/** The TV's answer with its art mode settings. `data` is a list of settings, or the same list as JSON text. */
export interface ArtmodeSettings {
  data?: ArtmodeSetting[] | string
  /** True if the TV has no request for all settings together, so that each setting was requested separately. */
  legacy?: true
  [field: string]: unknown
}

export interface ArtmodeSetting {
  item?: string
  setting?: string
  name?: string
  value?: unknown
}

export interface ArtmodeStatus {
  value?: string
  /** True if the TV hasn't answered. `value` is then the last status that it has reported. */
  cached?: true
  updatedAt?: number
  [field: string]: unknown
}

export interface ArtmodeStatusChange {
  value: string
  tvIp: string | null
  updatedAt: number
}

export interface SlideshowStatus {
  supported?: false
  /** The time for which each picture is shown: a number of minutes as a string, or "off". */
  value?: string
  duration?: string
  type?: string
  [field: string]: unknown
}

export type SlideshowMode = 'shuffled' | 'sequential' | 'off'

export interface PooledTvStatus {
  tvKey: TvKey
  state: TvConnectionState
}

/** What a TV in the connection pool shows at the moment. */
export interface PooledTvArt {
  contentId: string | null
  /** The piece's date in the TV's list. Null if it isn't known. */
  version: string | null
  categoryId: string | null
  thumbnail: string | null
  artMode: string | null
}
