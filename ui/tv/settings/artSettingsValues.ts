import type { SlideshowStatus } from '../../../shared/bridge/tv'
import { isShuffled, settingsByName, slideshowIntervalMinutes } from './artSettingsAnswers'

/**
 * The art settings of a TV. `motionTimer` and `slideshowInterval` are in minutes. They are strings, like the values in
 * `settingOptions.ts`.
 */
export interface ArtSettingsValues {
  brightness: number
  colorTone: number
  motionSensitivity: string
  motionTimer: string
  nightMode: boolean
  slideshowOn: boolean
  slideshowInterval: string
  shuffle: boolean
  hasSlideshow: boolean
}

/** Shown for settings that the TV doesn't report. */
export const defaultValues: ArtSettingsValues = {
  brightness: 5,
  colorTone: 0,
  motionSensitivity: '2',
  motionTimer: '0',
  nightMode: false,
  slideshowOn: false,
  slideshowInterval: '60',
  shuffle: true,
  hasSlideshow: true,
}

/** The values that a TV has reported. Those that are missing in its answer are missing here, too. */
export function parseReportedArtSettings(answer: unknown): Partial<ArtSettingsValues> {
  const settings = settingsByName(answer) ?? {}
  const has = (name: string) => settings[name] != null
  const number = (name: string, otherwise: number) => {
    const value = parseInt(String(settings[name]), 10)
    return Number.isNaN(value) ? otherwise : value
  }
  const text = (name: string) => String(settings[name])
  return {
    ...(has('brightness') && { brightness: number('brightness', defaultValues.brightness) }),
    ...(has('color_temperature') && { colorTone: number('color_temperature', defaultValues.colorTone) }),
    ...(has('motion_sensitivity') && { motionSensitivity: text('motion_sensitivity') }),
    ...(has('motion_timer') && {
      motionTimer: text('motion_timer') === 'off' ? '0' : text('motion_timer'),
    }),
    ...(has('brightness_sensor_setting') && { nightMode: text('brightness_sensor_setting') === 'on' }),
  }
}

export function parseSlideshowSettings(status: SlideshowStatus | null): Partial<ArtSettingsValues> {
  if (!status) return {}
  if (status.supported === false) return { hasSlideshow: false }
  const minutes = slideshowIntervalMinutes(status)
  return {
    hasSlideshow: true,
    slideshowOn: minutes !== null,
    ...(minutes !== null && { slideshowInterval: String(minutes) }),
    ...(status.type && { shuffle: isShuffled(status) }),
  }
}
