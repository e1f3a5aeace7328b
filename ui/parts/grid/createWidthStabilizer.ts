const flickerMs = 500

/**
 * Returns a function that takes each measured width of a grid and returns the width to use. If the grid becomes
 * narrower and wider again within half a second, the smaller width stays in use, so that a scrollbar doesn't flicker:
 * it makes the pictures smaller, they fit without it, and it disappears again.
 */
export function createWidthStabilizer(now = () => performance.now()): (width: number) => number {
  let known = 0
  /** The width before the last change, and the time of that change. */
  let earlier = { width: 0, at: 0 }
  return (width) => {
    const isBack = width > known && width === earlier.width && now() - earlier.at < flickerMs
    if (isBack || width === known) return known
    earlier = { width: known, at: now() }
    return (known = width)
  }
}
