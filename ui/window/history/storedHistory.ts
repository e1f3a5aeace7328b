import type { Location } from 'react-router'
import { sessionStore } from '../account/sessionStore'
import { emailSignIn } from '../account/emailSignInWanted'
import { jsonStorage } from '../jsonStorage'
import type { VisitedPlaces } from './visitedPlaces'

/**
 * The list of visited places. It is in the page's local storage, because the page may be unloaded while the window is
 * closed. Each place and its unfinished work have storage entries of their own, so that a navigation doesn't write all
 * places again.
 */
interface StoredHistory extends VisitedPlaces {
  run: string
  /** The id of the user who was signed in when this history was stored. Undefined if nobody was signed in. */
  user: unknown
}

type Place = Pick<Location, 'key' | 'pathname' | 'search' | 'state'>

const home: Place = { key: 'default', pathname: '/', search: '', state: null }

const emailForm: Place = {
  key: 'email sign-in',
  pathname: '/auth',
  search: '',
  // Without `returnTo`, a new user would see the profile after the sign-up, with "Sign Out" as the only button.
  state: { byEmail: true, returnTo: '/' },
}

const LIST = 'history'
const OF_PLACES = 'place '
const storageKeyOf = (place: string, name: string) => `${OF_PLACES}${place} ${name}`
const LOCATION = 'location'

/**
 * The maximum length of the stored places in characters. The whole storage has room for 5 million, and the session
 * needs some of it. The state of a collage can contain thousands of photos.
 */
const mostText = 3_000_000

/**
 * Used instead of a place for unfinished work that belongs to no single one, such as the art for a wall. This work is
 * deleted together with the history.
 */
export const everyPlace = '*'

/** Stores the current place, and deletes what belongs to places that aren't in the history any more. */
export function storeHistory({ key, pathname, search, state }: Location, visited: VisitedPlaces): void {
  deleteEntries((place) => place !== everyPlace && !visited.entries.includes(place))
  const run = window.hostValues?.run
  if (!run) return
  const place: Place = { key, pathname, search, state: state as unknown }
  if (JSON.stringify(place).length > mostText) return
  jsonStorage.set(LIST, { run, user: sessionStore.getUser()?.id, ...visited } satisfies StoredHistory)
  jsonStorage.set(storageKeyOf(key, LOCATION), place)
  deleteFarPlacesOverLimit(visited)
}

/**
 * If the stored places together are longer than `mostText`, deletes those that are farthest from the current place in
 * the history.
 */
function deleteFarPlacesOverLimit({ entries, cursor }: VisitedPlaces): void {
  const places = entries.map((place, index) => ({ place, distance: Math.abs(index - cursor) }))
  let length = 0
  for (const { place } of places.toSorted((one, other) => one.distance - other.distance)) {
    length += localStorage.getItem(storageKeyOf(place, LOCATION))?.length ?? 0
    if (length > mostText) jsonStorage.delete(storageKeyOf(place, LOCATION))
  }
}

function deleteEntries(isGone: (place: string) => boolean): void {
  for (const name of Object.keys(localStorage))
    if (name.startsWith(OF_PLACES) && isGone(name.split(' ')[1]!)) jsonStorage.delete(name)
}

/**
 * The history with which a new page begins. If the user has closed the window and opens it again, the history continues
 * where it was. After a reload, at the next start of Orvella and for another user, it begins at Home, and the stored
 * history is deleted together with the unfinished work in it. After an onboarding in which the user has chosen to sign
 * in by email, it begins at the sign-in form.
 */
export function restoreOrResetHistory(): { places: Place[]; cursor: number } {
  const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  const last = jsonStorage.get<StoredHistory | null>(LIST, null)
  const isOwn = !last?.user || last.user === sessionStore.getUser()?.id
  if (last && isOwn && last.run === window.hostValues?.run && load?.type !== 'reload') {
    const read = (keys: readonly string[]) =>
      keys.flatMap((key) => jsonStorage.get<Place | null>(storageKeyOf(key, LOCATION), null) ?? [])
    const before = read(last.entries.slice(0, last.cursor + 1))
    const after = read(last.entries.slice(last.cursor + 1))
    if (before.length > 0) return { places: [...before, ...after], cursor: before.length - 1 }
  }
  deleteStoredHistoryAndWork()
  if (emailSignIn.isWanted() && !sessionStore.getUser()) return { places: [home, emailForm], cursor: 1 }
  return { places: [home], cursor: 0 }
}

/** Deletes the list of visited places, and the unfinished work that is stored for them. */
export function deleteStoredHistoryAndWork(): void {
  jsonStorage.delete(LIST)
  deleteEntries(() => true)
}

/**
 * Work that the user hasn't finished, such as a half-filled form. It is stored for a place in the history, under a name
 * that the place's screen chooses.
 */
export const unfinishedWork = {
  get: (place: string, name: string) => jsonStorage.get<unknown>(storageKeyOf(place, name), undefined),
  set: (place: string, name: string, work: unknown) => jsonStorage.set(storageKeyOf(place, name), work),
  delete: (place: string, name: string) => jsonStorage.delete(storageKeyOf(place, name)),
}
