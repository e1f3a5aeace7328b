import type { Host } from '../host'
import { applyTvListChanges } from '../account/remoteTvState'
import { applyWallChanges, wallChangesOf } from '../walls/wallChanges'
import type { Handlers } from './registry'

/** Handlers for changes that the user makes. They throw if a change can't be saved, so that the user learns of it. */
export const settingsHandlers = ({
  settings,
  library,
  accountDataSync,
  tvServices,
  tvDataStores,
  tray,
  sentArtReconciler,
  recentSends,
  scenes,
  account,
  wallSync,
  pushes,
}: Host): Handlers => {
  const saved = settings.throwingIfNotSaved()
  return {
    'settings.get': () => settings.getSettings(),
    'settings.updateTvPreferences': async (_context, patch, seen) => {
      const before = settings.current().tv
      const { selectedTVs } = patch
      const isEdit = Array.isArray(selectedTVs) && seen
      const { tv } = await saved.updateTvPreferences(
        isEdit ? { ...patch, selectedTVs: applyTvListChanges(seen, selectedTVs, before.selectedTVs) } : patch,
      )
      void tray.updateTrayContextMenu()
      sentArtReconciler.notifyWindowSoon()
      await tvServices.tokens.forgetRemovedTvs(before.selectedTVs, tv.selectedTVs)
      await tvDataStores.changeTvKeys(before.selectedTVs, tv.selectedTVs)
      return accountDataSync.syncChangedTvs(before)
    },
    'settings.updateLibraryPreferences': (_context, patch) => library.updateLibraryPreferences(patch),
    'settings.updateMatPreferences': (_context, patch = {}) => saved.updateMatPreferences(patch),
    'settings.updatePicturePreferences': (_context, patch) => saved.updatePicturePreferences(patch),
    'settings.replaceWalls': async ({ page }, walls = [], seen) => {
      const before = settings.current().walls
      const next = seen ? applyWallChanges(wallChangesOf(seen, walls), walls, before) : walls
      const stored = await saved.replaceWalls(next)
      void wallSync.pushWallChanges(before)
      const gone = before.filter(({ id }) => !stored.walls.some((wall) => wall.id === id))
      let scenesGone = 0
      for (const { id } of gone) {
        await recentSends.removeForWall(id).catch(() => 0)
        scenesGone += await scenes.removeForWall(id, account.getSessionUser()?.id).catch(() => 0)
      }
      if (scenesGone > 0) pushes.toAskingPage(page, 'scenes.onChanged', {})
      return stored
    },
  }
}
