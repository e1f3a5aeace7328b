import { useCallback, useEffect, useRef } from 'react'
import { deliver, type Delivery } from './deliver'

/**
 * Returns `deliver`. If the user leaves the screen, the cards of single pictures disappear, but the work continues.
 */
export function useDeliver() {
  const leaving = useRef<AbortController>(null)
  useEffect(() => {
    const own = (leaving.current = new AbortController())
    return () => own.abort()
  }, [])
  return useCallback((delivery: Delivery) => deliver(delivery, leaving.current?.signal), [])
}
