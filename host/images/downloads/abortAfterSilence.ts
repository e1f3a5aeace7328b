/**
 * Returns a signal that aborts when nothing has arrived for `silentMs`. Call `heard` for each part that arrives, so that
 * a large picture may take as long as a slow connection needs.
 */
export function abortAfterSilence(silentMs: number): { signal: AbortSignal; heard(): void } {
  const stop = new AbortController()
  const timer = setTimeout(() => stop.abort(), silentMs).unref()
  return { signal: stop.signal, heard: () => void timer.refresh() }
}
