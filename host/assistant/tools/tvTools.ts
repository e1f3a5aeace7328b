import type { SavedTv } from '../../../shared/bridge/settings'
import type { SlideshowMode, TvArtItem, TvRecord } from '../../../shared/bridge/tv'

import { hasCode } from '../../../shared/errorCodes'
import { uniqueTvArt } from '../../tv/art/artCategories'
import { normalizeArtModeStatusValue } from '../../tv/art/artModeState'
import type { Chat } from '../chat'
import type { ToolHandlers } from '../controlServer'
import { ToolError } from '../toolError'
import { adviceToConnect } from '../assistantTv'
import { connectTvAndReport } from './connectTvAndReport'
import { readAndRememberCurrentArt, OTHER_ART_CHOSEN, titleAndArtistOf } from './currentArt'
import { clampCount, type ToolContext } from './toolContext'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import { newWakeReason } from '../../tv/wakeReason'

/** The intervals in minutes that TVs accept for a slideshow. */
const slideshowDurations = [3, 15, 60, 720, 1440, 10080]

/** How long a TV may take to tell whether it is in Art Mode, in milliseconds. Older TVs never answer. */
const ART_MODE_MS = 1000

interface ListedTv {
  name: string
  model: string | null
  tvKey: TvKey
  primary: boolean
}

/** Compares dates first, because TVs give the id of a deleted piece to the next one. Not all TVs list dates. */
const newestFirst = (left: TvArtItem, right: TvArtItem) =>
  (right.image_date ?? '').localeCompare(left.image_date ?? '') ||
  right.content_id.localeCompare(left.content_id)

/** Tools that show the state of TVs and control them. */
export function tvTools(context: ToolContext): ToolHandlers {
  const { invoke, askWindow, tv, tvConnections, settings } = context

  /** `art_mode` and `current_art` are null if the TV isn't connected or doesn't answer. */
  const describeScreen = async (chat: Chat, on: TvRecord) => {
    const { orientation } = tvConnections.savedRecordOrGiven(on)
    const readArtMode = async () => tvConnections.to(on).settings.getArtmodeStatusOrLastKnown(ART_MODE_MS)
    const [artMode, currentArt] = await Promise.all([
      readArtMode().catch(() => null),
      readAndRememberCurrentArt(context, chat, on),
    ])
    return {
      orientation: orientation ?? settings.usualOrientation(),
      art_mode: normalizeArtModeStatusValue(artMode),
      current_art: currentArt,
    }
  }

  return {
    async get_tv_status(_args, chat) {
      const on = await tv.switchToWindowTvUnlessChosen(chat)
      if (!on || !(await tv.isConnectedAndAnswering(on))) {
        return {
          connected: false,
          ...(on && { tv_name: tvNameOf(on) }),
          state: tv.stateOf(on),
          note: `Not connected. ${adviceToConnect(on)}.`,
        }
      }
      const [screen, slideshow] = await Promise.all([
        describeScreen(chat, on),
        invoke('tvArtSettings.getSlideshowStatus', on).catch(() => null),
      ])
      return {
        connected: true,
        tv_name: tvNameOf(on),
        ...screen,
        slideshow: slideshow && {
          minutes: slideshow.value ?? null,
          type: slideshow.type ?? null,
        },
      }
    },

    async list_tvs(_args, chat) {
      const own = await tv.switchToWindowTvUnlessChosen(chat)
      const { tvs } = await askWindow<{ tvs: ListedTv[] }>('listTvs')
      const connectedKey = own && tvConnections.isConnected(own) ? tvConnections.keyOf(own) : null
      const screens = await Promise.all(
        tvs.map(({ tvKey }) => describeScreen(chat, { ip: '', deviceKey: tvKey })),
      )
      return {
        tvs: tvs.map((one, index) => ({
          name: one.name,
          model: one.model,
          primary: Boolean(one.primary),
          connected: one.tvKey === connectedKey,
          ...screens[index],
        })),
        ...(tvs.length === 0 && { note: 'No TVs saved yet. The person adds one in Orvella (My TVs, +).' }),
      }
    },

    // Some assistants pass `name`, because list_tvs calls it so. If it was ignored, the primary TV would be connected.
    async connect_tv({ name, tv_name = name }, chat) {
      const wanted = await chat.tvKeyQueue.run(async () => {
        // If the TV can't be found or connected, the chat's next calls must not go to its previous TV.
        chat.chooseTv(null)
        const found = await askWindow<SavedTv>('findTv', { name: tv_name })
        chat.chooseTv(tvKeyOf(found))
        return found
      })
      return connectTvAndReport(context, wanted)
    },

    async disconnect_tv(_args, chat) {
      const before = tv.tvOfChatOrWindow(chat)
      // The connection stays open, because the window and other chats use it too.
      await chat.tvKeyQueue.run(() => chat.chooseTv(null))
      const own = await before
      return own && ['authorized', 'awaiting_authorization', 'connecting'].includes(tv.stateOf(own))
        ? { disconnected: true, tv_name: tvNameOf(own) }
        : { disconnected: true, note: 'No TV was connected.' }
    },

    async list_tv_art({ limit, skip }, chat) {
      const on = await tv.connectTvOfChat(chat, null)
      const art = await invoke('tvArt.getArtList', on)
      const own = uniqueTvArt(art)
        .filter(({ content_id }) => String(content_id).startsWith('MY'))
        .sort(newestFirst)
      const start = Math.max(Math.floor(Number(skip)) || 0, 0)
      const listed = own.slice(start, start + clampCount(limit, 100, 20))
      for (const { content_id, image_date } of listed) chat.rememberPieceVersion(on, content_id, image_date)
      return {
        tv_name: tvNameOf(on),
        total: own.length,
        artworks: listed.map((piece) => ({ content_id: piece.content_id, ...titleAndArtistOf(piece) })),
      }
    },

    async show_tv_art({ content_id }, chat) {
      if (!content_id) throw new ToolError('Pass the content_id of an artwork from list_tv_art.')
      const claim = context.artChoices.begin()
      const on = await tv.connectTvOfChat(chat, newWakeReason('a person asks an AI app to show art'))
      const contentId = String(content_id)
      const version = chat.pieceVersionOf(on, contentId)
      const replaced = await readAndRememberCurrentArt(context, chat, on)
      const tv_name = tvNameOf(on)
      if (!claim(tvConnections.to(on).getLastTvKey())) return { shown: null, tv_name, note: OTHER_ART_CHOSEN }
      await invoke('tvArt.selectImage', on, contentId, null, true, version).catch((error: unknown) => {
        if (!hasCode(error, 'TV_REFUSED', 'PIECE_GONE')) throw error
        throw new ToolError(`${contentId} isn't on the TV any more. See list_tv_art for what is there.`)
      })
      return { shown: content_id, tv_name, replaced_art: replaced }
    },

    async set_slideshow({ minutes, shuffle }, chat) {
      const on = await tv.connectTvOfChat(chat, newWakeReason('a person asks an AI app to set its slideshow'))
      const setSlideshowOrThrow = async (duration: string, order: SlideshowMode) => {
        const answer = await invoke('tvArtSettings.setSlideshowStatus', on, duration, order)
        // Some TVs carry out the request without answering. A TV without power doesn't answer either, so this checks
        // whether the TV still responds.
        if (!answer && !(await tv.isConnectedAndAnswering(on))) {
          throw new ToolError(`${tvNameOf(on)} doesn't answer. Make sure it's on, then try again.`)
        }
      }
      const wanted = Number(minutes) || 0
      if (wanted <= 0) {
        await setSlideshowOrThrow('0', 'off')
        return { slideshow: 'off', tv_name: tvNameOf(on) }
      }
      const snapped = nearestDuration(wanted)
      await setSlideshowOrThrow(String(snapped), shuffle === false ? 'sequential' : 'shuffled')
      return { slideshow: 'on', minutes: snapped, shuffle: shuffle !== false, tv_name: tvNameOf(on) }
    },
  }
}

/** The accepted interval that is nearest to `minutes`. If two are equally near, returns the shorter one. */
const nearestDuration = (minutes: number): number =>
  slideshowDurations.reduce((best, one) => (Math.abs(one - minutes) < Math.abs(best - minutes) ? one : best))
