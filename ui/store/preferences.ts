import { action, thunk, type Action, type Thunk } from 'easy-peasy'
import toast from 'react-hot-toast'
import { pictureSettings, type PicturePreferences } from '../../shared/bridge/settings'
import type { TvKey } from '../../shared/tvKeys'
import { hostBridge } from '../bridge'
import { jsonStorage } from '../window/jsonStorage'
import { toUserMessage } from '../window/toUserMessage'

interface Preference<T> {
  value: T
  set: Action<Preference<T>, T>
}

/** A preference that the host stores. Its `set` only changes what the window shows. */
const hostPreference = <T>(value: T): Preference<T> => ({
  value,
  set: action((state, next) => void Object.assign(state, { value: next })),
})

/** A setting for all pictures that are sent or saved. */
interface PictureSetting<T> extends Preference<T> {
  /** Shows the new value and saves it on the host. If that fails, the old value is shown again. */
  save: Thunk<PictureSetting<T>, T, undefined, object, void>
}

type PictureSettings = { [Name in keyof PicturePreferences]: PictureSetting<PicturePreferences[Name]> }

function createPictureSetting(name: string, value: unknown): PictureSetting<unknown> {
  return {
    ...hostPreference(value),
    save: thunk((actions, next, { getState }) => {
      const before = getState().value
      actions.set(next)
      hostBridge.settings.updatePicturePreferences({ [name]: next }).catch((error: unknown) => {
        console.error(`Failed to save the setting ${name}:`, error)
        if (getState().value === next) actions.set(before)
        toast.error(toUserMessage(error), { id: 'setting-not-saved' })
      })
    }),
  }
}

function createPictureSettings(saved: PicturePreferences | null | undefined): PictureSettings {
  const names = Object.keys(pictureSettings) as (keyof PicturePreferences)[]
  const settings = names.map((name) => [
    name,
    createPictureSetting(name, saved?.[name] ?? pictureSettings[name][0]),
  ])
  return Object.fromEntries(settings) as PictureSettings
}

export interface Preferences extends PictureSettings {
  saveFolderPath: Preference<string | null>
  libraryMove: {
    /** The save folder to which the library is moving now, or null. */
    to: string | null
    setTo: Action<Preferences['libraryMove'], string | null>
  }
  primaryTvKey: Preference<TvKey | null>
  autoReconnectEnabled: Preference<boolean>
  /** The TV to which the user last chose to send. */
  sendTargetTvKey: Preference<TvKey | null>
}

export function createPreferencesState(): Preferences {
  const { tv, library, pictures } = window.hostValues?.savedSettings ?? {}
  return {
    ...createPictureSettings(pictures),
    saveFolderPath: hostPreference(library?.saveFolderPath ?? null),
    libraryMove: {
      to: null,
      setTo: action((state, to) => void (state.to = to)),
    },
    primaryTvKey: hostPreference(tv?.primaryTvKey ?? null),
    autoReconnectEnabled: hostPreference(tv?.autoReconnectEnabled ?? false),
    sendTargetTvKey: {
      value: jsonStorage.get('sendTargetTvKey', null),
      set: action((state, tvKey) => {
        jsonStorage.set('sendTargetTvKey', tvKey)
        state.value = tvKey
      }),
    },
  }
}
