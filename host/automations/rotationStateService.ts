import { isObject } from '../../shared/jsonObject'
import type { AtomicStorageService, DeepReadonly } from '../storage/atomicStorageService'
import { selectNextFairRotation, type RotationState } from './fairRotation'

const KEY = 'rotationState'

export interface FairPick<Item> {
  item: Item | null
  cursor: number
  cycleLength: number
}

/** The rotation of a step. The first one has the automation's own id, as in earlier versions. */
export const rotationOf = ({ id }: { id: string }, place: number) => ({
  id: place > 0 ? `${id}#${place}` : id,
})

/**
 * Stores how far each automation's rotation has come. The automation's own record isn't used for this, because the
 * account shares it with the user's other computers.
 */
export class RotationStateService {
  constructor(private readonly storage: AtomicStorageService) {}

  async getForSchedule(id: string): Promise<DeepReadonly<RotationState> | null> {
    const state = id ? this.all()[id] : null
    return isObject(state) ? (state as unknown as DeepReadonly<RotationState>) : null
  }

  async setForSchedule(id: string, state: RotationState): Promise<boolean> {
    return Boolean(id) && this.storage.atomicWrite(KEY, { ...this.all(), [id]: state }, 'object')
  }

  /** Removes the rotations of all steps of an automation. */
  async clearForSchedule(id: string): Promise<boolean> {
    if (!id) return false
    const all = Object.entries(this.all())
    const others = all.filter(([key]) => key !== id && !key.startsWith(`${id}#`))
    return others.length === all.length || this.storage.atomicWrite(KEY, Object.fromEntries(others), 'object')
  }

  /**
   * Picks the next candidate of the rotation, and stores that it was picked. Candidates with the same id count once.
   */
  async pickFairRotationCandidate<Item>(
    schedule: { id: string },
    candidates: readonly Item[],
    idOf: (item: Item) => string,
  ): Promise<FairPick<Item>> {
    const byId = new Map<string, Item>()
    for (const item of candidates) {
      const id = idOf(item)
      if (id && !byId.has(id)) byId.set(id, item)
    }
    if (byId.size === 0) return { item: null, cursor: 0, cycleLength: 0 }
    const prior = (await this.getForSchedule(schedule.id)) as Partial<RotationState> | null
    const { chosenId, nextState } = selectNextFairRotation([...byId.keys()], prior)
    await this.setForSchedule(schedule.id, nextState)
    return {
      item: byId.get(chosenId ?? '') ?? null,
      cursor: nextState.cursor,
      cycleLength: nextState.order.length,
    }
  }

  private all(): DeepReadonly<Record<string, unknown>> {
    return this.storage.view<Record<string, unknown>>(KEY, 'object') ?? {}
  }
}
