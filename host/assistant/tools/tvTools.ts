import type { SavedTv } from '../../../shared/bridge/settings'
import { getTvDisplayName } from '../../tv/identity'
import type { ToolHandlers } from '../controlServer'
import { ToolError } from '../toolError'
import { connectTv } from './connectTv'
import { limited, type ToolContext } from './context'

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
      const notConnected = () => {
        const state = tv.stateOf()
        return {
          connected: false,
          state: state === 'authorized' ? 'disconnected' : state,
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
      // From the attempt on: what follows a failed one must not land on the TV that was connected before.
      tv.choice = wanted
      return connectTv(context, wanted)
    },

    async disconnect_tv() {
      const { choice } = tv
      // What the window connects meanwhile is not the assistant's to cut.
      const one = choice ?? tv.connection?.currentTv
      tv.choice = null
      const isUp = () =>
        ['authorized', 'awaiting_authorization', 'connecting'].includes(tv.stateOf(one ?? null))
      if (!one || (!choice && !isUp())) return { disconnected: true, note: 'No TV was connected.' }
      const disconnect = async () => {
        if (isUp()) await invoke('tvConnection.disconnect')
      }
      // While the TV asks its viewer, connect_tv still holds the connection: this ends it.
      await (tv.stateOf(one) === 'authorized' ? tv.hold(disconnect) : disconnect())
      return { disconnected: true, tv_name: getTvDisplayName(one) }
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
