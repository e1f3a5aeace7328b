import { isDeepStrictEqual } from 'node:util'
import type { SavedTv, Wall, WallPanel } from '../../shared/bridge/settings'
import { isSameTv, type TvKey } from '../../shared/tvKeys'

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
export const onlyChanges = (
  { changed, deleted }: WallChanges,
  isMeant: (id: string) => boolean,
): WallChanges => ({ changed: changed.filter(isMeant), deleted: deleted.filter(isMeant) })

/**
 * Finds walls that the account doesn't have yet, but whose TVs all hang on its other walls. Each TV hangs on one wall only,
 * so they would become empty. Returns for each of them the wall that has its TVs.
 */
export function findDoubles(walls: readonly Wall[], onAccount: readonly Wall[]): Map<string, string> {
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

export type NameTv = (tvKey: TvKey) => TvKey

/**
 * Returns a function that translates a TV's key into the one in this computer's settings. Other devices may still use
 * the IP address with which the TV was added.
 */
export const savedKey =
  (saved: readonly SavedTv[]): NameTv =>
  (tvKey) => {
    if (saved.some((tv) => tv.deviceKey === tvKey)) return tvKey
    const renamed = saved.find((tv) => isSameTv({ deviceKey: tvKey as string }, tv))
    return renamed ? renamed.deviceKey : tvKey
  }

/** Changes the TV keys of a list. If two entries then have the same TV, only the first one stays. */
export function renameTvs<T extends { tvKey: TvKey }>(entries: readonly T[], name: NameTv): T[] {
  const renamed = entries.map((entry) => ({ ...entry, tvKey: name(entry.tvKey) }))
  return renamed.filter(({ tvKey }, place) => renamed.findIndex((one) => one.tvKey === tvKey) === place)
}
