import {
  SCENE_ACTION,
  SEQUENCE_ACTION,
  showsOnlyScenes,
  stepsOf,
} from '../../../shared/automations/automationActions'
import { readTarget } from '../../../shared/automations/automationTarget'
import type { AutomationStep, Automation, ShowSceneStep } from '../../../shared/bridge/automations'
import { tvKeyOf } from '../../../shared/tvKeys'
import type { Host } from '../../host'
import type { WakeReason } from '../../tv/wakeReason'
import { resultsWithOffTvsSkipped } from '../runs/automationTvs'
import { fetchStepWithCurrentPictures } from './currentPictures'
import { cycleIdOf } from './pictureCycles'
import type { RunContext } from '../runs/automationRuns'
import { describeShortfall } from './shortfalls'
import { notConnectedResult, type SeveralTvsRun, type StepResult } from './runOnTvs'
import { findStepRunner } from './stepTypes'

const noTv = 'Add a TV before running this automation'
const unsupported = 'Unsupported automation action'

/** The result of `runSteps`. Except for `shortfall`, it describes only the automation's last step. */
interface StepRunResult {
  success: true
  results: StepResult[]
  total: number
  failed: number
  skipped: number
  /** What the steps couldn't do, in words for the user. */
  shortfall?: string
}

/**
 * Whether an automation is a single step for one TV, not a sequence. False for a scene, because a scene is shown on its
 * own TVs.
 */
export const isSingleStepOnOneTv = (automation: Automation): boolean =>
  automation.action?.type !== SEQUENCE_ACTION &&
  automation.action?.type !== SCENE_ACTION &&
  !['wall', 'all'].includes(readTarget(automation).kind)

/**
 * Runs the steps of an automation one after another, on one TV, a wall or all TVs. Throws if a step fails on every TV;
 * the later steps then don't run. The returned results are only those of the last step.
 */
export async function runSteps(
  host: Host,
  automation: Automation,
  { source, wakeReason }: RunContext & { wakeReason: WakeReason | null },
  runOnOneTv: (automation: Automation, stepIndex: number) => Promise<unknown>,
): Promise<StepRunResult> {
  const steps = stepsOf(automation.action)
  if (steps.length === 0 || !steps.every(findStepRunner)) throw new Error(unsupported)

  const tvKeys = severalTvsOf(host, automation, wakeReason)?.panels.map(({ tvKey }) => tvKey) ?? []
  await host.pool.tryToReachAll(tvKeys, wakeReason)
  // Reads the TVs again, because connecting them may have changed their stored orientations.
  const severalTvs = severalTvsOf(host, automation, wakeReason)
  let results: StepResult[] = []
  const shortfalls = new Set<string>()
  for (const [stepIndex, step] of steps.entries()) {
    results = resultsWithOffTvsSkipped(host, await runStep(step, stepIndex), wakeReason)
    if (results.length > 0 && !results.some(({ success }) => success)) {
      throw new Error(results[0]!.error || 'This automation failed on every TV')
    }
    const shortfall = describeShortfall(host, automation, results)
    if (shortfall) shortfalls.add(shortfall)
  }
  const count = (isCounted: (result: StepResult) => unknown) => results.filter(isCounted).length
  return {
    success: true,
    results,
    total: results.length,
    failed: count(({ success }) => !success),
    skipped: count(({ skipped }) => skipped),
    ...(shortfalls.size > 0 && { shortfall: [...shortfalls].join(' ') }),
  }

  async function runStep(step: AutomationStep, stepIndex: number): Promise<StepResult[]> {
    const runner = findStepRunner(step)!
    if ('onTvsOfScene' in runner)
      return runner.onTvsOfScene(host, step.params as ShowSceneStep['params'], wakeReason)
    if (!severalTvs) {
      const result = await runOnOneTv({ ...automation, action: step }, stepIndex)
      return [{ tvKey: automation.targetDeviceKey, success: true, result }]
    }
    // The user may have removed all TVs of the wall.
    if (severalTvs.panels.length === 0) throw new Error(noTv)
    const { params } = await fetchStepWithCurrentPictures(host, step, source)
    const { panels, wall } = severalTvs
    const done = await runner.onSeveralTvs(
      { ...severalTvs, cycleId: cycleIdOf(automation, stepIndex) },
      params,
    )
    const removed = wall?.panels.filter((panel) => !panels.includes(panel)) ?? []
    return [...done, ...removed.map(({ tvKey }) => notConnectedResult(tvKey))]
  }
}

/**
 * The TVs of the automation's wall, or all saved TVs. Null if the automation runs on a single TV, or only on the TVs of
 * scenes.
 */
function severalTvsOf(
  host: Host,
  automation: Automation,
  wakeReason: WakeReason | null,
): Omit<SeveralTvsRun, 'cycleId'> | null {
  const { walls, tv } = host.settings.current()
  const target = readTarget(automation)
  if (showsOnlyScenes(stepsOf(automation.action))) return null
  if (target.kind === 'wall') {
    const wall = walls.find(({ id }) => id === target.wallId)
    if (!wall) throw new Error('The wall assigned to this automation is no longer available')
    // A wall keeps TVs that were removed from Orvella, but the picture is only split among the others.
    const saved = tv.selectedTVs.map(tvKeyOf)
    return { host, wakeReason, panels: wall.panels.filter(({ tvKey }) => saved.includes(tvKey)), wall }
  }
  if (target.kind !== 'all') return null
  const panels = tv.selectedTVs.map((saved) => ({
    tvKey: saved.deviceKey,
    orientation: saved.orientation ?? host.settings.usualOrientation(),
  }))
  if (panels.length === 0) throw new Error(noTv)
  return { host, wakeReason, panels, wall: null }
}
