import { isDeepStrictEqual } from 'node:util'
import type { Automation } from '../../../shared/bridge/automations'
import type { SessionUser } from '../../../shared/bridge/settings'
import { isObject } from '../../../shared/jsonObject'
import type { AtomicStorageService } from '../../storage/atomicStorageService'
import type { Clock } from '../runs/automationTimers'
import {
  normalizeSchedulerState,
  visibleAutomations,
  withAutomation,
  type SchedulerState,
} from './schedulerState'

const STORAGE_KEY = 'schedulerState'

interface Services {
  storage: AtomicStorageService
  clock: Clock
  onChanged?: () => void
}

/**
 * Reads and writes the stored automations. "Visible" are those that the signed-in user sees: the automations of this
 * computer and those of the user's account.
 */
export class AutomationStore {
  user: SessionUser | null = null
  private lastRead: { stored: unknown; state: SchedulerState } | null = null

  constructor(private readonly services: Services) {}

  visibleToUser(): Automation[] {
    return visibleAutomations(this.read(), this.user)
  }

  /**
   * Returns only visible automations. Sorted by date, so that after several missed one-time automations, the TV shows
   * the art of the latest.
   */
  enabledSortedByOneTimeDate(): Automation[] {
    const dateOf = ({ oneTimeAt }: Automation) => Date.parse(oneTimeAt ?? '') || 0
    return this.visibleToUser()
      .filter(({ enabled }) => enabled)
      .sort((one, other) => dateOf(one) - dateOf(other))
  }

  findVisibleToUser(id: string): Automation | undefined {
    return this.visibleToUser().find((automation) => automation.id === id)
  }

  /**
   * Changes visible automations. `patchOf` returns the new values of an automation's fields, or null to leave it as it
   * is. All changes are stored in a single write, together with `others`, which are other fields of the state. Returns
   * the changed automations, or none if they couldn't be saved.
   */
  async patchVisibleAutomations(
    patchOf: (automation: Automation) => Partial<Automation> | null,
    others: Partial<SchedulerState> = {},
  ): Promise<Automation[]> {
    const changed = this.visibleToUser().flatMap((automation) => {
      const patch = patchOf(automation)
      return patch ? [{ ...automation, ...patch, updatedAt: this.currentIsoTime() }] : []
    })
    const state = { ...this.read(), ...others }
    const next = changed.reduce((before, one) => withAutomation(before, this.user, one), state)
    const isSaved = isDeepStrictEqual(next, this.read()) || (await this.write(next))
    return isSaved ? changed : []
  }

  /** Don't change the result in place: later calls return the same objects. */
  read(): SchedulerState {
    const stored = this.services.storage.view(STORAGE_KEY)
    if (this.lastRead?.stored !== stored) this.lastRead = { stored, state: normalizeSchedulerState(stored) }
    return this.lastRead!.state
  }

  /** Returns false if the state couldn't be written. */
  async write(state: SchedulerState): Promise<boolean> {
    const isWritten = await this.writeWithoutOnChanged(state)
    if (isWritten) this.services.onChanged?.()
    return isWritten
  }

  writeWithoutOnChanged(state: SchedulerState): Promise<boolean> {
    return this.services.storage.atomicWriteWithoutCopy(STORAGE_KEY, state, isSchedulerState)
  }

  /** For changes that a user makes. Throws if the state couldn't be written, so that the user gets an error message. */
  async writeOrThrow(state: SchedulerState): Promise<void> {
    if (!(await this.write(state))) throw new Error("Orvella couldn't save your automations. Try again.")
  }

  async convertStateOfEarlierVersion(): Promise<void> {
    const stored = this.services.storage.view(STORAGE_KEY)
    const state = this.read()
    if (stored && !isDeepStrictEqual(stored, state)) await this.write(state)
  }

  currentIsoTime(): string {
    return new Date(this.services.clock.now()).toISOString()
  }
}

const isSchedulerState = (value: unknown) =>
  isObject(value) && isObject(value.users) && Array.isArray(value.deviceSchedules)
