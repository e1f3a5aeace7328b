import { useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import { hostBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'
import {
  defaultValues,
  parseReportedArtSettings,
  parseSlideshowSettings,
  type ArtSettingsValues,
} from './artSettingsValues'

const sliderPauseMs = 500

const slideshowOrderOf = ({ shuffle }: ArtSettingsValues) => (shuffle ? 'shuffled' : 'sequential')

/**
 * The art settings of a TV. Call this only while there is a connection to the TV. The component needs a `key` that
 * changes with the TV. Otherwise, it would show settings of the previous TV.
 */
export function useArtSettingsOfConnectedTv(tv: WindowTv, logTag = '[ArtSettings]') {
  const [values, setValues] = useState(defaultValues)
  const [isLoading, setLoading] = useState(true)
  const sendAfterPause = useSendAfterPause()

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

  const show = (change: Partial<ArtSettingsValues>) => setValues((current) => ({ ...current, ...change }))

  /**
   * Sends a slider's value once the user has stopped moving it. The window keeps showing this value, even if the TV
   * refuses it.
   */
  const changeBySlider = (
    name: 'brightness' | 'colorTone',
    value: number,
    request: () => Promise<unknown>,
    failure: string,
  ) => {
    show({ [name]: value })
    sendAfterPause(name, () => request().catch(() => toast.error(failure)))
  }

  const changeOrRevert = <Name extends keyof ArtSettingsValues>(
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
      changeBySlider('brightness', value, () => host.setBrightness(tv, value), 'Failed to set brightness'),
    setColorTone: (value: number) =>
      changeBySlider(
        'colorTone',
        value,
        () => host.setColorTemperature(tv, value),
        'Failed to set color tone',
      ),
    setMotionSensitivity: (value: string) =>
      changeOrRevert(
        'motionSensitivity',
        value,
        () => host.setMotionSensitivity(tv, value),
        'Failed to set motion sensitivity',
      ),
    setMotionTimer: (value: string) =>
      changeOrRevert(
        'motionTimer',
        value,
        () => host.setMotionTimer(tv, value),
        'Failed to set motion timer',
      ),
    setNightMode: (value: boolean) =>
      changeOrRevert(
        'nightMode',
        value,
        () => host.setBrightnessSensor(tv, value),
        'Failed to set night mode',
      ),
    setSlideshowOn: (value: boolean) =>
      changeOrRevert(
        'slideshowOn',
        value,
        () =>
          value
            ? host.setSlideshowStatus(tv, values.slideshowInterval, slideshowOrderOf(values))
            : host.setSlideshowStatus(tv, '0', 'off'),
        'Failed to toggle slideshow',
      ),
    /** Also starts the slideshow if it is off. */
    setSlideshowInterval: (value: string) =>
      changeOrRevert(
        'slideshowInterval',
        value,
        () => host.setSlideshowStatus(tv, value, slideshowOrderOf(values)),
        'Failed to set slideshow duration',
      ),
    /** Also starts the slideshow if it is off. */
    setShuffle: (shuffle: boolean) =>
      changeOrRevert(
        'shuffle',
        shuffle,
        () => host.setSlideshowStatus(tv, values.slideshowInterval, slideshowOrderOf({ ...values, shuffle })),
        'Failed to set shuffle mode',
      ),
  }
}

/**
 * Returns a function that sends a slider's value once the user has stopped moving the slider. If the component closes
 * before that, the value is sent at once.
 */
function useSendAfterPause() {
  const sliders = useRef(new Map<string, { timer: number; send: () => void }>())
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
  return (name: string, request: () => unknown) => {
    const send = () => {
      sliders.current.delete(name)
      request()
    }
    window.clearTimeout(sliders.current.get(name)?.timer)
    sliders.current.set(name, { send, timer: window.setTimeout(send, sliderPauseMs) })
  }
}
