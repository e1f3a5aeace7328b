import { useEffect, useLayoutEffect, useRef, useState } from 'react'

/**
 * Returns `value`. When `value` becomes null, returns the previous value for some more milliseconds, so that a closing
 * dialog or menu keeps its texts while it fades out.
 */
export function useDelayedNull<T extends object>(value: T | null, milliseconds: number): T | null {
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
