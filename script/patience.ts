/**
 * How long tests wait for one step of a browser or another process. Even a very busy machine needs less, so only a step
 * that never happens takes this long. The time limit of most tests is longer still.
 */
export const patienceMs = 240_000
