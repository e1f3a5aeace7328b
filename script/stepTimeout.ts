/**
 * How long tests wait for one step of a browser or another process. It is much longer than any step takes on a very
 * busy machine, so that tests fail only if the step never happens.
 */
export const stepTimeoutMs = 240_000
