import { useEffect, useLayoutEffect, useRef, useState } from 'react'

/**
 * The value, and for a while after it has become null still the last one, so that what leaves the screen can
 * leave it gently and with the texts that it had.
 */
export function useLingering<T extends object>(value: T | null, milliseconds: number): T | null {
  const last = useRef(value)
  const isThere = value !== null
  const [isGone, setGone] = useState(!isThere)

  useLayoutEffect(() => {
    if (value !== null) last.current = value
  })
  useEffect(() => {
    const timer = window.setTimeout(() => setGone(!isThere), isThere ? 0 : milliseconds)
    return () => window.clearTimeout(timer)
  }, [isThere, milliseconds])

  return value ?? (isGone ? null : last.current)
}
