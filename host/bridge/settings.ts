import type { Host } from '../host'
import type { Handlers } from './registry'

/** A person who changes a setting must hear when it wasn't saved. */
export const settingsHandlers = ({ settings, ofWindow }: Host): Handlers => {
  const saved = settings.rejecting()
  return {
    'settings.get': () => settings.getSettings(),
    'settings.updateTvPreferences': async (_context, patch) => {
      const record = await saved.updateTvPreferences(patch)
      if (typeof patch?.autoReconnectEnabled === 'boolean') {
        ofWindow.mainConnection?.setAutoReconnectEnabled(patch.autoReconnectEnabled)
      }
      return record
    },
    'settings.updateLibraryPreferences': (_context, patch) => saved.updateLibraryPreferences(patch),
    'settings.updateMatPreferences': (_context, patch = {}) => saved.updateMatPreferences(patch),
    'settings.replaceWalls': (_context, walls = []) => saved.replaceWalls(walls),
  }
}
