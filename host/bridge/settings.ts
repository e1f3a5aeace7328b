import type { Host } from '../host'
import type { Handlers } from './registry'

/** A person who changes a setting must hear when it wasn't saved. */
export const settingsHandlers = ({
  settings,
  library,
  ofWindow,
  accountState,
  tvLink,
  tray,
}: Host): Handlers => {
  const saved = settings.rejecting()
  return {
    'settings.get': () => settings.getSettings(),
    'settings.updateTvPreferences': async (_context, patch) => {
      const before = settings.current().tv
      const { tv } = await saved.updateTvPreferences(patch)
      void tray.updateTrayContextMenu()
      await tvLink.tokens.forgetRemovedTvs(before.selectedTVs, tv.selectedTVs)
      if (typeof patch?.autoReconnectEnabled === 'boolean') {
        ofWindow.mainConnection?.setAutoReconnectEnabled(patch.autoReconnectEnabled)
      }
      return accountState.tvPreferencesChanged(before)
    },
    'settings.updateLibraryPreferences': (_context, patch) => library.updateLibraryPreferences(patch),
    'settings.updateMatPreferences': (_context, patch = {}) => saved.updateMatPreferences(patch),
    'settings.replaceWalls': (_context, walls = []) => saved.replaceWalls(walls),
  }
}
