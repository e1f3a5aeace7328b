import { useEffect, useRef, useState, type Dispatch, type SetStateAction } from 'react'
import { useLocation, useNavigationType } from 'react-router'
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
 * Call `deleteOrReplaceStored` before leaving a screen whose work is done or cancelled. It deletes the stored work or,
 * if you pass a value, stores this value instead, so that the user finds it after returning.
 */
export function useStateKeptInHistory<T>(
  name: string,
  createInitial: () => T,
  { pack = (work) => work, unpack = (stored) => stored as T }: Partial<Packing<T>> = {},
): [work: T, setWork: Dispatch<SetStateAction<T>>, deleteOrReplaceStored: (replacement?: T) => void] {
  const { key } = useLocation()
  const move = useNavigationType()
  const open = () => {
    const stored = unfinishedWork.get(key, name)
    return {
      key,
      isStored: stored !== undefined,
      work: stored === undefined ? createInitial() : unpack(stored),
    }
  }
  const [begun, setBegun] = useState(open)
  const [work, change] = useState(() => begun.work)
  if (begun.key !== key) {
    // The screen stays open if the next place belongs to it, too, such as another search. A new place starts with the
    // current work, but "Go back" and "Go forward" bring back the work of their place.
    const next = move === 'POP' ? open() : { ...begun, key }
    setBegun(next)
    if (move === 'POP') change(() => next.work)
  }
  const isFinished = useRef(false)
  useEffect(() => {
    if (isFinished.current) return
    // Nothing is stored until the user has changed something.
    if (begun.isStored || work !== begun.work) unfinishedWork.set(key, name, pack(work))
    else unfinishedWork.delete(key, name)
    // eslint-disable-next-line react-hooks/exhaustive-deps -- `pack` may be a new function each time
  }, [key, name, work, begun])

  const deleteOrReplaceStored = (replacement?: T) => {
    isFinished.current = true
    if (replacement === undefined) unfinishedWork.delete(key, name)
    else unfinishedWork.set(key, name, pack(replacement))
  }
  return [work, change, deleteOrReplaceStored]
}
