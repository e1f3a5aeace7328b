const flickerMs = 500

/**
 * Follows the width of a grid whose height depends on it. A scrollbar makes the pictures smaller, so that it isn't
 * needed any more: without this it would come and go for ever.
 */
export function steadyWidth(now = () => performance.now()): (width: number) => number {
  let known = 0
  /** Before the last change. */
  let earlier = { width: 0, at: 0 }
  return (width) => {
    const isBack = width > known && width === earlier.width && now() - earlier.at < flickerMs
    if (isBack || width === known) return known
    earlier = { width: known, at: now() }
    return (known = width)
  }
}
