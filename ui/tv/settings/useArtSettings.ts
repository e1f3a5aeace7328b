import { useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import type { SlideshowStatus } from '../../../shared/bridge/tv'
import { hostBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'
import { isShuffled, settingsByName, slideshowIntervalMinutes } from './artSettingsAnswers'

/**
 * The art settings of a TV. `motionTimer` and `slideshowInterval` are in minutes. They are strings, like the values in
 * `settingOptions.ts`.
 */
interface ArtSettingsValues {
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
const defaultValues: ArtSettingsValues = {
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

const sliderPauseMs = 500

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

const orderOf = ({ shuffle }: ArtSettingsValues) => (shuffle ? 'shuffled' : 'sequential')

/**
 * The art settings of a TV. Call this only while there is a connection to the TV. The component needs a `key` that
 * changes with the TV. Otherwise, it would show settings of the previous TV.
 */
export function useArtSettings(tv: WindowTv, logTag = '[ArtSettings]') {
  const [values, setValues] = useState(defaultValues)
  const [isLoading, setLoading] = useState(true)
  const sliders = useRef(new Map<string, { timer: number; send: () => void }>())

  useEffect(() => {
    let isWanted = true
    const take = (told: Partial<ArtSettingsValues>) =>
      isWanted && setValues((current) => ({ ...current, ...told }))
    const load = async () => {
      setLoading(true)
      const { tvArtSettings } = hostBridge
      // Always asks the TV, because its remote control or a phone may have changed the settings a moment ago.
      const [settings, slideshow] = await Promise.allSettled([
        tvArtSettings.getArtmodeSettings(tv),
        tvArtSettings.getSlideshowStatus(tv),
      ])
      if (slideshow.status === 'fulfilled') take(parseSlideshowSettings(slideshow.value))
      else console.warn(`${logTag} Slideshow status unavailable`, slideshow.reason)
      // If the TV doesn't answer in time, the value is null.
      if (settings.status === 'fulfilled' && settings.value) take(parseReportedArtSettings(settings.value))
      else if (isWanted) {
        console.error(`${logTag} Error loading settings:`, settings)
        toast.error('Failed to load art settings')
      }
      if (isWanted) setLoading(false)
    }
    void load()
    return () => {
      isWanted = false
    }
  }, [tv, logTag])

  // A slider's value is sent after a short delay. If the panel closes before that, the value is sent at once.
  useEffect(() => {
    const waiting = sliders.current
    return () => {
      for (const { timer, send } of waiting.values()) {
        window.clearTimeout(timer)
        send()
      }
      waiting.clear()
    }
  }, [])

  const show = (change: Partial<ArtSettingsValues>) => setValues((current) => ({ ...current, ...change }))

  /**
   * Sends a slider's value once the user has stopped moving it. The window keeps showing this value, even if the TV
   * refuses it.
   */
  const slide = (change: Partial<ArtSettingsValues>, request: () => Promise<unknown>, failure: string) => {
    show(change)
    const [name] = Object.keys(change) as [string]
    const send = () => {
      sliders.current.delete(name)
      request().catch(() => toast.error(failure))
    }
    window.clearTimeout(sliders.current.get(name)?.timer)
    sliders.current.set(name, { send, timer: window.setTimeout(send, sliderPauseMs) })
  }

  const change = <Name extends keyof ArtSettingsValues>(
    name: Name,
    value: ArtSettingsValues[Name],
    request: () => Promise<unknown>,
    failure: string,
  ) => {
    const before = values[name]
    show({ [name]: value })
    request().catch(() => {
      // Shows the old value again, unless the user has chosen another one since.
      setValues((current) => (current[name] === value ? { ...current, [name]: before } : current))
      toast.error(failure)
    })
  }

  const host = hostBridge.tvArtSettings
  return {
    isLoading,
    values,
    setBrightness: (value: number) =>
      slide({ brightness: value }, () => host.setBrightness(tv, value), 'Failed to set brightness'),
    setColorTone: (value: number) =>
      slide({ colorTone: value }, () => host.setColorTemperature(tv, value), 'Failed to set color tone'),
    setMotionSensitivity: (value: string) =>
      change(
        'motionSensitivity',
        value,
        () => host.setMotionSensitivity(tv, value),
        'Failed to set motion sensitivity',
      ),
    setMotionTimer: (value: string) =>
      change('motionTimer', value, () => host.setMotionTimer(tv, value), 'Failed to set motion timer'),
    setNightMode: (value: boolean) =>
      change('nightMode', value, () => host.setBrightnessSensor(tv, value), 'Failed to set night mode'),
    setSlideshowOn: (value: boolean) =>
      change(
        'slideshowOn',
        value,
        () =>
          value
            ? host.setSlideshowStatus(tv, values.slideshowInterval, orderOf(values))
            : host.setSlideshowStatus(tv, '0', 'off'),
        'Failed to toggle slideshow',
      ),
    setSlideshowInterval: (value: string) =>
      change(
        'slideshowInterval',
        value,
        () => host.setSlideshowStatus(tv, value, orderOf(values)),
        'Failed to set slideshow duration',
      ),
    setShuffle: (shuffle: boolean) =>
      change(
        'shuffle',
        shuffle,
        () => host.setSlideshowStatus(tv, values.slideshowInterval, orderOf({ ...values, shuffle })),
        'Failed to set shuffle mode',
      ),
  }
}
