export interface VisitedPlaces {
  /** The router's keys of the visited locations. Not the paths, because all searches have the same path. */
  entries: readonly string[]
  /** The index of the current location. */
  cursor: number
}

export type Move = 'POP' | 'PUSH' | 'REPLACE'

/**
 * Returns the list after a navigation. "POP" means that the user went back or forward. The router doesn't say how far,
 * so the new index is found by the place's key.
 */
export function historyAfterNavigation(
  { entries, cursor }: VisitedPlaces,
  placeKey: string,
  move: Move,
): VisitedPlaces {
  if (move === 'POP') {
    const index = entries.indexOf(placeKey)
    return { entries, cursor: index < 0 ? cursor : index }
  }
  if (move === 'REPLACE') return { entries: entries.with(cursor, placeKey), cursor }
  return { entries: [...entries.slice(0, cursor + 1), placeKey], cursor: cursor + 1 }
}
