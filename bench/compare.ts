export interface Comparison {
  oursMs: number
  leastMs: number
}

/** In turns, so that a busy moment of the machine meets both. The first turns only warm up. */
export async function compare(
  rounds: number,
  ours: () => unknown,
  least: () => unknown,
): Promise<Comparison> {
  const result = { oursMs: 0, leastMs: 0 }
  for (let round = -3; round < rounds; round++) {
    const start = performance.now()
    await ours()
    const between = performance.now()
    await least()
    if (round < 0) continue
    result.oursMs += between - start
    result.leastMs += performance.now() - between
  }
  return result
}

/** Without a display Orvella waits for a browser that somebody opens, and a measurement would wait with it. */
export function needDisplay(): void {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY) throw new Error('this needs a display')
}

export const median = (values: number[]): number => values.sort((a, b) => a - b)[values.length >> 1]!
