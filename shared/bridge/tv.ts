import type { HostTvKey, PoolTvKey } from '../tvKeys'
import type { Orientation } from './pictures'

export type TvConnectionState =
  'disconnected' | 'pre-check' | 'connecting' | 'awaiting_authorization' | 'authorized' | 'error'

export interface TvDeviceInfo {
  id: string
  manufacturer: string
  type: string | null
  /** As the TV sent it: a text or a boolean. */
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
  /** The port whose device information was used. */
  port: number
}

/** A saved or a discovered TV, as anything that talks to one takes it. */
export interface TvRecord {
  ip: string
  id?: string | null
  deviceKey?: string | null
  name?: string | null
  customName?: string | null
  modelName?: string | null
  deviceName?: string | null
  deviceInfo?: Partial<TvDeviceInfo> | null
  orientation?: Orientation | null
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
  /** A screen that opens connects its TV without being asked. A failure opens no dialog then. */
  byItself?: boolean
}

export type TvConnectResult =
  { success: true; reason?: 'already_connected' } | { success: false; reason: 'duplicate' }

/** About the connected TV: the one that was last open in the window. */
export interface TvConnectionStatus {
  state: TvConnectionState
  ip: string | null
  tvKey: HostTvKey | null
  tvName: string | null
}

export interface TvConnectionChange {
  state: TvConnectionState
  tv: TvRecord | null
  tvKey: HostTvKey | null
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

/** What the window shows while a TV asks its viewer to allow Orvella. `reason` repeats the phase. */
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

/** A message as the TV sent it. */
export interface TvMessage {
  event?: string
  data?: unknown
  [field: string]: unknown
}

/** The inner answer of the TV's art application, in its own words. */
export interface TvAnswer {
  event?: string
  id?: string
  request_id?: string
  [field: string]: unknown
}

/** One entry of a TV's art list, with every field that the TV sent. */
export interface TvArtItem {
  content_id: string
  category_id?: string | null
  matte_id?: string | null
  portrait_matte_id?: string | null
  width?: number | string | null
  height?: number | string | null
  title?: string | null
  file_name?: string | null
  /** Year:month:day hours:minutes:seconds. */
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
  /** Where the title came from. */
  display_label_source: 'tracking' | 'tv' | 'fallback'
}

export type LabelledTvArtItem = TvArtItem & DisplayLabels

export interface CurrentArtChange {
  updatedAt: number
  tvIp: string | null
  currentArt: { content_id: string; category_id: string | null; title?: string }
}

/**
 * The dates under which the caller has read the pieces that it means, by their content ids. A TV gives the id of a
 * deleted piece to the next one: with its date, a piece can't be taken for another.
 */
export type PieceVersions = Readonly<Record<string, string | null | undefined>>

export interface DeletedArt {
  deleted: string[]
  failed: string[]
  /** Named with their dates, and no longer there. What has their ids now stays as it is. */
  gone?: string[]
}

export interface CachedThumbnail {
  contentId: string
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

/** As the TV names it: a plain text on some models. */
export type PhotoFilter =
  string | { filter_id?: string; id?: string; value?: string; filter_name?: string; [field: string]: unknown }

export interface ArtItemSettings {
  contentId: string
  matteId: string
  /** "None" for no filter; null while it isn't known. */
  filterId: string | null
  filterResolved: boolean
  supportsMattes: boolean
  isDeletable: boolean
  filterError: string | null
}

export interface BulkArtChangeResult {
  updatedContentIds: string[]
  failed: { contentId: string; message: string }[]
}

/** `data` is a list of settings, or the JSON text of one. */
export interface ArtmodeSettings {
  data?: ArtmodeSetting[] | string
  /** Put together from one request for each setting, on TVs without the common one. */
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
  /** Not the TV's answer but what its events told last. */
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
  /** Minutes as text, or "off". */
  value?: string
  duration?: string
  type?: string
  [field: string]: unknown
}

export type SlideshowMode = 'shuffled' | 'sequential' | 'off'

export interface CachedArtSettings {
  /** The TV that they belong to. */
  tvIp: string | null
  artmodeSettings: ArtmodeSettings | null
  slideshowStatus: SlideshowStatus | null
  timestamp: number
}

export interface PoolTarget {
  tvKey: PoolTvKey
  tv: TvRecord
}

export interface PooledTvStatus {
  tvKey: PoolTvKey
  state: TvConnectionState
  /** Null until the TV has said how it hangs. */
  orientation: Orientation | null
}

/** What a pooled TV shows now. */
export interface PooledTvArt {
  contentId: string | null
  categoryId: string | null
  thumbnail: string | null
  artMode: string | null
}
