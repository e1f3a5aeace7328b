import { useLayoutEffect, useMemo, useRef } from 'react'

type Callbacks = Record<string, ((...args: never[]) => unknown) | undefined>

/**
 * Wraps callbacks in functions that stay the same between renders, so that the items of a long list don't all render
 * again. The returned object changes only when a callback is added or removed.
 */
export function useStableCallbacks<T extends Callbacks>(callbacks: T): T {
  const latest = useRef(callbacks)
  useLayoutEffect(() => {
    latest.current = callbacks
  })
  const given = Object.keys(callbacks)
    .filter((name) => callbacks[name])
    .join()
  return useMemo(() => {
    const names = given ? given.split(',') : []
    const steady = names.map((name) => [name, (...args: never[]) => latest.current[name]?.(...args)])
    return Object.fromEntries(steady) as T
  }, [given])
}
