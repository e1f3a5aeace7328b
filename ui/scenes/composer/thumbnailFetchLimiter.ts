/** A TV answers slowly when it is asked for a whole library at once. */
const AT_ONCE = 4

const waiting: (() => void)[] = []
let running = 0

/** Loads a thumbnail when its turn comes, for the whole window; null when it fails, or isn't wanted any more by then. */
export async function thumbnailFetchLimiter<T>(
  load: () => Promise<T>,
  isWanted: () => boolean,
): Promise<T | null> {
  if (running >= AT_ONCE) await new Promise<void>((resolve) => waiting.push(resolve))
  else running++
  try {
    return isWanted() ? await load() : null
  } catch {
    return null
  } finally {
    // Its place goes to the next one.
    const next = waiting.shift()
    if (next) next()
    else running--
  }
}
