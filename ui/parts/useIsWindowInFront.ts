import { useSyncExternalStore } from 'react'

/** False while the window is closed, minimised or behind another one. The user then doesn't see what it shows. */
export const useIsWindowInFront = () => useSyncExternalStore(listen, isInFront)

const isInFront = () => !document.hidden && document.hasFocus()

function listen(onChange: () => void): () => void {
  const listening = new AbortController()
  for (const name of ['focus', 'blur']) window.addEventListener(name, onChange, listening)
  document.addEventListener('visibilitychange', onChange, listening)
  return () => listening.abort()
}
