import { isDeepStrictEqual } from 'node:util'
import type { Wall, WallPanel } from '../../shared/bridge/settings'

/** The ids of changed walls. */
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

/** Applies changes to the list `over`. The changed and added walls are taken from `walls`. */
export function applyWallChanges(
  { changed, deleted }: WallChanges,
  walls: readonly Wall[],
  over: readonly Wall[],
): Wall[] {
  const own = walls.filter(({ id }) => changed.includes(id))
  const left = over.filter(({ id }) => !deleted.includes(id))
  return [...left.map((wall) => find(own, wall.id) ?? wall), ...own.filter(({ id }) => !find(left, id))]
}

/** Leaves out the changes to the walls for which `isMeant` returns false. */
export const filterWallChanges = (
  { changed, deleted }: WallChanges,
  isMeant: (id: string) => boolean,
): WallChanges => ({ changed: changed.filter(isMeant), deleted: deleted.filter(isMeant) })

/**
 * Finds walls that the account doesn't have yet, but whose TVs all hang on its other walls. Each TV hangs on one wall only,
 * so they would become empty. Returns for each of them the wall that has its TVs.
 */
export function findDuplicateWalls(walls: readonly Wall[], onAccount: readonly Wall[]): Map<string, string> {
  const known = walls.filter(({ id }) => find(onAccount, id))
  const wallOf = (panel?: WallPanel) =>
    known.find(({ panels }) => panels.some(({ tvKey }) => tvKey === panel?.tvKey))
  const doubles = new Map<string, string>()
  for (const { id, panels } of walls) {
    const other = wallOf(panels[0])
    if (other && !find(onAccount, id) && panels.every(wallOf)) doubles.set(id, other.id)
  }
  return doubles
}
