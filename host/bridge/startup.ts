import type { Host } from '../host'
import type { Handlers } from './registry'

export const startupHandlers = ({ desktop, settings, windows }: Host): Handlers => ({
  'startup.getSettings': async () => {
    const { launchAtLogin, startHidden } = (await settings.getSettings()).startup
    const item = desktop.getLoginItem()
    return {
      launchAtLogin: item?.openAtLogin ?? launchAtLogin,
      startHidden,
      wasOpenedAtLogin: item?.wasOpenedAtLogin ?? false,
      wasOpenedAsHidden: windows.wasOpenedAsHidden,
    }
  },

  'startup.updateSettings': async (_context, patch) => {
    const current = (await settings.getSettings()).startup
    const item = desktop.getLoginItem()
    const next = {
      // If the window hasn't sent `launchAtLogin`, the system's login item is used and not the stored setting, because
      // the user may have switched the item off in the system's settings.
      launchAtLogin: booleanOr(item?.openAtLogin ?? current.launchAtLogin, patch?.launchAtLogin),
      startHidden: booleanOr(current.startHidden, patch?.startHidden),
    }
    // The setting is saved first. If that fails, the login item isn't changed either.
    await settings.throwingIfNotSaved().updateStartupPreferences(next)
    if (item) desktop.setOpenAtLogin(next.launchAtLogin)
    return next
  },
})

const booleanOr = (fallback: boolean, value: unknown): boolean =>
  typeof value === 'boolean' ? value : fallback
