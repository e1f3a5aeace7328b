import { useCallback, useEffect, useRef } from 'react'

/** Returns a function that returns a signal. The signal is aborted when the component disappears. */
export function useGetUnmountSignal(): () => AbortSignal | undefined {
  const leaving = useRef<AbortController>(null)
  useEffect(() => {
    const own = (leaving.current = new AbortController())
    return () => own.abort()
  }, [])
  return useCallback(() => leaving.current?.signal, [])
}
