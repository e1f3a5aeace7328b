export interface VisitedPlaces {
  /** The keys of the router's locations. Two searches differ in nothing else that could be compared. */
  entries: readonly string[]
  /** Where in the list the window is. */
  cursor: number
}

export type Move = 'POP' | 'PUSH' | 'REPLACE'

/** The list after a navigation: the router tells what kind it was, but not how far back or forward it led. */
export function visit({ entries, cursor }: VisitedPlaces, place: string, move: Move): VisitedPlaces {
  if (move === 'POP') {
    const index = entries.indexOf(place)
    return { entries, cursor: index < 0 ? cursor : index }
  }
  if (move === 'REPLACE') return { entries: entries.with(cursor, place), cursor }
  return { entries: [...entries.slice(0, cursor + 1), place], cursor: cursor + 1 }
}
