import type { Automation, AutomationStep, ShowSceneStep } from '../../../shared/bridge/automations'
import type { SavedTv, Wall, WallPanel } from '../../../shared/bridge/settings'
import { messageOf } from '../../../shared/messageOf'
import type { Host } from '../../host'
import type { ArtSettings } from '../../tv/art/artSettings'
import type { TvConnection } from '../../tv/connection/tvConnection'
import type { WakeReason } from '../../tv/wakeReason'
import type { LogRunEvent } from '../schedulerLog'
import type { RunContext } from '../runs/automationRuns'

/** All that a step needs to run on one TV. The TV is connected. */
export interface OneTvRun {
  host: Host
  /** The automation, with only this step as its action. */
  automation: Automation
  /** The step's place among the automation's steps, counted from 0. */
  stepIndex: number
  source: RunContext['source']
  /** Why this run is allowed to switch TVs on. Null if TVs that are off stay off. */
  wakeReason: WakeReason | null
  tv: SavedTv
  /** Returns the TV's current connection. Call this again for each request, because the TV may have reconnected. */
  connection(): TvConnection
  log: LogRunEvent
  /** Returns a step with the pictures that its collections have now. */
  withCurrentPictures(step: AutomationStep): Promise<AutomationStep>
}

/** All that a step needs to run on a wall or on all TVs. Some of the TVs may be off. */
export interface SeveralTvsRun {
  host: Pick<
    Host,
    | 'artChoices'
    | 'files'
    | 'images'
    | 'library'
    | 'panelFiles'
    | 'tvFiles'
    | 'pictureCycles'
    | 'pieceActions'
    | 'pool'
    | 'sentArt'
    | 'wallSends'
  >
  panels: readonly Panel[]
  /** Why this run is allowed to switch TVs on. Null if TVs that are off stay off. */
  wakeReason: WakeReason | null
  /** Null if the step runs on all TVs. */
  wall: Wall | null
  /** The id under which `PictureCycles` stores which pictures the step has shown. */
  cycleId: string
}

/** A TV of a step that runs on a wall or on all TVs. The TVs of a wall also have a place and a size. */
export type Panel = Pick<WallPanel, 'tvKey' | 'orientation'> & Partial<WallPanel>

/** The result of a step on one TV. */
export interface StepResult {
  tvKey: string | null
  success: boolean
  error?: string
  offline?: boolean
  skipped?: boolean
  reason?:
    | 'not-in-art-mode'
    | 'art-mode-unknown'
    | 'wall-in-use'
    | 'wall-may-be-in-use'
    | 'tv-off'
    | 'waits-for-art-mode'
  result?: unknown
}

/** Runs a step on the TVs that the user has chosen for the automation. */
export interface TargetRunner<Params> {
  onOneTv(run: OneTvRun, params: Params): Promise<unknown>
  onSeveralTvs(run: SeveralTvsRun, params: Params): Promise<StepResult[]>
}

/** Shows a scene on the TVs that it contains. The automation's target is ignored. */
export interface SceneRunner {
  onTvsOfScene(
    host: Host,
    params: ShowSceneStep['params'],
    wakeReason: WakeReason | null,
  ): Promise<StepResult[]>
}

/**
 * Changes one setting of a TV. Planned runs don't switch a TV on for this. If it is off, it gets the last missed change
 * of each type of step when it is on again (`missedSettings.ts`).
 */
export interface SettingChanger<Params> {
  changeSetting(settings: ArtSettings, params: Params): Promise<unknown>
}

export const createSettingRunner = <Params>(changer: SettingChanger<Params>): TargetRunner<Params> => ({
  onOneTv: ({ connection }, params) => changeSettingOnTv(connection(), changer, params),
  onSeveralTvs: ({ host, panels }, params) =>
    runOnEachTv(host, panels, (tv) => changeSettingOnTv(tv, changer, params)),
})

export async function changeSettingOnTv<Params>(
  tv: TvConnection,
  changer: SettingChanger<Params>,
  params: Params,
  settings = tv.settings,
): Promise<unknown> {
  const answer = await changer.changeSetting(settings, params)
  await tv.throwIfUnansweredAndGone(answer)
  return answer
}

/**
 * Calls `work` for all connected TVs at once. Each TV has its own result, so a TV that fails doesn't stop the others.
 */
export const runOnEachTv = (
  host: Pick<Host, 'pool'>,
  panels: readonly Panel[],
  work: (tv: TvConnection, index: number) => Promise<unknown>,
): Promise<StepResult[]> =>
  Promise.all(
    panels.map(async ({ tvKey }, index): Promise<StepResult> => {
      const connection = connectionOrNull(host, tvKey)
      if (!connection) return notConnectedResult(tvKey)
      try {
        await work(connection, index)
        return { tvKey, success: true }
      } catch (error) {
        return { tvKey, success: false, error: messageOf(error) }
      }
    }),
  )

export const notConnectedResult = (tvKey: Panel['tvKey']): StepResult => ({
  tvKey,
  success: false,
  offline: true,
  error: 'Not connected',
})

/** Returns the TV's connection, or null if the TV isn't connected. */
export const connectionOrNull = ({ pool }: Pick<Host, 'pool'>, tvKey: Panel['tvKey']): TvConnection | null =>
  pool.getConnectionIfReady(tvKey)?.connection ?? null
