import type { Schedule } from '../../shared/bridge/automations'
import type { ListedTvSync, SyncState } from '../../shared/bridge/library'

const MOST = 8
const MOST_ITEM_ERRORS = 3

/** Summarises syncs for a report: first those that failed or haven't finished, then completed ones. */
export function summarizeCollectionSyncs(syncs: ListedTvSync[]) {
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

/** Summarises the last runs of automations, failed ones first. Automations that have never run are left out. */
export function summarizeSchedulerRuns(schedules: Schedule[]) {
  const hasFailed = ({ lastRunStatus, lastError }: Schedule) =>
    lastRunStatus === 'failed' || Boolean(lastError)
  const failed = schedules.filter(hasFailed)
  const others = schedules.filter((schedule) => !hasFailed(schedule) && schedule.lastRunAt)
  return [...failed, ...others].slice(0, MOST).map((schedule) => ({
    id: schedule.id,
    name: schedule.name,
    enabled: Boolean(schedule.enabled),
    actionType: schedule.action?.type ?? null,
    lastRunAt: schedule.lastRunAt ?? null,
    lastRunStatus: schedule.lastRunStatus ?? null,
    lastError: schedule.lastError ?? null,
    lastRunFinishedAt: schedule.lastRunFinishedAt ?? null,
  }))
}
