/** How far an automation has come in showing each of its pictures once. */
export interface PictureCycle {
  /** The ids of all pictures, in the order in which this cycle shows them. */
  order: string[]
  /** The index of the next picture in `order`. */
  cursor: number
  lastShownId: string | null
  updatedAt: string
}

type Random = () => number

function shuffle<T>(list: readonly T[], random: Random = Math.random): T[] {
  const shuffled = [...list]
  for (let i = shuffled.length - 1; i > 0; i--) {
    const j = Math.floor(random() * (i + 1))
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
  random: Random = Math.random,
): { chosenId: string | null; nextState: PictureCycle } {
  const updatedAt = new Date().toISOString()
  const pool = new Set(candidateIds.filter(Boolean))
  if (pool.size === 0) {
    return { chosenId: null, nextState: { order: [], cursor: 0, lastShownId: null, updatedAt } }
  }
  const lastShownId = typeof prior?.lastShownId === 'string' ? prior.lastShownId : null
  let { order, cursor } = withoutRemoved(pool, prior)
  const kept = new Set(order)
  order = [
    ...order,
    ...shuffle(
      [...pool].filter((id) => !kept.has(id)),
      random,
    ),
  ]
  if (cursor >= order.length) {
    order = shuffle([...pool], random)
    cursor = 0
    if (order.length > 1 && order[0] === lastShownId) {
      const j = 1 + Math.floor(random() * (order.length - 1))
      ;[order[0], order[j]] = [order[j]!, order[0]!]
    }
  }
  const chosenId = order[cursor]!
  return { chosenId, nextState: { order, cursor: cursor + 1, lastShownId: chosenId, updatedAt } }
}

/** Takes removed pictures out of the cycle, which then continues with the same picture as before. */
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
