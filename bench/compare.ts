export interface Comparison {
  oursMs: number
  baselineMs: number
}

/**
 * Runs `ours` and `baseline` in turns, so that other load on the machine affects both equally. The first three rounds
 * don't count.
 */
export async function compare(
  rounds: number,
  ours: () => unknown,
  baseline: () => unknown,
): Promise<Comparison> {
  const result = { oursMs: 0, baselineMs: 0 }
  for (let round = -3; round < rounds; round++) {
    const start = performance.now()
    await ours()
    const between = performance.now()
    await baseline()
    if (round < 0) continue
    result.oursMs += between - start
    result.baselineMs += performance.now() - between
  }
  return result
}

export class NoDisplayError extends Error {}

/** Throws if there is no display, because Orvella would then wait for a browser window that never opens. */
export function needDisplay(): void {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY)
    throw new NoDisplayError('this needs a display')
}

export const median = (values: number[]): number => values.sort((a, b) => a - b)[values.length >> 1]!
