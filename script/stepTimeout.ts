/**
 * How long tests wait for one step of a browser or of another process. No step takes nearly as long, even on a very
 * busy machine, so tests fail only if the step never happens.
 */
export const stepTimeoutMs = 240_000
