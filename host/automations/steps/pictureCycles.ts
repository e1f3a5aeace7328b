import type { Automation } from '../../../shared/bridge/automations'
import { isObject } from '../../../shared/jsonObject'
import type { TvKey } from '../../../shared/tvKeys'
import type { AtomicStorageService, DeepReadonly } from '../../storage/atomicStorageService'
import { realClock, type Clock } from '../runs/automationTimers'

const KEY = 'rotationState'

/** How far a step of an automation has come in showing each of its pictures once. */
export interface PictureCycle {
  /** The ids of all pictures, in the order in which this cycle shows them. */
  order: string[]
  /** The index of the next picture in `order`. */
  cursor: number
  lastShownId: string | null
  /** When this computer last ran the automation, even if the run picked no picture. */
  updatedAt?: string
  /** The id of the picture that each TV got last, by the TV's key. Missing if the step runs on a single TV. */
  lastOnTv?: Record<TvKey, string>
}

export interface CyclePick<Item> {
  item: Item | null
  cursor: number
  cycleLength: number
}

/** The id of a step's cycle. The cycle of the first step has the automation's own id, as in earlier versions. */
export const cycleIdOf = ({ id }: Pick<Automation, 'id'>, stepIndex: number): string =>
  stepIndex > 0 ? `${id}#${stepIndex}` : id

const isCycleOf = (automationId: string, cycleId: string): boolean =>
  cycleId === automationId || cycleId.startsWith(`${automationId}#`)

/**
 * Stores the cycles of all automations. They aren't stored in the automations' own records, because the account shares
 * these records with the user's other computers.
 */
export class PictureCycles {
  constructor(
    private readonly storage: AtomicStorageService,
    private readonly clock: Pick<Clock, 'now'> = realClock,
  ) {}

  private async read(id: string): Promise<DeepReadonly<PictureCycle> | null> {
    const state = id ? this.all()[id] : null
    return isObject(state) ? (state as unknown as DeepReadonly<PictureCycle>) : null
  }

  private async write(id: string, cycle: PictureCycle): Promise<boolean> {
    const state = { ...cycle, updatedAt: new Date(this.clock.now()).toISOString() }
    return Boolean(id) && this.storage.atomicWrite(KEY, { ...this.all(), [id]: state }, 'object')
  }

  /** Stores that this computer has run the automation, even if none of its steps picks pictures. */
  noteRun(automationId: string): void {
    const cycle = this.all()[automationId]
    const noCycle: PictureCycle = { order: [], cursor: 0, lastShownId: null }
    void this.write(automationId, isObject(cycle) ? (cycle as unknown as PictureCycle) : noCycle)
  }

  /** Whether this computer has run the automation since the given time. */
  hasThisComputerRunSince(automationId: string, time: string): boolean {
    const cycle = this.all()[automationId]
    return isObject(cycle) && Date.parse(String(cycle.updatedAt)) >= Date.parse(time)
  }

  /** Removes the cycles of all steps of an automation. */
  async clearForAutomation(id: string): Promise<void> {
    const all = Object.entries(this.all())
    const others = all.filter(([key]) => !isCycleOf(id, key))
    if (others.length < all.length) await this.storage.atomicWrite(KEY, Object.fromEntries(others), 'object')
  }

  /**
   * Picks the next candidate of the cycle, and stores that it was picked. Candidates with the same id count once.
   */
  async pickNext<Item>(
    cycleId: string,
    candidates: readonly Item[],
    idOf: (item: Item) => string,
  ): Promise<CyclePick<Item>> {
    const byId = new Map<string, Item>()
    for (const item of candidates) {
      const id = idOf(item)
      if (id && !byId.has(id)) byId.set(id, item)
    }
    if (byId.size === 0) return { item: null, cursor: 0, cycleLength: 0 }
    const prior = (await this.read(cycleId)) as Partial<PictureCycle> | null
    const { chosenId, nextState } = pickNextInCycle([...byId.keys()], prior)
    await this.write(cycleId, nextState)
    return {
      item: byId.get(chosenId ?? '') ?? null,
      cursor: nextState.cursor,
      cycleLength: nextState.order.length,
    }
  }

  /**
   * Picks the next candidates of the cycle, one for each TV, and stores that they were picked. If possible, no TV gets
   * the picture that it got last time. Returns an empty list if no candidate has an id.
   */
  async pickNextForTvs<Item>(
    cycleId: string,
    candidates: readonly Item[],
    idOf: (item: Item) => string,
    tvKeys: readonly TvKey[],
  ): Promise<Item[]> {
    const byId = new Map(candidates.map((item) => [idOf(item), item]))
    let state = (await this.read(cycleId)) as PictureCycle | null
    const lastOnTv = state?.lastOnTv ?? {}
    const picked: string[] = []
    for (const _ of tvKeys) {
      const { chosenId, nextState } = pickNextInCycle([...byId.keys()], state)
      if (chosenId === null) return []
      const { order, cursor } = nextState
      // If a new cycle begins between two TVs, it may begin with a picture that another TV has just got. This picture
      // then changes places with a later one.
      const later = order.findIndex((id, place) => place >= cursor && !picked.includes(id))
      if (picked.includes(chosenId) && later > 0) {
        order[cursor - 1] = order[later]!
        order[later] = chosenId
      }
      const id = order[cursor - 1]!
      picked.push(id)
      state = { ...nextState, lastShownId: id }
    }
    const rotations = picked.map((_, by) => [...picked.slice(by), ...picked.slice(0, by)])
    const countRepeats = (ids: string[]) => ids.filter((id, place) => id === lastOnTv[tvKeys[place]!]).length
    const fewest = Math.min(...rotations.map(countRepeats))
    const ids = rotations.find((rotation) => countRepeats(rotation) === fewest) ?? []
    const shown = Object.fromEntries(tvKeys.map((tvKey, place) => [tvKey, ids[place]!]))
    if (state) await this.write(cycleId, { ...state, lastOnTv: { ...lastOnTv, ...shown } })
    return ids.map((id) => byId.get(id)!)
  }

  private all(): DeepReadonly<Record<string, unknown>> {
    return this.storage.view<Record<string, unknown>>(KEY, 'object') ?? {}
  }
}

function shuffle<T>(list: readonly T[]): T[] {
  const shuffled = [...list]
  for (let i = shuffled.length - 1; i > 0; i--) {
    const j = Math.floor(Math.random() * (i + 1))
    ;[shuffled[i], shuffled[j]] = [shuffled[j]!, shuffled[i]!]
  }
  return shuffled
}

/**
 * Picks the next picture: each one is shown once before any is shown again. Pictures may be added or removed in the
 * middle of a cycle.
 */
export function pickNextInCycle(
  candidateIds: readonly string[],
  prior?: Partial<PictureCycle> | null,
): { chosenId: string | null; nextState: PictureCycle } {
  const pool = new Set(candidateIds.filter(Boolean))
  if (pool.size === 0) {
    return { chosenId: null, nextState: { order: [], cursor: 0, lastShownId: null } }
  }
  const lastShownId = typeof prior?.lastShownId === 'string' ? prior.lastShownId : null
  let { order, cursor } = withoutRemoved(pool, prior)
  const kept = new Set(order)
  order = [...order, ...shuffle([...pool].filter((id) => !kept.has(id)))]
  if (cursor >= order.length) {
    order = shuffle([...pool])
    cursor = 0
    if (order.length > 1 && order[0] === lastShownId) {
      const j = 1 + Math.floor(Math.random() * (order.length - 1))
      ;[order[0], order[j]] = [order[j]!, order[0]]
    }
  }
  const chosenId = order[cursor]!
  return { chosenId, nextState: { order, cursor: cursor + 1, lastShownId: chosenId } }
}

/** Returns the cycle without pictures that no longer exist. The next picture stays the same, unless it was removed. */
function withoutRemoved(pool: ReadonlySet<string>, prior?: Partial<PictureCycle> | null) {
  const before = Array.isArray(prior?.order) ? prior.order : []
  const shown = Number.isInteger(prior?.cursor) ? prior!.cursor! : 0
  const order = new Set<string>()
  let cursor = shown
  before.forEach((id, place) => {
    if (pool.has(id) && !order.has(id)) order.add(id)
    else if (place < shown) cursor -= 1
  })
  return { order: [...order], cursor: Math.max(0, cursor) }
}
