import { isObject } from '../../shared/jsonObject'
import type { AtomicStorageService, DeepReadonly } from '../storage/atomicStorageService'
import { pickNextInCycle, type PictureCycle } from './pictureCycle'

const KEY = 'rotationState'

export interface CyclePick<Item> {
  item: Item | null
  cursor: number
  cycleLength: number
}

/** The key of a step's cycle. The first one has the automation's own id, as in earlier versions. */
export const cycleOf = ({ id }: { id: string }, place: number) => ({
  id: place > 0 ? `${id}#${place}` : id,
})

/**
 * Stores how far each automation has come in showing its pictures. The automation's own record isn't used for this, because the
 * account shares it with the user's other computers.
 */
export class PictureCycles {
  constructor(private readonly storage: AtomicStorageService) {}

  async read(id: string): Promise<DeepReadonly<PictureCycle> | null> {
    const state = id ? this.all()[id] : null
    return isObject(state) ? (state as unknown as DeepReadonly<PictureCycle>) : null
  }

  async write(id: string, state: PictureCycle): Promise<boolean> {
    return Boolean(id) && this.storage.atomicWrite(KEY, { ...this.all(), [id]: state }, 'object')
  }

  /** Removes the cycles of all steps of an automation. */
  async clearForAutomation(id: string): Promise<boolean> {
    if (!id) return false
    const all = Object.entries(this.all())
    const others = all.filter(([key]) => key !== id && !key.startsWith(`${id}#`))
    return others.length === all.length || this.storage.atomicWrite(KEY, Object.fromEntries(others), 'object')
  }

  /**
   * Picks the next candidate of the cycle, and stores that it was picked. Candidates with the same id count once.
   */
  async pickNext<Item>(
    automation: { id: string },
    candidates: readonly Item[],
    idOf: (item: Item) => string,
  ): Promise<CyclePick<Item>> {
    const byId = new Map<string, Item>()
    for (const item of candidates) {
      const id = idOf(item)
      if (id && !byId.has(id)) byId.set(id, item)
    }
    if (byId.size === 0) return { item: null, cursor: 0, cycleLength: 0 }
    const prior = (await this.read(automation.id)) as Partial<PictureCycle> | null
    const { chosenId, nextState } = pickNextInCycle([...byId.keys()], prior)
    await this.write(automation.id, nextState)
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
