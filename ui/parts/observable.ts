import { useSyncExternalStore } from 'react'

/** A value outside of React's state that components can subscribe to. */
export class Observable<T> {
  private readonly listeners = new Set<() => void>()

  constructor(private value: T) {}

  readonly get = (): T => this.value

  set(value: T): void {
    if (Object.is(value, this.value)) return
    this.value = value
    for (const listener of [...this.listeners]) listener()
  }

  readonly watch = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }
}

export const useObservable = <T>(watched: Pick<Observable<T>, 'get' | 'watch'>): T =>
  useSyncExternalStore(watched.watch, watched.get)
