import { appStore } from '../appStore'

type State = ReturnType<typeof appStore.getState>

/** Resolves as soon as `isTrue` returns true for the store's state. */
export function untilStoreSays(isTrue: (state: State) => boolean): Promise<void> {
  return new Promise((resolve) => {
    const resolveIfTrue = () => {
      if (!isTrue(appStore.getState())) return
      stop()
      resolve()
    }
    const stop = appStore.subscribe(resolveIfTrue)
    resolveIfTrue()
  })
}
