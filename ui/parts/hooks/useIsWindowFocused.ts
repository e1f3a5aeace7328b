import { useSyncExternalStore } from 'react'

/**
 * Whether the user is working in this window. False while another window has the focus, even if this one is still
 * visible.
 */
export const useIsWindowFocused = () => useSyncExternalStore(listen, isFocused)

const isFocused = () => !document.hidden && document.hasFocus()

function listen(onChange: () => void): () => void {
  const listening = new AbortController()
  for (const name of ['focus', 'blur']) window.addEventListener(name, onChange, listening)
  document.addEventListener('visibilitychange', onChange, listening)
  return () => listening.abort()
}
