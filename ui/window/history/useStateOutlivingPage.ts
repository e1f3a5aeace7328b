import { useEffect, useState, type Dispatch, type SetStateAction } from 'react'
import { everyPlace, unfinishedWork } from './storedHistory'

/**
 * Like `useState`, for work that belongs to no place in the window's history, such as an import of photos. The work is
 * still there after the window was closed. It is deleted when the component unmounts, and components don't unmount when
 * the page ends. The work must be convertible to JSON.
 */
export function useStateOutlivingPage<T>(name: string, initial: T): [T, Dispatch<SetStateAction<T>>] {
  const [work, setWork] = useState(() => (unfinishedWork.get(everyPlace, name) as T | undefined) ?? initial)
  useEffect(() => unfinishedWork.set(everyPlace, name, work), [name, work])
  useEffect(() => () => unfinishedWork.delete(everyPlace, name), [name])
  return [work, setWork]
}
