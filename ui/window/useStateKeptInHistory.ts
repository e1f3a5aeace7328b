import { useEffect, useRef, useState } from 'react'
import { useLocation } from 'react-router'
import { unfinishedWork } from './storedHistory'

/** Converts the work into a value that can be stored as JSON, and back. */
interface Packing<T> {
  pack(work: T): unknown
  unpack(stored: unknown): T
}

/**
 * Like `useState`, for work that the user wouldn't want to do twice, such as a half-filled form. It belongs to the
 * current place in the window's history, so it is still there after "Go back" or "Go forward", and after the window was
 * closed.
 *
 * Call the third returned function before leaving a screen whose work is done or cancelled. It deletes the stored work
 * or, if you pass a value, stores this value instead, so that the user finds it after returning.
 */
export function useStateKeptInHistory<T>(
  name: string,
  begin: () => T,
  { pack = (work) => work, unpack = (stored) => stored as T }: Partial<Packing<T>> = {},
) {
  const { key } = useLocation()
  const [begun] = useState(() => {
    const stored = unfinishedWork.get(key, name)
    return { hasChanged: stored !== undefined, work: stored === undefined ? begin() : unpack(stored) }
  })
  const [work, change] = useState(() => begun.work)
  /** False until the user has changed something. Until then, nothing is stored. */
  const hasChanged = useRef(begun.hasChanged)
  const isFinished = useRef(false)
  useEffect(() => {
    hasChanged.current ||= work !== begun.work
    if (hasChanged.current && !isFinished.current) unfinishedWork.set(key, name, pack(work))
    // eslint-disable-next-line react-hooks/exhaustive-deps -- `pack` may be a new function each time
  }, [key, name, work, begun])

  const finish = (result?: T) => {
    isFinished.current = true
    if (result === undefined) unfinishedWork.delete(key, name)
    else unfinishedWork.set(key, name, pack(result))
  }
  return [work, change, finish] as const
}
