import { SEQUENCE_ACTION, stepsOf } from '../../../shared/automations/automationActions'
import { findTvKeysOfAutomation, multiTvTargetOf } from '../../../shared/automations/automationTarget'
import type { Automation } from '../../../shared/bridge/automations'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import type { Host } from '../../host'
import { allowsWaking, newWakeReason, type WakeReason } from '../../tv/wakeReason'
import { runsAtMostOnceADay } from './cronTimes'
import type { RunContext } from './automationRuns'
import type { StepResult } from '../steps/runOnTvs'
import { findStepTypeDefinition } from '../steps/stepTypes'

/** The TVs on which an automation works, in a fixed order. The user may have removed some of them from Orvella. */
export function tvKeysOfAutomation(
  { settings, scenes }: Pick<Host, 'settings' | 'scenes'>,
  automation: Automation,
): TvKey[] {
  const { tv, walls } = settings.current()
  return findTvKeysOfAutomation(automation, {
    tvKeys: tv.selectedTVs.map(tvKeyOf),
    primaryTvKey: tv.primaryTvKey,
    walls,
    findScene: (id) => scenes.get(id),
  }).sort()
}

/** Returns a copy of the automation with only those steps that show art, or only those that change a TV's setting. */
export function withOnlyStepsThat(does: 'showArt' | 'changeSetting', automation: Automation): Automation {
  const steps = stepsOf(automation.action).filter((one) => does in (findStepTypeDefinition(one) ?? {}))
  const params = { target: multiTvTargetOf(automation.action), steps }
  return { ...automation, action: { type: SEQUENCE_ACTION, params } }
}

/**
 * Why a run is allowed to switch its TVs on. Null for a planned run of an automation that runs several times a day,
 * because it would switch on TVs that the user has just switched off. Other planned runs only switch on the TVs of
 * steps that show art. If the user starts a run, it switches on all its TVs.
 */
export function wakeReasonOrNull(
  host: Pick<Host, 'settings' | 'scenes'>,
  automation: Automation,
  source: RunContext['source'],
): WakeReason | null {
  const { name, runType, cronExpression } = automation
  if (source === 'manual' || source === 'tray')
    return newWakeReason(`a person starts the automation "${name}"`)
  const isRare = runType === 'one-time' || runsAtMostOnceADay(cronExpression)
  const tvKeys = tvKeysOfAutomation(host, withOnlyStepsThat('showArt', automation))
  return isRare ? { ...newWakeReason(`the automation "${name}" runs, at most once a day`), tvKeys } : null
}

/**
 * Connects an automation's TVs for a planned run. Resolves with true as soon as one of them is connected, and with
 * false if none can be reached.
 */
export const reachOrWakeAnyTvForPlannedRun = (
  host: Pick<Host, 'settings' | 'scenes' | 'pool'>,
  automation: Automation,
): Promise<boolean> => {
  const reason = wakeReasonOrNull(host, automation, 'cron')
  return Promise.any(tvKeysOfAutomation(host, automation).map((tv) => host.pool.reach(tv, reason))).then(
    () => true,
    () => false,
  )
}

/** The result of a step on a TV that is off, if the run isn't allowed to switch it on. This is no failure. */
export const tvOffResult = { success: true, skipped: true, reason: 'tv-off' } as const

/** Replaces the failures on TVs that are off by `tvOffResult`, if the run isn't allowed to switch them on. */
export const resultsWithOffTvsSkipped = (
  { pool }: Pick<Host, 'pool'>,
  results: readonly StepResult[],
  wakeReason: WakeReason | null,
): StepResult[] =>
  results.map((result) =>
    !result.success && result.tvKey && !allowsWaking(wakeReason, result.tvKey) && pool.seemsOff(result.tvKey)
      ? { tvKey: result.tvKey, ...tvOffResult }
      : result,
  )
