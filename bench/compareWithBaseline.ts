/** What Orvella needs, and what the baseline needs: milliseconds, unless `bench/run.ts` names another unit. */
export interface Comparison {
  ours: number
  baseline: number
}

/**
 * Returns the round with the median ratio of both times. Other load on the machine slows down both parts of a round, so
 * it changes their ratio only a little.
 */
export function medianRound(rounds: Comparison[]): Comparison {
  const ratio = ({ ours, baseline }: Comparison) => ours / baseline
  return rounds.sort((a, b) => ratio(a) - ratio(b))[rounds.length >> 1]!
}

/**
 * Measures how long Orvella (`ours`) and the baseline take. Runs them in turns, and returns the median round. Three
 * additional rounds at the start don't count.
 */
export async function compareWithBaseline(
  rounds: number,
  ours: () => unknown,
  baseline: () => unknown,
): Promise<Comparison> {
  const measured: Comparison[] = []
  for (let round = -3; round < rounds; round++) {
    const start = performance.now()
    await ours()
    const between = performance.now()
    await baseline()
    const end = performance.now()
    if (round >= 0) measured.push({ ours: between - start, baseline: end - between })
  }
  return medianRound(measured)
}

export class NoDisplayError extends Error {}

/** Throws if there is no display, because Orvella would then wait for a browser window that never opens. */
export function assertDisplay(): void {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY)
    throw new NoDisplayError('this needs a display')
}
