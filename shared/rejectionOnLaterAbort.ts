/**
 * Returns a promise that is rejected when the signal is aborted. If the signal was aborted before this call, the
 * promise stays pending. Use it in `Promise.race` to stop waiting for work that can't be stopped.
 */
export const rejectionOnLaterAbort = (signal: AbortSignal) =>
  new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason as Error), { once: true })
  })
