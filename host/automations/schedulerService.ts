import { isDeepStrictEqual } from 'node:util'
import { stepsOf } from '../../shared/automations/automationActions'
import type { Automation, AutomationRunResult } from '../../shared/bridge/automations'
import type { SessionUser } from '../../shared/bridge/settings'
import { isObject } from '../../shared/jsonObject'
import type { TvKey } from '../../shared/tvKeys'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import type { ErrorLogService } from '../storage/errorLogService'
import { normalizeSessionUser } from '../storage/settingsRecord'
import {
  withEnabledAndOneTimeCorrected,
  withEditableFieldsMerged,
  withErrorRemovedIfRedefined,
  actionWithIdReplaced,
  type ReferencedKind,
} from './records/automationEdits'
import { normalizeAutomation } from './records/automationRecord'
import { AutomationRuns, type ActionExecutor, type RunOptions } from './runs/automationRuns'
import { AutomationStore } from './records/automationStore'
import { realClock, type Clock } from './runs/automationTimers'
import { assertValidAutomation } from './records/automationValidation'
import type { PictureCycles } from './steps/pictureCycles'
import { PlannedRuns } from './runs/plannedRuns'
import {
  patchForRemovedOrAddedTv,
  withReactivationIfTvChanged,
  isOffBecauseTvWasRemoved,
} from './records/removedTvs'
import { summarizeAutomationForLog, type LogSchedulerEvent } from './schedulerLog'
import {
  accountAutomations,
  asAccountAutomation,
  asLocalAutomation,
  withAccountAutomationsReplaced,
  withAutomation,
  withoutAutomation,
} from './records/schedulerState'

interface Services {
  storage: AtomicStorageService
  errorLog: Pick<ErrorLogService, 'captureError'>
  pictureCycles: Pick<PictureCycles, 'clearForAutomation'>
  log: LogSchedulerEvent
  /** Called after each change to the automations, except when a run begins. */
  onChanged?: () => void
  clock?: Clock
}

interface InitializeOptions extends RunOptions {
  /**
   * Called when a one-time automation of the account was missed. Must sync with the account, because another computer
   * may have run it.
   */
  syncAfterMissedAccountRun?: () => void
}

/**
 * Stores the automations, and runs each at its time or on request. No method awaits anything between reading the state
 * and writing it, so two changes can't overwrite each other.
 */
export class SchedulerService {
  private readonly store: AutomationStore
  private readonly runs: AutomationRuns
  private readonly plannedRuns: PlannedRuns
  private readonly clock: Clock

  constructor(private readonly services: Services) {
    this.clock = services.clock ?? realClock
    const context = { ...services, clock: this.clock }
    this.store = new AutomationStore(context)
    this.runs = new AutomationRuns({ ...context, store: this.store })
    this.plannedRuns = new PlannedRuns({ ...context, store: this.store, runs: this.runs })
  }

  async initialize(
    executor: ActionExecutor,
    sessionUser: SessionUser | null = null,
    { syncAfterMissedAccountRun, ...options }: InitializeOptions = {},
  ): Promise<void> {
    this.store.user = normalizeSessionUser(sessionUser)
    await this.store.convertStateOfEarlierVersion()
    await this.runs.initialize(executor, options)
    this.services.log('initialized', {
      sessionUserId: this.store.user?.id ?? null,
      enabledScheduleCount: this.store.enabledSortedByOneTimeDate().length,
      totalScheduleCount: this.store.visibleToUser().length,
      totalUserCount: Object.keys(this.store.read().users).length,
    })
    this.plannedRuns.start(syncAfterMissedAccountRun)
  }

  /** Cancels all planned runs, and stores that the current runs have failed. */
  async shutdown(): Promise<void> {
    this.plannedRuns.end()
    await this.runs.markCurrentRunsAsFailed()
  }

  /**
   * Restarts the timers of all planned runs, because they may have stopped during sleep. Also repeats runs that have
   * failed in the last minutes.
   */
  resumeAfterSleep(): void {
    this.plannedRuns.resumeAfterSleep()
  }

  getSessionUser(): SessionUser | null {
    return this.store.user
  }

  /** Afterwards, only the automations of this user and of this computer run at their times. */
  async setSessionUser(user: SessionUser | null = null): Promise<void> {
    const before = this.store.user
    const next = normalizeSessionUser(user)
    this.store.user = next
    this.plannedRuns.planAll()
    const enabledScheduleCount = this.store.enabledSortedByOneTimeDate().length
    if (!next) this.services.log('session-user-cleared', { enabledScheduleCount })
    else if (next.id !== before?.id || next.email !== before?.email) {
      this.services.log('session-user-set', { sessionUserId: next.id, enabledScheduleCount })
    }
  }

  // Methods that read automations. Unless they name a user, they return only those that the signed-in user sees.

  async getAutomationsNewestFirst(): Promise<Automation[]> {
    return this.store.visibleToUser().sort((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt))
  }

  async getAutomations(): Promise<Automation[]> {
    return this.store.visibleToUser()
  }

  async findAutomationVisibleToUser(id: string): Promise<Automation | null> {
    return this.store.findVisibleToUser(id) ?? null
  }

  async getAccountAutomations(): Promise<Automation[]> {
    return accountAutomations(this.store.read(), this.store.user)
  }

  /**
   * The ids of a user's account automations, as stored on this computer. The account may not have all of them yet, and
   * the user needn't be signed in now.
   */
  accountAutomationIds(userId: string): string[] {
    return (this.store.read().users[userId]?.schedules ?? []).map(({ id }) => id)
  }

  /** The paths of the photos of this computer that automations show. */
  photosInAutomations(): string[] {
    return this.store
      .visibleToUser()
      .flatMap(({ action }) => stepsOf(action))
      .flatMap((step) =>
        step.type === 'display-specific-artwork' ? (step.params?.artwork?.localPath ?? []) : [],
      )
  }

  // Methods that run automations.

  /**
   * Runs an automation as soon as its TVs are free, because the user has asked for it in the window or in the tray's
   * menu. Resolves when the run has ended, and rejects if it has failed. Resolves with `ok: false` if there was no run,
   * for example because the automation is already running.
   */
  runNow(id: string, source: 'manual' | 'tray' = 'manual'): Promise<AutomationRunResult> {
    return this.runs.runOrThrow(id, source)
  }

  // Methods for changes that the user makes.

  /**
   * Creates an automation of the account if `storageScope` is "account" and a user is signed in. Otherwise, creates one
   * of this computer.
   */
  async createWithoutTellingAccount(record: Partial<Automation>): Promise<Automation> {
    const user = record.storageScope === 'account' ? this.store.user : null
    const now = this.store.currentIsoTime()
    const automation = normalizeAutomation({
      ...record,
      ownerUserId: user?.id ?? null,
      ownerEmail: user?.email ?? null,
      storageScope: user ? 'account' : 'local',
      createdAt: now,
      updatedAt: now,
      lastRunAt: null,
      lastRunStatus: null,
      lastError: null,
      lastRunFinishedAt: null,
      completedAt: null,
    })
    assertValidAutomation(automation)
    await this.store.writeOrThrow(withAutomation(this.store.read(), user, automation))
    this.plannedRuns.plan(automation)
    this.services.log('created', { schedule: summarizeAutomationForLog(automation) })
    return automation
  }

  /** Stores a user's changes to an automation, together with those that `completeUserChanges` adds. */
  async updateWithoutTellingAccount(id: string, changes: Partial<Automation> = {}): Promise<Automation> {
    return this.storeAndPlan(this.withUserChanges(id, changes))
  }

  /** Changes an automation of the account, and stores it as one of this computer. */
  async makeLocalWithoutTellingAccount(id: string, changes: Partial<Automation>): Promise<Automation> {
    return this.storeAndPlan(asLocalAutomation(this.withUserChanges(id, changes)))
  }

  /**
   * Completes a user's changes to an automation. If it was switched off after its one-time run or because its TV was
   * removed, and the user has chosen a new time or TV, the returned changes also switch it on again. After other
   * changes, a one-time automation that has run stays off. The last run's error is removed if the changes may have
   * solved the problem.
   */
  completeUserChanges(id: string, changes: Partial<Automation>): Partial<Automation> {
    const current = this.store.findVisibleToUser(id)
    if (!current) return changes
    return withEnabledAndOneTimeCorrected(
      current,
      withReactivationIfTvChanged(current, withErrorRemovedIfRedefined(current, changes)),
      this.clock.now(),
    )
  }

  /** Does nothing if the automation is gone already. */
  async deleteWithoutTellingAccount(id: string): Promise<{ ok: true }> {
    const automation = this.store.findVisibleToUser(id)
    if (automation) {
      await this.store.writeOrThrow(withoutAutomation(this.store.read(), this.store.user, id))
      this.plannedRuns.stopPlanning(id)
      await this.services.pictureCycles.clearForAutomation(id)
      this.services.log('deleted', { schedule: summarizeAutomationForLog(automation) })
    }
    return { ok: true }
  }

  private withUserChanges(id: string, changes: Partial<Automation>): Automation {
    const current = this.store.findVisibleToUser(id)
    if (!current) throw new Error('Automation not found')
    const completed = this.completeUserChanges(id, changes)
    return withEditableFieldsMerged(current, { ...completed, updatedAt: this.store.currentIsoTime() })
  }

  private async storeAndPlan(automation: Automation): Promise<Automation> {
    assertValidAutomation(automation)
    await this.store.writeOrThrow(withAutomation(this.store.read(), this.store.user, automation))
    this.plannedRuns.plan(automation)
    this.services.log('updated', { schedule: summarizeAutomationForLog(automation) })
    return automation
  }

  // Methods for changes that come from the account.

  /**
   * Replaces the user's automations by the account's list. In the same write, the automations in `toMakeLocal` become
   * automations of this computer. If this computer and the account have an automation with the same id, only the
   * account's version is kept.
   */
  async replaceCurrentUserAccountAutomations(
    automations: readonly unknown[],
    toMakeLocal: readonly Automation[] = [],
  ): Promise<void> {
    const user = this.requireSessionUser()
    const fromAccount = automations.filter(isObject).map((one) => asAccountAutomation(one, user))
    const isAccounts = ({ id }: Automation) => fromAccount.some((other) => other.id === id)
    const state = this.store.read()
    const deviceSchedules = [...state.deviceSchedules, ...toMakeLocal.map(asLocalAutomation)].filter(
      (one) => !isAccounts(one),
    )
    const gone = accountAutomations(state, user).filter((one) => !isAccounts(one))
    await this.store.write(withAccountAutomationsReplaced({ ...state, deviceSchedules }, user, fromAccount))
    for (const { id } of gone) {
      if (!this.store.findVisibleToUser(id)) await this.services.pictureCycles.clearForAutomation(id)
    }
    this.plannedRuns.setConfirmedAtToNow(fromAccount)
    this.plannedRuns.planAll()
  }

  async upsertCopyOfAccountAutomation(automation: unknown): Promise<Automation> {
    const user = this.requireSessionUser()
    const copy = asAccountAutomation(automation, user)
    await this.store.writeOrThrow(withAutomation(this.store.read(), user, copy))
    this.plannedRuns.plan(copy)
    return copy
  }

  // Methods that update automations after changes to TVs, collections, scenes and walls.

  /** Whether `switchAutomationsOfRemovedAndAddedTvs` would change automations. */
  hasAutomationsOfRemovedOrAddedTvs(savedTvKeys: readonly string[]): boolean {
    return this.store
      .visibleToUser()
      .some((automation) => this.patchForRemovedOrAddedTv(automation, savedTvKeys) !== null)
  }

  /**
   * Switches off the automations whose TV isn't saved any more, and switches them on again when the TV is back. Returns
   * the changed automations.
   */
  async switchAutomationsOfRemovedAndAddedTvs(savedTvKeys: readonly string[]): Promise<Automation[]> {
    const changed = await this.store.patchVisibleAutomations(
      (automation) => this.patchForRemovedOrAddedTv(automation, savedTvKeys),
      { savedTvKeys },
    )
    for (const automation of changed) {
      this.plannedRuns.plan(automation)
      if (!isOffBecauseTvWasRemoved(automation)) continue
      const schedule = summarizeAutomationForLog(automation)
      this.services.log('auto-disabled', { schedule, reason: 'target-tv-removed' })
    }
    return changed
  }

  /** Updates the automations of a saved TV whose key has changed, and returns them. */
  changeTvKeyWithoutTellingAccount(oldKey: TvKey, newKey: TvKey): Promise<Automation[]> {
    return this.store.patchVisibleAutomations(({ targetDeviceKey }) =>
      targetDeviceKey === oldKey ? { targetDeviceKey: newKey } : null,
    )
  }

  /** Updates the automations that use a collection, scene or wall whose id has changed, and returns them. */
  changeReferencedIdWithoutTellingAccount(
    kind: ReferencedKind,
    oldId: string,
    newId: string,
  ): Promise<Automation[]> {
    return this.store.patchVisibleAutomations(({ action }) => {
      const moved = actionWithIdReplaced(action, kind, oldId, newId)
      return isDeepStrictEqual(moved, action) ? null : { action: moved }
    })
  }

  private patchForRemovedOrAddedTv(
    automation: Automation,
    savedTvKeys: readonly string[],
  ): Partial<Automation> | null {
    const tvs = { now: savedTvKeys, before: this.store.read().savedTvKeys }
    return patchForRemovedOrAddedTv(automation, tvs, this.clock.now())
  }

  private requireSessionUser(): SessionUser {
    if (!this.store.user) throw new Error('Sign in to use automations')
    return this.store.user
  }
}
