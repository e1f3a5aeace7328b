import type { Artwork, ArtworkUrls } from '../artwork'
import type { TvDeviceKey } from '../tvKeys'
import type { ClearScope } from './library'
import type { ArtworkRecipe, CollageRecipe, Orientation } from './pictures'
import type { SlideshowMode } from './tv'

/** The copy of an artwork that an automation keeps, to fetch and send it long after it was chosen. */
export interface ArtworkSnapshot {
  kind: 'local' | 'remote' | null
  id: string | null
  title: string | null
  collectionId: string | null
  collectionName: string | null
  source: string | null
  sourceItemId: string | null
  sourceImageId: string | null
  remoteImageId: string | null
  remoteImageSource: string | null
  username: string | null
  urls: Pick<ArtworkUrls, 'raw' | 'full' | 'regular' | 'thumb'> | null
  full_url: string | null
  url: string | null
  assetId: string | null
  localPath: string | null
  recipe?: ArtworkRecipe | CollageRecipe | null
  /** Of a picture that was framed by hand: it is an artwork of its own. */
  variantKey?: string | null
  trackAsDistinctVariant?: boolean
}

/** How an artwork is spread over several TVs: one picture across them, the same on each, its own on each. */
export type ArtworkSpread = 'split' | 'same' | 'different'

export type AutomationTarget = { kind: 'wall'; wallId: string; wallName: string | null } | { kind: 'all' }

/** A wall or all TVs ride in the parameters of the outermost action: the account knows single TVs only. */
interface Targeted {
  /** Null takes away the one that was stored earlier. */
  target?: AutomationTarget | null
}

export interface SlideshowStep {
  type: 'set-slideshow-status'
  params: Targeted & { mode: SlideshowMode; duration?: string; categoryId?: string | null }
}

export interface BrightnessStep {
  type: 'set-brightness'
  params: Targeted & { value: number }
}

export interface ColorTemperatureStep {
  type: 'set-color-temperature'
  params: Targeted & { value: number }
}

export interface SpecificArtworkStep {
  type: 'display-specific-artwork'
  params: Targeted & {
    collectionId: string
    collectionName: string | null
    artwork: ArtworkSnapshot
    spread?: ArtworkSpread | null
  }
}

export interface RandomArtworkStep {
  type: 'display-random-artwork'
  params: Targeted & {
    /** "tv-tracking" picks among what is on the TV already. */
    randomSource?: 'collections' | 'tv-tracking'
    repeatBehavior: 'allow-repeat' | 'fair-rotation'
    collectionIds?: string[]
    collectionNames?: string[]
    imagePool?: ArtworkSnapshot[]
    spread?: ArtworkSpread | null
    tvName?: string | null
  }
}

export interface SyncCollectionStep {
  type: 'sync-collection'
  params: Targeted & {
    collectionId: string
    collectionName: string | null
    collectionType?: string
    collectionEmoji?: string | null
    collectionColor?: string | null
    remoteImages: Artwork[]
    clearExisting: boolean
    clearScope?: ClearScope
    orientationMode?: Orientation
  }
}

export interface ShowSceneStep {
  type: 'show-scene'
  params: Targeted & { sceneId: string; sceneName: string | null }
}

export type AutomationStep =
  | SlideshowStep
  | BrightnessStep
  | ColorTemperatureStep
  | SpecificArtworkStep
  | RandomArtworkStep
  | SyncCollectionStep
  | ShowSceneStep

/** Steps one after another; a step is never a sequence itself. */
export interface StepSequence {
  type: 'sequence'
  params: Targeted & { steps: AutomationStep[] }
}

export type ScheduleAction = AutomationStep | StepSequence

/**
 * The window's own account of the timing, kept as given; the host reads the cron text instead. Weekdays are
 * "0" for Sunday to "6".
 */
export type ScheduleConfig =
  | {
      scheduleKind: 'interval' | 'hourly' | 'daily' | 'weekly'
      intervalMinutes?: string
      time: string
      weekday: string
      weekdays: string[]
    }
  | { scheduleKind: 'one-time'; date: string; time: string }

export type RunType = 'manual' | 'recurring' | 'one-time'

/** An automation. Times are ISO 8601 texts in UTC. */
export interface Schedule {
  id: string
  ownerUserId: string | null
  ownerEmail: string | null
  name: string
  /** Its timer is armed. */
  enabled: boolean
  /** It runs by itself. */
  scheduled: boolean
  runType: RunType
  cronExpression: string
  oneTimeAt: string | null
  /** The time zone in which the cron text is read. */
  timezone: string
  targetType: 'primary-tv' | 'specific-tv'
  targetDeviceKey: TvDeviceKey | null
  targetTvName: string | null
  action: ScheduleAction
  scheduleConfig: ScheduleConfig | null
  /** "local" belongs to this computer, "account" to the signed-in user. */
  storageScope: 'account' | 'local'
  createdAt: string
  updatedAt: string
  completedAt: string | null
  lastRunAt: string | null
  lastRunStatus: 'success' | 'failed' | null
  lastError: string | null
  lastRunFinishedAt: string | null
}

export type ScheduleRunResult =
  { ok: true; result: unknown } | { ok: false; skipped: true; reason: 'already-running' }
