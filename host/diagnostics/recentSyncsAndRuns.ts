import type { Automation } from '../../shared/bridge/automations'
import type { ListedTvSync, SyncState } from '../../shared/bridge/library'
import { TARGET_TV_GONE_MESSAGE } from '../automations/records/removedTvs'

const MOST = 8
const MOST_ITEM_ERRORS = 3

/** Lists at most eight syncs: first those that failed or haven't finished, then completed ones. */
export function listSyncsForReport(syncs: ListedTvSync[]) {
  const inState = (...states: SyncState[]) => syncs.filter(({ state }) => states.includes(state))
  return [...inState('failed', 'interrupted', 'syncing'), ...inState('completed')]
    .slice(0, MOST)
    .map((sync) => ({
      collectionId: sync.collectionId,
      tvKey: sync.tvKey,
      tvName: sync.tvName ?? null,
      state: sync.state,
      uploadedCount: sync.uploadedCount ?? 0,
      skippedDuplicateCount: sync.skippedDuplicateCount ?? 0,
      failedCount: sync.failedCount ?? 0,
      lastError: sync.lastError ?? null,
      updatedAt: sync.updatedAt ?? null,
      finishedAt: sync.finishedAt ?? null,
      failedItemErrors: itemErrors(sync),
    }))
}

function itemErrors({ items }: ListedTvSync): string[] {
  const errors = Object.values(items ?? {}).flatMap(({ status, error }) =>
    status === 'failed' && error ? [error] : [],
  )
  return [...new Set(errors)].slice(0, MOST_ITEM_ERRORS)
}

/**
 * Whether an automation has a problem that a report should name. After a successful run, `lastError` only says what the
 * run couldn't do, for example because a TV was off.
 */
export const automationHasProblem = ({
  lastRunStatus,
  lastError,
}: Pick<Automation, 'lastRunStatus' | 'lastError'>) =>
  lastRunStatus === 'failed' ||
  lastError === TARGET_TV_GONE_MESSAGE ||
  (lastRunStatus === null && Boolean(lastError))

/** Lists at most eight automations: first those with a problem, then others that have run before. */
export function listAutomationRunsForReport(automations: Automation[]) {
  const failed = automations.filter(automationHasProblem)
  const others = automations.filter((automation) => !automationHasProblem(automation) && automation.lastRunAt)
  return [...failed, ...others].slice(0, MOST).map((automation) => ({
    id: automation.id,
    name: automation.name,
    enabled: Boolean(automation.enabled),
    actionType: automation.action?.type ?? null,
    lastRunAt: automation.lastRunAt ?? null,
    lastRunStatus: automation.lastRunStatus ?? null,
    lastError: automation.lastError ?? null,
    lastRunFinishedAt: automation.lastRunFinishedAt ?? null,
  }))
}
