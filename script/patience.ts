/**
 * How long tests wait for one step, such as a browser's or a process's. Only a step that never comes takes so long; the
 * busiest machine needs less, and several fit into the time of a test.
 */
export const patienceMs = 240_000
