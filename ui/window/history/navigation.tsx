import {
  createContext,
  useContext,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
  type ReactNode,
} from 'react'
import {
  useLocation,
  useNavigate,
  useNavigationType,
  type Location,
  type NavigateOptions,
} from 'react-router'
import { storeHistory } from './storedHistory'
import { historyAfterNavigation, type VisitedPlaces } from './visitedPlaces'

interface Place {
  location: Location
  visited: VisitedPlaces
  listeners: Set<() => void>
  subscribe(listener: () => void): () => void
  go(path: string, options?: NavigateOptions): void
  read(): Location
}

interface PlaceProviderProps {
  /** The places that the router knows at the start. By default only the current one. */
  visited?: VisitedPlaces
  children: ReactNode
}

const PlaceContext = createContext<Place | null>(null)

/**
 * Provides the current location to the hooks in this file, and stores the window's history after each navigation. The
 * router's own hooks render a component again at every navigation. These hooks only do so if the value that the
 * component reads has changed.
 */
export function PlaceProvider({ visited, children }: PlaceProviderProps) {
  const location = useLocation()
  const move = useNavigationType()
  const navigate = useNavigate()
  const latest = useRef(navigate)
  const [place] = useState<Place>(() => {
    const listeners = new Set<() => void>()
    const place: Place = {
      location,
      visited: visited ?? { entries: [location.key], cursor: 0 },
      listeners,
      subscribe(listener) {
        listeners.add(listener)
        return () => void listeners.delete(listener)
      },
      go(path, options) {
        const { location } = place
        const replace = isClearedSearch(location) || isSamePlace(location, path, options?.state as object)
        void latest.current(path, { replace, ...options })
      },
      read: () => place.location,
    }
    return place
  })

  useLayoutEffect(() => {
    latest.current = navigate
    const isNew = place.location !== location
    if (isNew) place.visited = historyAfterNavigation(place.visited, location.key, move)
    place.location = location
    storeHistory(location, place.visited)
    if (isNew) place.listeners.forEach((listener) => listener())
  }, [place, location, move, navigate])

  return <PlaceContext value={place}>{children}</PlaceContext>
}

/**
 * Whether the user has deleted the text of the search. The next screen replaces the empty search in the history,
 * because there is nothing to go back to.
 */
const isClearedSearch = ({ state }: Location): boolean => Boolean(state?.clear)

/**
 * Whether a link leads to the current place. A click on such a link adds no history entry, so that "Go back" always has
 * an effect.
 */
function isSamePlace({ pathname, search, state }: Location, path: string, next?: object): boolean {
  const [here, there] = [{ ...state }, { ...next }] as Record<string, unknown>[]
  return (
    pathname + search === path &&
    Object.keys({ ...here, ...there }).every((name) => here![name] === there![name])
  )
}

function usePlaceContext(): Place {
  const place = useContext(PlaceContext)
  if (!place) throw new Error('This hook needs a PlaceProvider above its component')
  return place
}

/**
 * Returns the result of `select` for the current location. The component renders again only when this result changes,
 * so the result must be a primitive value.
 */
export function useLocationPart<T extends string | number | boolean | null>(
  select: (location: Location) => T,
): T {
  const place = usePlaceContext()
  return useSyncExternalStore(place.subscribe, () => select(place.location))
}

/** Whether "Go back" (-1) or "Go forward" (1) leads to another place. */
export function useCanStepInHistory(step: -1 | 1): boolean {
  const place = usePlaceContext()
  return useSyncExternalStore(place.subscribe, () => {
    const { entries, cursor } = place.visited
    return entries[cursor + step] !== undefined
  })
}

/**
 * Returns a function that opens a screen. If this screen is open already, the history gets no new entry. The function
 * stays the same, so effects that depend on it don't run again.
 */
export const useGo = (): ((path: string, options?: NavigateOptions) => void) => usePlaceContext().go

/** Returns a function that reads the current location, for example after a dialog, when it may have changed. */
export const useReadLocation = (): (() => Location) => usePlaceContext().read

/**
 * Lets a long task open another screen when it ends, unless the user has left the current screen. Call the returned
 * function when the task begins. It returns a second function, which opens the other screen.
 */
export function usePrepareGoIfStillHere(): () => (path: string, options?: NavigateOptions) => void {
  const place = usePlaceContext()
  return () => {
    const { key } = place.location
    return (path: string, options?: NavigateOptions) => {
      if (place.location.key === key) place.go(path, options)
    }
  }
}
