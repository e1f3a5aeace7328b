import type { ArtmodeSettings, SlideshowStatus, TvAnswer } from '../../../shared/bridge/tv'
import type { ArtRequest } from '../connection/messages/sentRequests'
import type { NoAnswer } from '../connection/messages/tvMessage'
import { LEGACY_PROBE_TIMEOUT_MS } from '../timeLimits'
import { isTvRefusal } from '../tvRefusals'

/**
 * Which form of art requests a TV accepts: "new", or "legacy" for older TVs. Null while this is unknown. Only a TV that
 * refuses to read a setting in the new form counts as older. Other failures prove nothing, because newer TVs also
 * refuse invalid values, and sometimes don't answer.
 */
export interface ArtCapabilities {
  slideshow: 'new' | 'legacy' | 'unsupported' | null
  artmodeSettings: 'new' | 'legacy' | null
  /** Settings that an older TV has refused or never answered. They aren't requested again. */
  skippedSettings: Set<string>
  /** Settings that an older TV has answered. If it is silent later, it is only busy, for example with a picture. */
  answeredSettings: Set<string>
}

export interface ArtCapabilityContext {
  capabilities: ArtCapabilities
  send(request: ArtRequest, answerEvents: readonly string[], timeoutMs?: number): Promise<TvAnswer | NoAnswer>
  nextRequestId(): string
  legacyTimeoutMs?: number
}

export interface SlideshowFields {
  /** How many minutes each piece is shown, or "off" to stop the slideshow. */
  value: string
  type: 'slideshow' | 'shuffleslideshow'
  category_id: string
}

export const SLIDESHOW_UNSUPPORTED_MESSAGE = "Slideshow isn't supported on this TV."

/**
 * The requests that read the settings of older TVs. `item` is the name that newer TVs use for the setting. Callers get
 * the settings of older TVs under these names, too.
 */
const LEGACY_SETTINGS = [
  { item: 'brightness', request: 'get_brightness' },
  { item: 'color_temperature', request: 'get_color_temperature' },
  { item: 'motion_timer', request: 'get_motion_timer' },
  { item: 'motion_sensitivity', request: 'get_motion_sensitivity' },
  { item: 'brightness_sensor_setting', request: 'get_brightness_sensor_setting' },
] as const

export const createEmptyArtCapabilities = (): ArtCapabilities => ({
  slideshow: null,
  artmodeSettings: null,
  skippedSettings: new Set(),
  answeredSettings: new Set(),
})

/** Describes the capabilities for error reports. These are JSON, so they get an array in place of the `Set`. */
export const summarizeArtCapabilities = ({
  slideshow,
  artmodeSettings,
  skippedSettings,
}: ArtCapabilities) => ({ slideshow, artmodeSettings, skippedSettings: [...skippedSettings] })

/** Returns `{ supported: false }` if the TV has no slideshow. */
export async function getSlideshowStatus(context: ArtCapabilityContext): Promise<SlideshowStatus | NoAnswer> {
  const { capabilities } = context
  if (capabilities.slideshow === 'unsupported') return { supported: false }
  if (capabilities.slideshow === 'legacy') return probeLegacySlideshow(context)
  try {
    const answer = await ask(context, 'get_slideshow_status', {}, [
      'get_slideshow_status',
      'slideshow_status',
    ])
    if (answer) capabilities.slideshow = 'new'
    return answer
  } catch (refusal) {
    if (!isTvRefusal(refusal) || capabilities.slideshow === 'new') throw refusal
    const legacy = await probeLegacySlideshow(context)
    if (!legacy) throw refusal
    return legacy
  }
}

async function probeLegacySlideshow(context: ArtCapabilityContext): Promise<SlideshowStatus | NoAnswer> {
  try {
    const events = ['get_auto_rotation_status', 'auto_rotation_status']
    const answer = await ask(context, 'get_auto_rotation_status', {}, events, legacyTimeout(context))
    if (answer) context.capabilities.slideshow = 'legacy'
    return answer
  } catch (refusal) {
    if (!isTvRefusal(refusal)) throw refusal
    context.capabilities.slideshow = 'unsupported'
    return { supported: false }
  }
}

/** Throws if the TV has no slideshow. */
export async function setSlideshowStatus(
  context: ArtCapabilityContext & { fields: SlideshowFields },
): Promise<TvAnswer | NoAnswer> {
  const { capabilities, fields } = context
  const write = (name: string, answerEvent: string) => ask(context, name, { ...fields }, [name, answerEvent])
  const writeLegacy = () => write('set_auto_rotation_status', 'auto_rotation_changed')

  if (capabilities.slideshow === 'unsupported') throw new Error(SLIDESHOW_UNSUPPORTED_MESSAGE)
  if (capabilities.slideshow === 'legacy') return writeLegacy()
  try {
    return await write('set_slideshow_status', 'set_auto_rotation_status')
  } catch (refusal) {
    if (!isTvRefusal(refusal) || capabilities.slideshow === 'new') throw refusal
    await getSlideshowStatus(context).catch(() => {})
    const learned = capabilities.slideshow as ArtCapabilities['slideshow']
    if (learned === 'legacy') return writeLegacy()
    throw learned === 'unsupported' ? new Error(SLIDESHOW_UNSUPPORTED_MESSAGE) : refusal
  }
}

/** The answer lacks settings that an older TV has refused or never answered on this connection. */
export async function getArtmodeSettings(
  context: ArtCapabilityContext & { settingName?: string },
): Promise<ArtmodeSettings | NoAnswer> {
  const { capabilities, settingName } = context
  let refusal: Error | null = null
  if (capabilities.artmodeSettings !== 'legacy') {
    try {
      const fields = settingName ? { setting: settingName } : {}
      const events = ['get_artmode_settings', 'artmode_settings']
      const answer = await ask(context, 'get_artmode_settings', fields, events)
      if (answer) capabilities.artmodeSettings = 'new'
      return answer
    } catch (error) {
      if (!isTvRefusal(error) || capabilities.artmodeSettings === 'new') throw error
      refusal = error
    }
  }
  const data = await getLegacySettings(context)
  if (!data) return null
  if (data.length > 0) capabilities.artmodeSettings = 'legacy'
  else if (refusal) throw refusal
  return { data, legacy: true }
}

/**
 * Reads the settings at the same time, so that several unanswered requests take only one timeout. Null if the TV is too
 * busy to answer.
 */
async function getLegacySettings(context: ArtCapabilityContext & { settingName?: string }) {
  const { capabilities, settingName } = context
  const wanted = LEGACY_SETTINGS.filter(
    ({ item }) => !capabilities.skippedSettings.has(item) && (!settingName || item === settingName),
  )
  let isBusy = false
  const read = await Promise.all(
    wanted.map(async ({ item, request }) => {
      const answer = await ask(context, request, {}, [request], legacyTimeout(context)).catch(
        (error: unknown) => {
          if (!isTvRefusal(error)) throw error
          return {} as TvAnswer
        },
      )
      const value = answer?.value ?? answer?.status
      if (value != null) {
        capabilities.answeredSettings.add(item)
        return [{ item, value: String(value) }]
      }
      if (!answer && capabilities.answeredSettings.has(item)) isBusy = true
      else capabilities.skippedSettings.add(item)
      return []
    }),
  )
  return isBusy ? null : read.flat()
}

const legacyTimeout = (context: ArtCapabilityContext) => context.legacyTimeoutMs ?? LEGACY_PROBE_TIMEOUT_MS

function ask(
  context: ArtCapabilityContext,
  request: string,
  fields: Record<string, unknown>,
  answerEvents: readonly string[],
  timeoutMs?: number,
): Promise<TvAnswer | NoAnswer> {
  const id = context.nextRequestId()
  return context.send({ request, ...fields, id, request_id: id }, answerEvents, timeoutMs)
}
