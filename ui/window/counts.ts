/** Reads a count from a server, which can be a number, a string or missing. */
export function toCount(value: unknown): number {
  const number = typeof value === 'string' || typeof value === 'number' ? Number(value) : 0
  return Number.isFinite(number) && number > 0 ? Math.floor(number) : 0
}

/** "999", "1.2k", "25m": always rounded down, so that nothing looks more popular than it is. */
export function formatCompactCount(value: unknown): string {
  const count = toCount(value)
  if (count < 1000) return String(count)
  const [unit, suffix] = count < 1_000_000 ? [1000, 'k'] : [1_000_000, 'm']
  const tenths = Math.floor(count / (unit / 10))
  return `${tenths < 100 ? tenths / 10 : Math.floor(tenths / 10)}${suffix}`
}
