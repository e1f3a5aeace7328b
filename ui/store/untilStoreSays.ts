import { appStore } from '../appStore'

/** Resolves as soon as `isTrue` returns true for the store's state, or when the time is over. */
export async function untilStoreSays(isTrue: () => boolean, longestWaitMs?: number): Promise<void> {
  if (isTrue()) return
  await new Promise<void>((resolve) => {
    const end = () => {
      stop()
      clearTimeout(timer)
      resolve()
    }
    const stop = appStore.subscribe(() => isTrue() && end())
    const timer = longestWaitMs === undefined ? undefined : setTimeout(end, longestWaitMs)
  })
}
