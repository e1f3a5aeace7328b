import type { PicturePreferences, SavedTv } from '../../shared/bridge/settings'
import { isSameTv, type TvKey } from '../../shared/tvKeys'
import type { appStore } from '../appStore'
import { hostBridge } from '../bridge'
import { withOrientationOverride } from '../tv/tvOrientation'
import { jsonStorage } from '../window/jsonStorage'
import { normalizeSavedTvList, type WindowTv } from '../window/savedTvs'

/** Reads a setting that earlier versions stored in the page's local storage. */
const readPageSetting = <T>(key: string) => jsonStorage.get<T | undefined>(key, undefined)

/**
 * Copies the settings of earlier versions from the page's local storage to the host, and shows them. If the host
 * already has TVs or a save folder, it keeps its own. If this fails, the next start tries again. The page's entries
 * stay, so that users who go back to an earlier version keep their settings.
 */
export async function copyOldSettingsToHost({
  getActions,
}: Pick<typeof appStore, 'getActions'>): Promise<void> {
  if (window.hostValues?.savedSettings?.pictures) return
  try {
    const { settings } = hostBridge
    const { tv, library } = await settings.get()
    await copyTvs(tv.selectedTVs)
    const saveFolderPath = readPageSetting<string | null>('saveFolderPath')
    if (saveFolderPath && !library.saveFolderPath) await settings.updateLibraryPreferences({ saveFolderPath })
    const { pictures } = await settings.updatePicturePreferences({
      orientationMode: readPageSetting<PicturePreferences['orientationMode']>('orientation'),
      saveLocallyEnabled: readPageSetting<boolean>('saveLocallyEnabled'),
    })
    if (!pictures) return
    getActions().orientationMode.set(pictures.orientationMode)
    getActions().saveLocallyEnabled.set(pictures.saveLocallyEnabled)
  } catch (error) {
    console.error('Failed to move the settings of an earlier version to the host:', error)
  }
}

async function copyTvs(onHost: SavedTv[]): Promise<void> {
  const inPage = normalizeSavedTvList(readPageSetting<WindowTv[]>('selectedTVs'))
  if (inPage.length === 0) return
  const tvs = (onHost.length > 0 ? onHost : inPage).map((tv) => {
    const { orientationOverride } = inPage.find((other) => isSameTv(other, tv)) ?? {}
    return withOrientationOverride(tv, orientationOverride)
  })
  const primaryTvKey = readPageSetting<TvKey | null>('primaryTvKey')
  const choices = {
    ...(primaryTvKey ? { primaryTvKey } : { primaryTvIp: readPageSetting<string | null>('primaryTvIp') }),
    autoReconnectEnabled: readPageSetting<boolean>('autoReconnectEnabled'),
  }
  await hostBridge.settings.updateTvPreferences(
    { selectedTVs: tvs, ...(onHost.length === 0 && choices) },
    onHost,
  )
}
