import type { Orientation } from '../../../shared/bridge/pictures'
import type {
  ArtmodeSettings,
  ArtmodeStatus,
  SlideshowMode,
  SlideshowStatus,
  TvAnswer,
} from '../../../shared/bridge/tv'
import { stringOrNull } from '../../../shared/jsonObject'
import { messageOf } from '../../../shared/messageOf'
import {
  getArtmodeSettings,
  getSlideshowStatus,
  setSlideshowStatus,
  type ArtCapabilityContext,
  type SlideshowFields,
} from './artCapabilities'
import type { ArtModeState } from './artModeState'
import type { NoAnswer } from '../connection/messages/tvMessage'
import type { ConnectionRecorder } from '../connection/diagnostics/connectionRecorder'
import type { TvTimeLimits } from '../timeLimits'
import { isTvRefusal } from '../tvRefusals'
import type { ArtInterfaceInfo } from './artInterfaceInfo'
import type { SettingRequests } from './settingRequests'

export interface ArtSettingsContext {
  requests: SettingRequests
  tvIp(): string | null
  artInterface(): ArtInterfaceInfo
  artMode: ArtModeState
  recorder: Pick<ConnectionRecorder, 'recordSlideshow'>
  limits: TvTimeLimits
  now(): number
}

const OWN_PHOTOS = 'MY-C0002'

/** What a TV's settings were at one moment. A part that the TV didn't send is null. */
export interface ArtSettingsSnapshot {
  artmodeSettings: ArtmodeSettings | null
  slideshowStatus: SlideshowStatus | null
  timestamp: number
}

/** Reads and changes a TV's slideshow and Art Mode settings. */
export class ArtSettings {
  /** The settings that were read when the connection began, for error reports. Later changes aren't included. */
  whenConnected: ArtSettingsSnapshot | null = null

  constructor(private readonly context: ArtSettingsContext) {}

  /** Returns `{ supported: false }` if the TV has no slideshow. */
  getSlideshowStatus(): Promise<SlideshowStatus | NoAnswer> {
    return getSlideshowStatus(this.slideshowCapabilityContext('get-slideshow-status'))
  }

  /**
   * Starts, changes or stops the slideshow. Without `newCategoryId`, it keeps its category, or shows the user's own
   * photos if the TV doesn't tell the category. Throws if the TV has no slideshow.
   */
  async setSlideshowStatus(
    minutesOrOff: string | number,
    mode: SlideshowMode,
    newCategoryId?: string | null,
  ): Promise<TvAnswer | NoAnswer> {
    const context = this.slideshowCapabilityContext('set-slideshow-status')
    const fields = slideshowFields(minutesOrOff, mode, newCategoryId || (await this.slideshowCategory()))
    this.context.recorder.recordSlideshow({
      action: 'set-slideshow-status',
      phase: 'requested',
      request: fields,
      requestedMode: mode,
      requestedDuration: minutesOrOff,
      providedCategory: newCategoryId ?? null,
      fallbackCategoryUsed: !newCategoryId,
    })
    return setSlideshowStatus({ ...context, fields })
  }

  /**
   * TVs pause their slideshow when they are told to show a piece. Call this before such a request, and the returned
   * function after it, to start the slideshow again. The returned function does nothing if the slideshow was off, or if
   * it was changed meanwhile.
   */
  async prepareSlideshowRestart(): Promise<() => Promise<unknown>> {
    const settings = this.forDelayedChanges()
    const { value, type, category_id: category } = (await this.getSlideshowStatus().catch(() => null)) ?? {}
    if (!value || value === 'off') return async () => {}
    const mode = type === 'shuffleslideshow' ? 'shuffled' : 'sequential'
    return () => settings.setSlideshowStatus(value, mode, stringOrNull(category))
  }

  /**
   * The category that the slideshow shows now. It is sent again with each new interval or order, so that the category
   * stays the same.
   */
  private async slideshowCategory(): Promise<string | null> {
    const status = await this.getSlideshowStatus().catch(() => null)
    return stringOrNull(status?.category_id)
  }

  /** Without `settingName`, reads all settings. Those that an older TV has refused or never answered are missing. */
  getArtmodeSettings(settingName?: string): Promise<ArtmodeSettings | NoAnswer> {
    return getArtmodeSettings({ ...this.artCapabilityContext(), settingName })
  }

  /**
   * Asks whether the TV is in Art Mode. If it doesn't answer in time, returns what it has last reported, or null.
   * Throws if the TV refuses the request or isn't connected.
   */
  async getArtmodeStatusOrLastKnown(timeoutMs?: number): Promise<ArtmodeStatus | null> {
    const events = ['get_artmode_status', 'artmode_status']
    const answer = await this.context.requests.ask('get_artmode_status', {}, events, timeoutMs)
    if (answer) return answer
    const known = this.context.artMode.lastKnown
    return known && { value: known.value, cached: true, updatedAt: known.updatedAt }
  }

  async getCurrentRotation(): Promise<Orientation | null> {
    const answer = await this.context.requests.ask('get_current_rotation', {}, ['get_current_rotation'])
    const rotation = Number(answer?.current_rotation_status)
    return rotation === 1 ? 'landscape' : rotation === 2 ? 'portrait' : null
  }

  /**
   * Returns a copy of this object for changes that have to wait. The copy skips each change of a setting that has been
   * changed through the original since the copy was made.
   */
  forDelayedChanges(): ArtSettings {
    return new ArtSettings({ ...this.context, requests: this.context.requests.forDelayedChanges() })
  }

  setBrightness = (value: number) => this.changeSetting('set_brightness', value)
  setColorTemperature = (value: number) => this.changeSetting('set_color_temperature', value)
  setMotionSensitivity = (value: string | number) =>
    this.changeSetting('set_motion_sensitivity', String(value), 'motion_sensitivity')
  /** TVs report a motion timer of 0 minutes as "off". Some may accept only this word, so it is sent if they refuse 0. */
  setMotionTimer = async (value: string | number) => {
    const set = (minutes: string) => this.changeSetting('set_motion_timer', minutes, 'motion_timer')
    try {
      return await set(String(value))
    } catch (error) {
      if (String(value) !== '0' || !isTvRefusal(error)) throw error
      return set('off')
    }
  }

  setBrightnessSensor = (enabled: boolean) =>
    this.changeSetting('set_brightness_sensor_setting', enabled ? 'on' : 'off', 'brightness_sensor_setting')

  private changeSetting(
    name: string,
    value: string | number,
    ...otherAnswerEvents: string[]
  ): Promise<TvAnswer | NoAnswer> {
    return this.context.requests.ask(name, { value }, [name, ...otherAnswerEvents])
  }

  /**
   * Reads the settings for `whenConnected`. This also finds out which requests the TV accepts, so that the settings
   * screen doesn't have to wait for requests that an older TV never answers.
   */
  async readAndKeepForReports(): Promise<void> {
    const [settings, slideshow] = await Promise.allSettled([
      this.getArtmodeSettings(),
      this.getSlideshowStatus(),
    ])
    for (const read of [settings, slideshow]) {
      if (read.status === 'rejected')
        console.warn(`[Simple] Art settings of ${this.context.tvIp()}: ${messageOf(read.reason)}`)
    }
    if (settings.status === 'rejected') return
    this.whenConnected = {
      artmodeSettings: settings.value,
      slideshowStatus: slideshow.status === 'fulfilled' ? slideshow.value : null,
      timestamp: this.context.now(),
    }
  }

  private artCapabilityContext(): ArtCapabilityContext {
    const { artInterface, requests, limits } = this.context
    return {
      capabilities: artInterface().capabilities,
      send: requests.sendAndWaitForAnswer.bind(requests),
      nextRequestId: () => requests.generateRequestId(),
      legacyTimeoutMs: limits.legacyAnswer,
    }
  }

  private slideshowCapabilityContext(action: string): ArtCapabilityContext {
    const context = this.artCapabilityContext()
    return {
      ...context,
      send: async (request, answerEvents, timeoutMs) => {
        const requestId = request.id
        const record = (phase: string, details: object) =>
          this.context.recorder.recordSlideshow({ action, phase, requestId, ...details })
        record('request', { request })
        try {
          const response = await context.send(request, answerEvents, timeoutMs)
          record(response ? 'response' : 'no-response', { response })
          return response
        } catch (error) {
          record('error', { error: messageOf(error) })
          throw error
        }
      },
    }
  }
}

/**
 * The fields of a slideshow request. The value "off" stops the slideshow. TVs know only two orders: listed or shuffled.
 * Without a category, the slideshow shows the user's own photos.
 */
export function slideshowFields(
  minutesOrOff: string | number,
  mode: string,
  category?: string | null,
): SlideshowFields {
  const minutes = String(minutesOrOff)
  const stops = /^off$/i.test(mode) || /^(0|off)$/i.test(minutes)
  const isShuffled = /^(shuffled|shuffleslideshow)$/i.test(mode)
  return {
    value: stops ? 'off' : minutes,
    type: isShuffled ? 'shuffleslideshow' : 'slideshow',
    category_id: category || OWN_PHOTOS,
  }
}
