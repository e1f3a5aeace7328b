import { useEffect, useRef, useState } from 'react'
import type { ArtmodeStatus, SlideshowStatus } from '../../../shared/bridge/tv'
import { hostBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'
import { settingsByName } from '../settings/artSettingsAnswers'

const askEveryMs = 30_000
/**
 * After the settings dialog has closed, the TV is asked for its settings with this delay, because the dialog still
 * sends its last changes while it closes.
 */
const afterSettingsMs = 500

/** What the inspector shows about a TV. Fields are null while their value isn't known. */
export interface TvStatus {
  artmodeStatus: ArtmodeStatus | null
  artmodeSettings: ReturnType<typeof settingsByName>
  slideshowStatus: SlideshowStatus | null
}

export function useTvStatusFeed(
  tv: WindowTv,
  { isUsable, areSettingsOpen }: { isUsable: boolean; areSettingsOpen: boolean },
): TvStatus {
  const [artmodeStatus, setArtmodeStatus] = useState<ArtmodeStatus | null>(null)
  const [artmodeSettings, setArtmodeSettings] = useState<TvStatus['artmodeSettings']>(null)
  const [slideshowStatus, setSlideshowStatus] = useState<SlideshowStatus | null>(null)
  const ask = useRef(() => {})

  useEffect(() => {
    if (!isUsable) return
    const { tvArtSettings } = hostBridge
    let isOpen = true
    let hasSlideshow = true
    // If a TV doesn't answer, for example because it is receiving a picture, its last answer stays visible.
    const read = async <Answer>(answering: Promise<Answer | null>, show: (answer: Answer) => void) => {
      const answer = await answering.catch((error: unknown) => {
        console.warn('[TvScreen] No answer about the status:', error)
        return null
      })
      if (isOpen && answer !== null) show(answer)
    }
    ask.current = () => {
      if (document.hidden) return
      void read(tvArtSettings.getArtmodeStatus(tv), setArtmodeStatus)
      void read(tvArtSettings.getArtmodeSettings(tv), (settings) =>
        setArtmodeSettings(settingsByName(settings)),
      )
      if (!hasSlideshow) return
      void read(tvArtSettings.getSlideshowStatus(tv), (status) => {
        setSlideshowStatus(status)
        hasSlideshow = status.supported !== false
      })
    }
    ask.current()
    const timer = window.setInterval(() => ask.current(), askEveryMs)
    const listening = new AbortController()
    document.addEventListener('visibilitychange', () => ask.current(), listening)
    const stopListening = tvArtSettings.onArtmodeStatusChange(({ tvIp, value, updatedAt }) => {
      if (tvIp === tv.ip) setArtmodeStatus({ value, cached: true, updatedAt: updatedAt || Date.now() })
    })
    return () => {
      isOpen = false
      ask.current = () => {}
      stopListening()
      listening.abort()
      window.clearInterval(timer)
      setArtmodeStatus(null)
      setArtmodeSettings(null)
      setSlideshowStatus(null)
    }
  }, [tv, isUsable])

  useEffect(() => {
    if (!areSettingsOpen) return
    return () => void window.setTimeout(() => ask.current(), afterSettingsMs)
  }, [areSettingsOpen])

  return { artmodeStatus, artmodeSettings, slideshowStatus }
}
