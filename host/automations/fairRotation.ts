/** Where the pictures of an automation stand in their cycle. */
export interface RotationState {
  /** The ids of the current cycle. */
  order: string[]
  /** The place of the next one. */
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

/** Everything is shown once before anything is shown again. Pictures may come and go in mid-cycle. */
export function selectNextFairRotation(
  candidateIds: readonly string[],
  prior?: Partial<RotationState> | null,
  random: Random = Math.random,
): { chosenId: string | null; nextState: RotationState } {
  const updatedAt = new Date().toISOString()
  const pool = new Set(candidateIds.filter(Boolean))
  if (pool.size === 0) {
    return { chosenId: null, nextState: { order: [], cursor: 0, lastShownId: null, updatedAt } }
  }
  const lastShownId = typeof prior?.lastShownId === 'string' ? prior.lastShownId : null
  let { order, cursor } = repaired(pool, prior)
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

/** What is gone leaves its place, and the cycle goes on where it was. */
function repaired(pool: ReadonlySet<string>, prior?: Partial<RotationState> | null) {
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
