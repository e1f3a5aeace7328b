import {
  createContext,
  useContext,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
  type ReactNode,
} from 'react'
import { useLocation, useNavigate, type Location, type NavigateOptions } from 'react-router'
import { rememberPlace } from './lastPlace'

interface Place {
  location: Location
  listeners: Set<() => void>
  subscribe(listener: () => void): () => void
  go(path: string, options?: NavigateOptions): void
}

const PlaceContext = createContext<Place | null>(null)

/**
 * Tells the frame around the screens where the window is. The router redraws whatever asks it; here only those are
 * redrawn for whom something has changed, so that a step from screen to screen costs two links and not all of them.
 */
export function PlaceProvider({ children }: { children: ReactNode }) {
  const location = useLocation()
  const navigate = useNavigate()
  const latest = useRef(navigate)
  const [place] = useState<Place>(() => {
    const listeners = new Set<() => void>()
    const place: Place = {
      location,
      listeners,
      subscribe(listener) {
        listeners.add(listener)
        return () => void listeners.delete(listener)
      },
      go(path, options) {
        const replace = isSamePlace(place.location, path, options?.state as object)
        void latest.current(path, { replace, ...options })
      },
    }
    return place
  })

  useLayoutEffect(() => {
    latest.current = navigate
    rememberPlace(location)
    if (place.location === location) return
    place.location = location
    place.listeners.forEach((listener) => listener())
  }, [place, location, navigate])

  return <PlaceContext value={place}>{children}</PlaceContext>
}

/** Visited twice in a row, a place is one entry of the history. Else the first "Go back" would show it once more. */
function isSamePlace({ pathname, search, state }: Location, path: string, next?: object): boolean {
  const [here, there] = [{ ...state }, { ...next }] as Record<string, unknown>[]
  return (
    pathname + search === path &&
    Object.keys({ ...here, ...there }).every((name) => here![name] === there![name])
  )
}

function usePlaceContext(): Place {
  const place = useContext(PlaceContext)
  if (!place) throw new Error('Only the frame around the screens knows its place')
  return place
}

/** What `select` reads of the place; it must be a plain value. */
export function usePlace<T extends string | number | boolean | null>(select: (location: Location) => T): T {
  const place = usePlaceContext()
  return useSyncExternalStore(place.subscribe, () => select(place.location))
}

/** Leads to a screen. Always the same function. */
export const useGo = () => usePlaceContext().go

/** For the moment after a question, when the window may be elsewhere. */
export function useReadPlace(): () => Location {
  const place = usePlaceContext()
  return () => place.location
}

/** For work that leads elsewhere at its end, unless its user has gone there already. Asked when the work begins. */
export function useGoOn() {
  const place = usePlaceContext()
  return () => {
    const { key } = place.location
    return (path: string, options?: NavigateOptions) => {
      if (place.location.key === key) place.go(path, options)
    }
  }
}
