import { isDeepStrictEqual } from 'node:util'
import type { Wall, WallPanel } from '../../shared/bridge/settings'

export interface WallChanges {
  /** The ids of walls that were added or edited. */
  changed: readonly string[]
  deleted: readonly string[]
}

export const idsOf = (walls: readonly Wall[]): string[] => walls.map(({ id }) => id)

const find = (walls: readonly Wall[], id: string) => walls.find((wall) => wall.id === id)

export const wallChangesOf = (before: readonly Wall[], after: readonly Wall[]): WallChanges => ({
  changed: idsOf(after.filter((wall) => !isDeepStrictEqual(find(before, wall.id), wall))),
  deleted: idsOf(before).filter((id) => !find(after, id)),
})

/**
 * Returns `list` with the changes. Changed and added walls are taken from `changedWalls`, which may also contain
 * unchanged walls.
 */
export function applyWallChanges(
  { changed, deleted }: WallChanges,
  changedWalls: readonly Wall[],
  list: readonly Wall[],
): Wall[] {
  const own = changedWalls.filter(({ id }) => changed.includes(id))
  const left = list.filter(({ id }) => !deleted.includes(id))
  return [...left.map((wall) => find(own, wall.id) ?? wall), ...own.filter(({ id }) => !find(left, id))]
}

export const filterWallChanges = (
  { changed, deleted }: WallChanges,
  isIncluded: (id: string) => boolean,
): WallChanges => ({ changed: changed.filter(isIncluded), deleted: deleted.filter(isIncluded) })

/**
 * Finds new walls whose TVs all hang on walls that the account has already. A TV can hang on only one wall, so these
 * new walls would be empty. Maps the id of each of them to the id of the account's wall that has its first TV.
 * `mergedWalls` are the new walls and also those of the account.
 */
export function mapDuplicateWallsToAccount(
  mergedWalls: readonly Wall[],
  onAccount: readonly Wall[],
): Map<string, string> {
  const known = mergedWalls.filter(({ id }) => find(onAccount, id))
  const wallOf = (panel?: WallPanel) =>
    known.find(({ panels }) => panels.some(({ tvKey }) => tvKey === panel?.tvKey))
  const duplicates = new Map<string, string>()
  for (const { id, panels } of mergedWalls) {
    const other = wallOf(panels[0])
    if (other && !find(onAccount, id) && panels.every(wallOf)) duplicates.set(id, other.id)
  }
  return duplicates
}
