import { hasOneTimeRunStarted, hasRunSince } from '../../../shared/automations/automationTiming'
import type { Automation } from '../../../shared/bridge/automations'
import { nextCronTime } from './cronTimes'

/**
 * How late a recurring automation may begin. Later runs are skipped. Many people open their laptop some minutes after
 * the time of their morning automation.
 */
export const LONGEST_DELAY_MS = 15 * 60_000

const LONGEST_RUN_MS = 15 * 60_000
const GRACE_MS = 60_000

/**
 * Whether a planned run is more than a minute late, for example because the computer was asleep. Another computer may
 * have done it meanwhile.
 */
export const isOverAMinuteLate = (due: number, now: number) => now - due > GRACE_MS

/**
 * Whether the run that was planned for `due` has succeeded or is under way, here or on another of the user's computers.
 * For a run that was started by hand, `due` is null. The result then says whether another computer runs the automation
 * now.
 */
export const hasSucceededOrIsUnderWay = (automation: Automation, due: number | null, now: number): boolean =>
  due === null ? isRunningElsewhere(automation, now) : isPlannedRunDoneOrUnderWay(automation, due, now)

/**
 * Whether this planned run has succeeded or is under way, here or on another computer. A failed run doesn't count,
 * because the computer that failed may be away from the TV.
 */
const isPlannedRunDoneOrUnderWay = (automation: Automation, due: number, now: number): boolean =>
  hasRunSince(automation, due, now) && !hasFailed(automation)

const hasFailed = (automation: Automation) => automation.lastRunStatus === 'failed' && !isUnderWay(automation)

/**
 * Whether a planned run still has to happen. After a one-time automation has failed on another computer, it is switched
 * off, but still has to run here.
 */
export const isStillPlannedOrMustBeRetried = (automation: Automation, due: number, now: number): boolean =>
  scheduleIncludes(automation, due) &&
  (automation.enabled || (hasOneTimeRunStarted(automation, now) && hasFailed(automation)))

/**
 * Whether another computer runs the automation now. A run without a result counts for a limited time, because that
 * computer may have been switched off.
 */
const isRunningElsewhere = (automation: Automation, now: number): boolean =>
  automation.storageScope === 'account' &&
  isUnderWay(automation) &&
  Math.abs(now - Date.parse(automation.lastRunAt!)) < LONGEST_RUN_MS

/** Whether the last run hasn't ended, as far as this computer knows. */
export const isUnderWay = ({ lastRunAt, lastRunFinishedAt }: Automation) =>
  (lastRunFinishedAt ?? '') < (lastRunAt ?? '')

/** Whether the automation is still planned for this time. The user may have chosen another time since. */
export function scheduleIncludes(
  { runType, oneTimeAt, cronExpression, timezone }: Automation,
  due: number,
): boolean {
  if (runType === 'one-time') return Date.parse(oneTimeAt ?? '') === due
  return runType === 'recurring' && nextCronTime(cronExpression, timezone, due - 1) === due
}
