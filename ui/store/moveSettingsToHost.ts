import type { PicturePreferences, SavedTv } from '../../shared/bridge/settings'
import { isSameTv, type TvKey } from '../../shared/tvKeys'
import type { appStore } from '../appStore'
import { hostBridge } from '../bridge'
import { withOrientationOverride } from '../tv/tvOrientation'
import { jsonStorage } from '../window/jsonStorage'
import { normalizeSavedTvList, type WindowTv } from '../window/savedTvs'

/** The settings that earlier versions stored in the page's local storage. */
const keys = [
  'selectedTVs',
  'primaryTvKey',
  'primaryTvIp',
  'autoReconnectEnabled',
  'areTvOrientationsOnHost',
  'saveFolderPath',
  'orientation',
  'saveLocallyEnabled',
  'onboardingComplete',
] as const

const read = <T>(key: (typeof keys)[number]) => jsonStorage.get<T | undefined>(key, undefined)

/**
 * Moves settings of earlier versions from the page's local storage to the host, and shows them. If the host already has
 * TVs or a save folder, it keeps its own. If moving fails, the next start tries again.
 */
export async function moveSettingsToHost({ getActions }: Pick<typeof appStore, 'getActions'>): Promise<void> {
  if (keys.every((key) => read(key) === undefined)) return
  try {
    const { settings } = hostBridge
    const { tv, library } = await settings.get()
    // If this flag is true, the host already had the same TVs, with the orientations that the user had chosen.
    if (!read<boolean>('areTvOrientationsOnHost')) await moveTvs(tv.selectedTVs)
    const saveFolderPath = read<string | null>('saveFolderPath')
    if (saveFolderPath && !library.saveFolderPath) await settings.updateLibraryPreferences({ saveFolderPath })
    const { pictures } = await settings.updatePicturePreferences({
      orientationMode: read<PicturePreferences['orientationMode']>('orientation'),
      saveLocallyEnabled: read<boolean>('saveLocallyEnabled'),
    })
    getActions().orientationMode.set(pictures.orientationMode)
    getActions().saveLocallyEnabled.set(pictures.saveLocallyEnabled)
    for (const key of keys) jsonStorage.delete(key)
  } catch (error) {
    console.error('Failed to move the settings of an earlier version to the host:', error)
  }
}

async function moveTvs(onHost: SavedTv[]): Promise<void> {
  const inPage = normalizeSavedTvList(read<WindowTv[]>('selectedTVs'))
  if (inPage.length === 0) return
  const tvs = (onHost.length > 0 ? onHost : inPage).map((tv) => {
    const { orientationOverride } = inPage.find((other) => isSameTv(other, tv)) ?? {}
    return orientationOverride ? withOrientationOverride(tv, orientationOverride) : tv
  })
  const primaryTvKey = read<TvKey | null>('primaryTvKey')
  const choices = {
    ...(primaryTvKey ? { primaryTvKey } : { primaryTvIp: read<string | null>('primaryTvIp') }),
    autoReconnectEnabled: read<boolean>('autoReconnectEnabled'),
  }
  await hostBridge.settings.updateTvPreferences(
    { selectedTVs: tvs, ...(onHost.length === 0 && choices) },
    onHost,
  )
}
