export interface VisitedPlaces {
  entries: readonly string[]
  /** Where in the list the window is. */
  cursor: number
}

export type Move = 'POP' | 'PUSH' | 'REPLACE'

/** The list after a navigation: the router tells what kind it was, but not how far back or forward it led. */
export function visit({ entries, cursor }: VisitedPlaces, place: string, move: Move): VisitedPlaces {
  if (move === 'POP') {
    const index = entries.lastIndexOf(place)
    return { entries, cursor: index < 0 ? cursor : index }
  }
  if (move === 'REPLACE') return { entries: entries.with(cursor, place), cursor }
  const kept = entries.slice(0, cursor + 1)
  if (kept.at(-1) !== place) kept.push(place)
  return { entries: kept, cursor: kept.length - 1 }
}
