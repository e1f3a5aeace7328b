import type { ArtworkUrls } from '../artwork'
import type { ArtworkRecord } from '../artwork/artworkRecords'
import type { TvKey } from '../tvKeys'
import type { ClearScope } from './library'
import type { ArtworkRecipe, CollageRecipe, Orientation } from './pictures'
import type { SlideshowMode } from './tv'

/** The fields of an artwork that an automation stores, so that it can download and send the artwork much later. */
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
  /** The key of the picture's crop or mat. */
  variantKey?: string | null
  trackAsDistinctVariant?: boolean
}

/** How art is shown on several TVs: one picture across all, the same picture on each, or a different one on each. */
export type ArtworkSpread = 'split' | 'same' | 'different'

export type AutomationTarget = { kind: 'wall'; wallId: string; wallName: string | null } | { kind: 'all' }

/**
 * Where an automation runs, if this is a wall or all TVs. The account has a field for a single TV only, so this is
 * stored in the parameters of the automation's `action`. The steps of a sequence don't have it.
 */
interface Targeted {
  /** Null deletes the stored target. */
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
    /** "tv-tracking" chooses among the pictures that are already on the TV. */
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
    remoteImages: ArtworkRecord[]
    clearExisting: boolean
    clearScope?: ClearScope
    orientationMode?: Orientation
    /**
     * The user's own photos in the collection, by the id of the computer that has their files. Each photo is listed
     * with the first eight characters of its asset id.
     */
    ownPhotos?: Record<string, string[]>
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

/** Steps that run one after another. A step is never a sequence itself. */
export interface StepSequence {
  type: 'sequence'
  params: Targeted & { steps: AutomationStep[] }
}

export type AutomationAction = AutomationStep | StepSequence

/**
 * The timing as the user chose it, for texts and for the form. Runs are planned with `cronExpression` or `oneTimeAt`
 * instead. Weekdays are "0" (Sunday) to "6".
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

/** Times are ISO 8601 strings in UTC. */
export interface Automation {
  id: string
  ownerUserId: string | null
  ownerEmail: string | null
  name: string
  /**
   * False if the user has paused the automation, if its TV was removed, or after its one-time run. To see whether it
   * has had that run, use `hasOneTimeRunStarted`.
   */
  enabled: boolean
  /** True if the automation runs at set times, false if it runs only when somebody starts it. */
  scheduled: boolean
  runType: RunType
  cronExpression: string
  oneTimeAt: string | null
  /** The time zone of the times in the cron expression. */
  timezone: string
  targetType: 'primary-tv' | 'specific-tv'
  targetDeviceKey: TvKey | null
  targetTvName: string | null
  action: AutomationAction
  scheduleConfig: ScheduleConfig | null
  /** "local" automations belong to this computer, "account" automations to the signed-in user. */
  storageScope: 'account' | 'local'
  createdAt: string
  updatedAt: string
  completedAt: string | null
  lastRunAt: string | null
  lastRunStatus: 'success' | 'failed' | null
  /** Why the last run has failed or, after a successful run, what it couldn't do. For example, a TV was off. */
  lastError: string | null
  lastRunFinishedAt: string | null
}

export type AutomationRunResult =
  | { ok: true; result: unknown }
  | {
      ok: false
      skipped: true
      /**
       * "already-running": this or another of the user's computers is running the automation, or has already done the
       * planned run. "no-longer-due": the automation was deleted, paused or given another time while it waited for its
       * turn.
       */
      reason: 'already-running' | 'no-longer-due'
    }
