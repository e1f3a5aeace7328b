export interface Comparison {
  oursMs: number
  baselineMs: number
}

/**
 * Returns the round with the median ratio. Other load on the machine, or a processor that changes its speed, then
 * changes the result less than with the sum or the median of each side, because it affects both sides of a round.
 */
export function typicalRound(rounds: Comparison[]): Comparison {
  const ratio = ({ oursMs, baselineMs }: Comparison) => oursMs / baselineMs
  return rounds.sort((a, b) => ratio(a) - ratio(b))[rounds.length >> 1]!
}

/** Runs `ours` and `baseline` in turns, and returns the typical round. The first three rounds don't count. */
export async function compare(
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
    if (round >= 0) measured.push({ oursMs: between - start, baselineMs: end - between })
  }
  return typicalRound(measured)
}

export class NoDisplayError extends Error {}

/** Throws if there is no display, because Orvella would then wait for a browser window that never opens. */
export function needDisplay(): void {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY)
    throw new NoDisplayError('this needs a display')
}
