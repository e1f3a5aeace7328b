const flickerMs = 500

/**
 * Prevents a scrollbar from flickering. When the scrollbar appears, the grid becomes narrower and its pictures smaller.
 * If they then fit without a scrollbar, it disappears, the pictures grow, and it appears again. The returned function
 * takes each measured width of a grid and returns the width to use. If the width changes back within half a second, the
 * smaller width stays in use.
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
