import { action, type Action } from 'easy-peasy'
import type { Orientation } from '../../../shared/bridge/pictures'
import { jsonStorage } from '../jsonStorage'

/** A choice that outlives a start. Its key in the window's storage is written before `set` returns. */
export interface Preference<T> {
  value: T
  set: Action<Preference<T>, T>
}

export function preference<T>(key: string, otherwise: T): Preference<T> {
  return {
    value: jsonStorage.get(key, otherwise),
    set: action((state, value) => {
      jsonStorage.set(key, value)
      Object.assign(state, { value })
    }),
  }
}

export interface Preferences {
  /** How the user's art is prepared where no TV says otherwise. */
  orientationMode: Preference<Orientation>
  saveFolderPath: Preference<string | null>
  primaryTvIp: Preference<string | null>
  /** The TV that was last chosen to send to. */
  sendTargetTvIp: Preference<string | null>
  autoReconnectEnabled: Preference<boolean>
  imageProcessing: {
    /** Sends also keep a copy on disk. */
    saveLocallyEnabled: boolean
    setSaveLocallyEnabled: Action<Preferences['imageProcessing'], boolean>
  }
}

export const preferences = (): Preferences => ({
  orientationMode: preference('orientation', 'landscape'),
  saveFolderPath: preference('saveFolderPath', null),
  primaryTvIp: preference('primaryTvIp', null),
  sendTargetTvIp: preference('sendTargetTvIp', null),
  autoReconnectEnabled: preference('autoReconnectEnabled', false),
  imageProcessing: {
    saveLocallyEnabled: jsonStorage.get('saveLocallyEnabled', true),
    setSaveLocallyEnabled: action((state, enabled) => {
      jsonStorage.set('saveLocallyEnabled', enabled)
      state.saveLocallyEnabled = enabled
    }),
  },
})
