import { useLayoutEffect, useMemo, useRef } from 'react'

type Callbacks = Record<string, ((...args: never[]) => unknown) | undefined>

/**
 * The same callbacks as functions that never change, for a long list whose items would all be drawn anew otherwise.
 * Only when a callback comes or goes is the answer another one.
 */
export function useSteadyCallbacks<T extends Callbacks>(callbacks: T): T {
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
