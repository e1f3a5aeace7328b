import { useEffect, useMemo, useState } from 'react'
import type { MatSettings } from '../../../../shared/bridge/pictures'
import type { MatPreferences, MatPreset } from '../../../../shared/bridge/settings'
import { SerialQueue } from '../../../../shared/serialQueue'
import { hostBridge } from '../../../bridge'
import { presetWithChange, createPreset, type PresetChange } from './matPresets'

type KnownPreferences = Pick<MatPreferences, 'presets' | 'defaultPresetId' | 'alwaysApply'>

const DEFAULT_MAT_PREFERENCES: KnownPreferences = {
  presets: [],
  defaultPresetId: null,
  alwaysApply: false,
}

/** Changes run one after another, so that each starts from the stored result of the previous one. */
const changes = new SerialQueue()

/** The user's saved mats, and functions that change them. If a change can't be stored, the error is only logged. */
export function useMatPreferences() {
  const [preferences, setPreferences] = useState<KnownPreferences>(DEFAULT_MAT_PREFERENCES)
  const [loaded, setLoaded] = useState(false)

  useEffect(() => {
    let isCurrent = true
    void hostBridge.settings
      .get()
      .then(({ mat }) => isCurrent && setPreferences(mat ?? DEFAULT_MAT_PREFERENCES))
      .catch((error: unknown) => console.warn('Failed to read the saved mats:', error))
      .finally(() => isCurrent && setLoaded(true))
    return () => {
      isCurrent = false
    }
  }, [])

  const operations = useMemo(() => {
    /** Reads the stored presets before each change, because the host replaces the whole list. */
    const change = (patchFor: (stored: KnownPreferences) => Partial<MatPreferences>) =>
      changes.run(async () => {
        try {
          const stored = (await hostBridge.settings.get()).mat ?? DEFAULT_MAT_PREFERENCES
          const { mat } = await hostBridge.settings.updateMatPreferences(patchFor(stored))
          setPreferences(mat ?? DEFAULT_MAT_PREFERENCES)
          return true
        } catch (error) {
          console.error('Failed to save the mats:', error)
          return false
        }
      })

    return {
      /** Stores a new preset. Returns null if that fails. */
      async savePreset(name: string, settings: MatSettings): Promise<MatPreset | null> {
        const preset = createPreset(name, settings)
        const isSaved = await change(({ presets }) => ({ presets: [...presets, preset] }))
        return isSaved ? preset : null
      },
      updatePreset: (id: string, changed: PresetChange) =>
        change(({ presets }) => ({
          presets: presets.map((preset) => (preset.id === id ? presetWithChange(preset, changed) : preset)),
        })),
      deletePreset: (id: string) =>
        change(({ presets }) => ({ presets: presets.filter((preset) => preset.id !== id) })),
      /**
       * Makes a preset the default mat. If the preset already is the default mat, the user has no default mat
       * afterwards.
       */
      setDefault: (id: string) =>
        change(({ defaultPresetId, alwaysApply }) =>
          defaultPresetId === id
            ? { defaultPresetId: null, alwaysApply }
            : { defaultPresetId: id, alwaysApply: true },
        ),
    }
  }, [])

  return { ...preferences, loaded, ...operations }
}
