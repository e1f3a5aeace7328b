import { action, type Action } from 'easy-peasy'
import type { Orientation } from '../../shared/bridge/pictures'
import type { TvKey } from '../../shared/tvKeys'
import { jsonStorage } from '../window/jsonStorage'

/** A setting that is kept after a restart. It is written to the page's local storage before `set` returns. */
export interface Preference<T> {
  value: T
  set: Action<Preference<T>, T>
}

function preference<T>(key: string, otherwise: T): Preference<T> {
  return {
    value: jsonStorage.get(key, otherwise),
    set: action((state, value) => {
      jsonStorage.set(key, value)
      Object.assign(state, { value })
    }),
  }
}

export interface Preferences {
  /**
   * The orientation from the settings. Art is prepared for it if no TV is chosen, or if the TV's own orientation isn't
   * known.
   */
  orientationMode: Preference<Orientation>
  saveFolderPath: Preference<string | null>
  libraryMove: {
    /** The save folder to which the library is moving now, or null. */
    to: string | null
    setTo: Action<Preferences['libraryMove'], string | null>
  }
  primaryTvKey: Preference<TvKey | null>
  /** The TV to which the user last chose to send. */
  sendTargetTvKey: Preference<TvKey | null>
  autoReconnectEnabled: Preference<boolean>
  imageProcessing: {
    /** Whether copies of sent pictures are kept on this computer. */
    saveLocallyEnabled: boolean
    setSaveLocallyEnabled: Action<Preferences['imageProcessing'], boolean>
  }
}

export const createPreferencesState = (): Preferences => ({
  orientationMode: preference('orientation', 'landscape'),
  saveFolderPath: preference('saveFolderPath', null),
  libraryMove: {
    to: null,
    setTo: action((state, to) => void (state.to = to)),
  },
  primaryTvKey: preference('primaryTvKey', null),
  sendTargetTvKey: preference('sendTargetTvKey', null),
  autoReconnectEnabled: preference('autoReconnectEnabled', false),
  imageProcessing: {
    saveLocallyEnabled: jsonStorage.get('saveLocallyEnabled', true),
    setSaveLocallyEnabled: action((state, enabled) => {
      jsonStorage.set('saveLocallyEnabled', enabled)
      state.saveLocallyEnabled = enabled
    }),
  },
})
