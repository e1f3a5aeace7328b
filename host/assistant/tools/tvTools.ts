import { setTimeout } from 'node:timers/promises'
import type { SavedTv } from '../../../shared/bridge/settings'
import { messageOf } from '../../../shared/messageOf'
import { getTvDisplayName, isSameTv } from '../../tv/identity'
import type { ToolHandlers } from '../controlServer'
import { ToolError } from '../toolError'
import { limited, type ToolContext } from './context'

const CONNECT_WAIT_MS = 20_000
const CONNECT_POLL_MS = 500

/** Minutes that TVs accept. */
const slideshowDurations = [3, 15, 60, 720, 1440, 10080]

interface ListedTv {
  name: string
  model: string | null
  ip: string
  primary: boolean
}

/** What assistants see of TVs, and do with them. */
export function tvTools(context: ToolContext): ToolHandlers {
  const { invoke, askRenderer, tv } = context
  const getStatus = () => invoke('tvConnection.getStatus')
  /** By the ids that list_tv_art has answered: the date that says which piece is meant. Ids repeat on every TV. */
  const listedVersions = new Map<string, string | null>()
  const pieceKey = ({ ip, deviceKey }: SavedTv, contentId: unknown) =>
    `${deviceKey ?? ip} ${String(contentId)}`

  return {
    async get_tv_status() {
      const notConnected = async () => {
        const { state } = await getStatus().catch(() => ({ state: null }))
        return {
          connected: false,
          state: state && state !== 'authorized' ? state : 'disconnected',
          note: "Not connected. Use connect_tv to connect to the person's TV.",
        }
      }
      const read = () =>
        tv.use(async (connection, { ip }) => {
          connection()
          const orNull = () => null
          const [status, artMode, art, slideshow] = await Promise.all([
            getStatus(),
            invoke('tvArtSettings.getArtmodeStatus').catch(orNull),
            invoke('tvArt.getCurrentArt').catch(orNull),
            invoke('tvArtSettings.getSlideshowStatus').catch(orNull),
          ])
          const { display_title, title } = (art ?? {}) as { display_title?: string; title?: string }
          return {
            connected: true,
            tv_name: status.tvName ?? ip,
            art_mode: (artMode as { value?: unknown } | null)?.value ?? artMode ?? null,
            current_art: art && { content_id: art.content_id ?? null, title: display_title || title || null },
            slideshow: slideshow && {
              minutes: (slideshow as { value?: unknown }).value ?? null,
              type: (slideshow as { type?: unknown }).type ?? null,
            },
          }
        })
      return read().catch((error: unknown) => {
        if (error instanceof ToolError) return notConnected()
        throw error
      })
    },

    async list_tvs() {
      const [{ tvs }, { state, ip }] = await Promise.all([
        askRenderer<{ tvs: ListedTv[] }>('listTvs'),
        getStatus(),
      ])
      return {
        tvs: tvs.map((one) => ({
          name: one.name,
          model: one.model,
          primary: Boolean(one.primary),
          connected: state === 'authorized' && one.ip === ip,
        })),
        ...(tvs.length === 0 && { note: 'No TVs saved yet. The person adds one in Orvella (My TVs, +).' }),
      }
    },

    async connect_tv({ tv_name }) {
      const wanted = await askRenderer<SavedTv>('findTv', { name: tv_name })
      tv.choose(wanted)
      const label = getTvDisplayName(wanted)
      const isOnTv = () => isSameTv(tv.connection?.currentTv, wanted)
      if (isOnTv() && tv.connection?.connectionState === 'authorized') {
        // A TV that has lost its power says no goodbye.
        if (await invoke('tvArt.getCurrentArt').catch(() => null)) {
          return { connected: true, tv_name: label, already_connected: true }
        }
        if (isOnTv()) await invoke('tvConnection.disconnect')
      }

      const connect = () =>
        invoke('tvConnection.connect', wanted).catch((error: unknown) => {
          const reason = messageOf(error)
          const isUnreachable =
            (error instanceof Error && error.name === 'TvUnreachableError') || /not reachable/i.test(reason)
          throw new ToolError(
            isUnreachable
              ? `Couldn't reach ${label}. Make sure the TV is on, on the same network as this computer and not asleep, then try again.`
              : `Couldn't connect to ${label}: ${reason}`,
          )
        })

      const reach = async () => {
        await connect()
        let state = tv.connection?.connectionState
        let hasAsked = false
        let hasAskedAgain = false
        for (let waited = 0; waited <= CONNECT_WAIT_MS; waited += CONNECT_POLL_MS) {
          state = tv.connection?.connectionState
          if (state === 'authorized' && isOnTv()) return { connected: true, tv_name: label }
          hasAsked ||= state === 'awaiting_authorization'
          if (!state || state === 'error' || state === 'disconnected') {
            // The TV may have been asking for a while already. Its question has run out then, and a new one helps.
            if (!hasAsked || hasAskedAgain || tv.connection?.hasRefused(wanted)) break
            hasAskedAgain = true
            await connect()
          }
          await setTimeout(CONNECT_POLL_MS)
        }
        if (state === 'awaiting_authorization') {
          return {
            connected: false,
            waiting_for_permission: true,
            tv_name: label,
            note: `${label} is asking to allow Orvella. Ask the person to accept it on the TV with the remote, then check with get_tv_status.`,
          }
        }
        throw new ToolError(
          hasAsked
            ? `${label} asked whether to allow Orvella, and nobody has accepted. Ask the person to take the remote, then call connect_tv again.`
            : `Couldn't connect to ${label}. Make sure the TV is on and try again.`,
        )
      }

      // An earlier call may hold the connection for this very question.
      if (isOnTv() && tv.connection?.connectionState === 'awaiting_authorization') return reach()
      return new Promise((resolve, reject) => {
        const reachAndStay = async () => {
          resolve(await reach())
          await tv.stayWhileAsking(wanted)
        }
        tv.hold(reachAndStay).catch(reject)
      })
    },

    async disconnect_tv() {
      const chosen = await tv.current().catch(() => null)
      tv.choose(null)
      const isThere = async () => {
        const { state, ip, tvName } = await getStatus()
        const isUp = ['authorized', 'awaiting_authorization', 'connecting'].includes(state)
        // What the window has connected meanwhile is not the assistant's to cut.
        const isOurs = !chosen || isSameTv(tv.connection?.currentTv, chosen)
        return ip && isUp && isOurs ? { disconnected: true, tv_name: tvName || ip } : null
      }
      const none = chosen
        ? { disconnected: true, tv_name: getTvDisplayName(chosen) }
        : { disconnected: true, note: 'No TV was connected.' }
      if (!(await isThere())) return none
      const { connectionState } = tv.connection!
      const disconnect = async () => {
        const answer = await isThere()
        if (answer) await invoke('tvConnection.disconnect')
        return answer ?? none
      }
      // While the TV asks its viewer, connect_tv still holds the connection: this ends it.
      return connectionState === 'authorized' ? tv.hold(disconnect) : disconnect()
    },

    async list_tv_art({ limit }) {
      return tv.use(async (connection, on) => {
        connection()
        const art = await invoke('tvArt.getArtList')
        const own = art
          .filter(({ content_id }) => String(content_id).startsWith('MY'))
          .sort((left, right) => right.content_id.localeCompare(left.content_id))
        for (const { content_id, image_date } of own) {
          listedVersions.set(pieceKey(on, content_id), image_date ?? null)
        }
        return {
          total: own.length,
          artworks: own.slice(0, limited(limit, 100, 20)).map((piece) => ({
            content_id: piece.content_id,
            title: piece.display_title || piece.title || null,
            artist: piece.display_metadata?.artist_name || null,
          })),
        }
      })
    },

    async show_tv_art({ content_id }) {
      return tv.use(async (connection, on) => {
        connection()
        const contentId = String(content_id)
        const version = listedVersions.get(pieceKey(on, contentId)) ?? null
        await invoke('tvArt.selectImage', contentId, null, true, version)
        return { shown: content_id }
      })
    },

    async set_slideshow({ minutes, shuffle }) {
      return tv.use(async (connection) => {
        connection()
        const wanted = Number(minutes) || 0
        if (wanted <= 0) {
          await invoke('tvArtSettings.setSlideshowStatus', '0', 'off')
          return { slideshow: 'off' }
        }
        const snapped = nearestDuration(wanted)
        const inOrder = shuffle === false
        await invoke('tvArtSettings.setSlideshowStatus', String(snapped), inOrder ? 'sequential' : 'shuffled')
        return { slideshow: 'on', minutes: snapped, shuffle: !inOrder }
      })
    },
  }
}

/** Of two that are equally near, the shorter. */
export const nearestDuration = (minutes: number): number =>
  slideshowDurations.reduce((best, one) => (Math.abs(one - minutes) < Math.abs(best - minutes) ? one : best))
