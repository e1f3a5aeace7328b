/** How many thumbnails are requested at the same time. TVs answer slowly if they get more requests. */
const AT_ONCE = 4

const waiting: (() => void)[] = []
let running = 0

/**
 * Loads a thumbnail as soon as fewer than four others are loading. Null if loading fails, or if the thumbnail isn't
 * needed any more when its turn comes.
 */
export async function queueThumbnailLoad<T>(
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
    // Starts the next waiting thumbnail.
    const next = waiting.shift()
    if (next) next()
    else running--
  }
}
