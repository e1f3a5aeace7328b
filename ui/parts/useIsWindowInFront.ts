import { useSyncExternalStore } from 'react'

/** Whether the user can see the window. False while it is closed, minimised or behind another window. */
export const useIsWindowInFront = () => useSyncExternalStore(listen, isInFront)

const isInFront = () => !document.hidden && document.hasFocus()

function listen(onChange: () => void): () => void {
  const listening = new AbortController()
  for (const name of ['focus', 'blur']) window.addEventListener(name, onChange, listening)
  document.addEventListener('visibilitychange', onChange, listening)
  return () => listening.abort()
}
