import { useSyncExternalStore } from 'react'

/** Users often read or watch for this long without touching the mouse or the keyboard. */
const INACTIVE_AFTER_MS = 30_000

let lastInputAt = Date.now()

/**
 * Whether the user has used the mouse or the keyboard in the last half minute. If not, they may have left the computer
 * while this window has the focus. The next input makes the component render again, but the end of the half minute
 * doesn't: the component gets this change at its next render.
 */
export const useIsUserActive = () => useSyncExternalStore(listen, isActive)

const isActive = () => Date.now() - lastInputAt < INACTIVE_AFTER_MS

function listen(onChange: () => void): () => void {
  const listening = new AbortController()
  const options = { signal: listening.signal, capture: true, passive: true }
  const noteInput = () => {
    lastInputAt = Date.now()
    onChange()
  }
  for (const name of ['pointermove', 'pointerdown', 'wheel', 'keydown', 'focus'])
    window.addEventListener(name, noteInput, options)
  return () => listening.abort()
}
