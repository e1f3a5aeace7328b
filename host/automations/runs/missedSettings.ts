import { isDeepStrictEqual } from 'node:util'
import { stepsOf } from '../../../shared/automations/automationActions'
import { hasOneTimeRunStarted } from '../../../shared/automations/automationTiming'
import type { Automation, AutomationStep } from '../../../shared/bridge/automations'
import { isTvOutOfReach } from '../../../shared/errorCodes'
import type { TvKey } from '../../../shared/tvKeys'
import type { Host } from '../../host'
import { loggableMessageOf } from '../../storage/toLoggable'
import type { TvConnection } from '../../tv/connection/tvConnection'
import { tvKeysOfAutomation, withOnlyStepsThat } from './automationTvs'
import { isCronExpression, nextCronTime } from './cronTimes'
import { scheduleIncludes } from './runConditions'
import { syncAutomationsInTime } from './runCoordinator'
import { changeSettingOnTv } from '../steps/runOnTvs'
import { findStepTypeDefinition } from '../steps/stepTypes'

// A planned run doesn't switch on a TV only to change its settings. This file stores which changes a TV has missed, and
// makes them when the TV is on again. Without this, a TV that is off in the morning would stay as dim as at night.

type Services = Pick<Host, 'lan' | 'scenes' | 'scheduler' | 'settings' | 'storage'>

/** A step of a planned run that changes a setting of a TV. */
interface SettingChange {
  tvKey: TvKey
  step: AutomationStep
  automationId: string
  /** The planned time of the run. */
  due: number
}

const KEY = 'missedSettings'

const readMissedChanges = ({ storage }: Services) =>
  (storage.view(KEY, Array.isArray) ?? []) as readonly SettingChange[]

const isSameSetting = (one: SettingChange, other: SettingChange) =>
  one.tvKey === other.tvKey && one.step.type === other.step.type

/** Stores the settings that a planned run can't change now, because their TVs are off. */
export function storeSettingChangesForOffTvs(host: Host, automation: Automation, due: number): void {
  const missed = settingChangesOf(host, automation, due).filter(
    ({ tvKey }) => !host.pool.getConnectionIfReady(tvKey),
  )
  forgetMissedSettings(host, (old) => missed.some((one) => isSameSetting(one, old)))
  void host.storage.atomicWrite(KEY, [...readMissedChanges(host), ...missed])
}

export function forgetMissedSettings(host: Services, isOver: (missed: SettingChange) => boolean): void {
  const left = readMissedChanges(host).filter((missed) => !isOver(missed))
  void host.storage.atomicWrite(KEY, left)
}

/**
 * Makes the changes that a TV has missed. Call this as soon as the TV is connected, so that it doesn't undo what the
 * user changes afterwards.
 */
export async function applyMissedSettings(
  host: Services & Pick<Host, 'account' | 'automations'>,
  connection: TvConnection,
): Promise<void> {
  const missedByTv = () => readMissedChanges(host).filter(({ tvKey }) => tvKey === connection.getLastTvKey())
  if (missedByTv().length === 0) return
  // The sync below can take some seconds. What the user or an automation changes during this time must stay.
  const settings = connection.settings.forDelayedChanges()
  // While this computer was off or asleep, the user may have paused or changed the automation on another one.
  await syncAutomationsInTime(host)
  const automations = await host.scheduler.getAutomations()
  const missed = missedByTv()
  const makeIfStillWanted = async (change: SettingChange) => {
    const type = findStepTypeDefinition(change.step)
    try {
      if (type && 'changeSetting' in type && isStillWanted(host, change, automations))
        await changeSettingOnTv(connection, type, change.step.params, settings)
    } catch (error) {
      console.warn(`[Scheduler] A TV didn't change a missed setting: ${loggableMessageOf(error)}`)
      if (isTvOutOfReach(error)) return
    }
    forgetMissedSettings(host, (one) => isDeepStrictEqual(one, change))
  }
  await Promise.all(missed.map(makeIfStillWanted))
}

/**
 * Whether a missed change should still be made. False if the user has deleted, paused or edited the automation. Also
 * false if a later run was planned to change the same setting, even if that run didn't happen on this computer.
 */
function isStillWanted(host: Services, missed: SettingChange, automations: readonly Automation[]): boolean {
  const now = host.lan.clock?.now() ?? Date.now()
  const isActive = (automation: Automation) => automation.enabled || hasOneTimeRunStarted(automation, now)
  let isUnchanged = false
  for (const automation of automations.filter(isActive)) {
    const { runType, cronExpression, timezone } = automation
    const change = settingChangesOf(host, automation, missed.due).findLast((one) =>
      isSameSetting(one, missed),
    )
    if (!change) continue
    const isRecurring = runType === 'recurring' && isCronExpression(cronExpression)
    const next = isRecurring ? nextCronTime(cronExpression, timezone, missed.due) : null
    if (next !== null && next <= now) return false
    isUnchanged ||= isDeepStrictEqual(change, missed) && scheduleIncludes(automation, missed.due)
  }
  return isUnchanged
}

function settingChangesOf(host: Services, automation: Automation, due: number): SettingChange[] {
  const settings = withOnlyStepsThat('changeSetting', automation)
  return tvKeysOfAutomation(host, settings).flatMap((tvKey) =>
    stepsOf(settings.action).map((step) => ({ tvKey, step, automationId: automation.id, due })),
  )
}
