import { stepsOf } from '../../../shared/automations/automationActions'
import { readTarget } from '../../../shared/automations/automationTarget'
import type { Automation, AutomationStep } from '../../../shared/bridge/automations'
import type { SavedTv } from '../../../shared/bridge/settings'
import { hasCode } from '../../../shared/errorCodes'
import { isObject } from '../../../shared/jsonObject'
import type { Host } from '../../host'
import { withBackgroundPriority } from '../../images/process/backgroundWork'
import { allowsWaking, type WakeReason } from '../../tv/wakeReason'
import { tvOffResult, wakeReasonOrNull } from './automationTvs'
import { fetchStepWithCurrentPictures } from '../steps/currentPictures'
import { createRunLogger, type LogRunEvent } from '../schedulerLog'
import { storeSettingChangesForOffTvs } from './missedSettings'
import { isSingleStepOnOneTv, runSteps } from '../steps/runSteps'
import type { ActionExecutor, RunContext } from './automationRuns'
import { describeShortfall } from '../steps/shortfalls'
import { findStepRunner } from '../steps/stepTypes'
import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'

export function createAutomationExecutor(host: Host): ActionExecutor {
  const { tvConnections } = host

  /** Runs an automation with a single step on a single TV. */
  async function executeOnOneTv(
    automation: Automation,
    { source }: RunContext,
    wakeReason: WakeReason | null,
    stepIndex = 0,
  ): Promise<unknown> {
    const log = createRunLogger(host.errorLog, automation)
    log('action-dispatch', { source })
    const target = await findTargetTvOrThrow(host, automation, log)
    if (!(await connectOrLeaveOff(host, target, wakeReason, log))) return tvOffResult
    const [step] = stepsOf(automation.action)
    const runner = findStepRunner(step)
    if (!step || !runner || !('onOneTv' in runner)) {
      throw new Error(`Unsupported schedule action: ${automation.action.type}`)
    }
    // Asks the window for the pictures of collections only now that the TV is connected. If the computer has just woken
    // up, the window can't load collections before the network is ready. A sync reads its pictures itself, because it
    // may have to wait for another sync first.
    const readPictures = (one: AutomationStep) => fetchStepWithCurrentPictures(host, one, source)
    const { params } = step.type === 'sync-collection' ? step : await readPictures(step)
    // Reads the TV's record again, because its address and orientation may have changed when it was connected.
    const saved = tvConnections.savedRecordOrGiven(target) as SavedTv
    const tv = { ...saved, orientation: saved.orientation ?? host.settings.usualOrientation() }
    const connection = () => tvConnections.to(target)
    const context = { host, automation, stepIndex, source, wakeReason, tv, connection, log }
    return runner.onOneTv({ ...context, withCurrentPictures: readPictures }, params)
  }

  async function execute(automation: Automation, context: RunContext): Promise<unknown> {
    const [only, ...others] = stepsOf(automation.action)
    const wakeReason = wakeReasonOrNull(host, automation, context.source)
    if (context.due) storeSettingChangesForOffTvs(host, automation, context.due)
    if (only && isSingleStepOnOneTv(automation)) {
      const result = await executeOnOneTv(automation, context, wakeReason)
      const ofTv = { tvKey: automation.targetDeviceKey, success: true, result }
      const shortfall = describeShortfall(host, automation, [ofTv])
      return shortfall && isObject(result) ? { ...result, shortfall } : result
    }
    const steps = [only, ...others].map((step) => step?.type)
    const { kind: target } = readTarget(automation)
    createRunLogger(host.errorLog, automation)('action-dispatch', {
      source: context.source,
      steps,
      target,
    })
    return runSteps(host, automation, { ...context, wakeReason }, (step, stepIndex) =>
      executeOnOneTv(step, context, wakeReason, stepIndex),
    )
  }

  return (automation, context) => {
    const isStartedByUser = context.source === 'manual' || context.source === 'tray'
    const run = () => execute(automation, context)
    return isStartedByUser ? run() : withBackgroundPriority(run)
  }
}

async function findTargetTvOrThrow(
  host: Pick<Host, 'settings'>,
  automation: Automation,
  log: LogRunEvent,
): Promise<SavedTv> {
  const { selectedTVs, primaryTvIp, autoReconnectEnabled } = (await host.settings.getSettings()).tv
  const { targetType, targetDeviceKey } = automation
  const persistedSelectedTvCount = selectedTVs.length
  if (targetType === 'specific-tv') {
    const tv = targetDeviceKey && selectedTVs.find((saved) => tvKeyOf(saved) === targetDeviceKey)
    if (tv) return tv
    log('missing-target-tv', { targetDeviceKey, persistedSelectedTvCount })
    throw new Error('The TV assigned to this automation is no longer available')
  }
  if (targetType !== 'primary-tv') throw new Error('Automation target is not supported')
  const primary = await host.settings.getPrimaryTv()
  if (primary) return primary
  log('missing-primary-tv', {
    persistedPrimaryTvIp: primaryTvIp,
    persistedSelectedTvCount,
    persistedSelectedTvs: selectedTVs.map(({ ip, name }) => ({ ip, name })),
    autoReconnectEnabled,
  })
  throw new Error('Set a primary TV before running automations')
}

/** Connects the TV. Returns false if the TV is off and the run isn't allowed to switch it on. */
async function connectOrLeaveOff(
  { pool, tvConnections }: Pick<Host, 'pool' | 'tvConnections'>,
  tv: SavedTv,
  wakeReason: WakeReason | null,
  log: LogRunEvent,
): Promise<boolean> {
  const note = (event: string) => {
    const state = pool.status().find(({ tvKey }) => tvKey === tv.deviceKey)?.state
    log(event, { tv, connectionState: state ?? 'disconnected' })
  }
  if (tvConnections.isConnected(tv)) {
    await pool.updateOrientations([tv.deviceKey])
    note('tv-connection-ready')
    return true
  }
  // Doesn't connect a TV on which the user has chosen Deny, because the TV would show its permission prompt again, over
  // the art.
  if (tvConnections.hasRefused(tv)) {
    const name = tvNameOf(tv)
    throw new Error(`${name} hasn't let Orvella in. Open it in Orvella, connect, and choose Allow on the TV.`)
  }
  note('tv-connection-attempt')
  const onQuestion = () => note('tv-connection-waiting-for-authorization')
  try {
    await tvConnections.reach(tv, wakeReason, { onQuestion })
  } catch (error) {
    if (!allowsWaking(wakeReason, tv.deviceKey) && pool.seemsOff(tv.deviceKey)) {
      note('tv-left-out-because-it-is-off')
      return false
    }
    throw hasCode(error, 'NOT_CONNECTED')
      ? new Error('Could not authorize the TV connection for this schedule')
      : error
  }
  note('tv-connection-authorized')
  return true
}
