/**
 * The measured values for Orvella (`ours`) and for the baseline. They are milliseconds, unless the measurement names
 * another unit. Some measurements return the sums of several rounds.
 */
export interface Comparison {
  ours: number
  baseline: number
}

/**
 * Returns the round whose ratio of `ours` to `baseline` is the median. Other load on the machine slows down both
 * measurements of a round, so it changes their ratio only a little.
 */
export function medianRound(rounds: Comparison[]): Comparison {
  const ratio = ({ ours, baseline }: Comparison) => ours / baseline
  return rounds.toSorted((a, b) => ratio(a) - ratio(b))[rounds.length >> 1]!
}

/**
 * Runs Orvella's code (`ours`) and the baseline in turns, measures both, and returns the median round. Ignores the
 * results of three additional rounds at the start, which are often slower.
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

/** Thrown by a measurement that this computer can't make. It doesn't count as failed. */
export class NotMeasurableError extends Error {}

/** Throws if there is no display, because Orvella would then wait for a browser window that never opens. */
export function assertDisplay(): void {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY)
    throw new NotMeasurableError('this needs a display')
}
