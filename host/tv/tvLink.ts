import type { Lan } from '../../platform/lan'
import type { TvAnswer, TvRecord } from '../../shared/bridge/tv'
import { textOf } from '../../shared/jsonObject'
import { messageOf } from '../../shared/messageOf'
import type { Host } from '../host'
import type { ImageLibraryService } from '../images/imageLibraryService'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import { ConnectionDiagnostics } from './link/connectionDiagnostics'
import { uniqueContentIds } from './art/artItems'
import { parseArtContentListPayload } from './art/artOnTv'
import { DELETED_EVENTS } from './link/artRequests'
import { answeredId, eventOf } from './link/incomingFrame'
import { ImageTransferService } from './transfer/imageTransferService'
import { OwnRequests } from './link/ownRequests'
import {
  SimpleTvConnection,
  type TvConnectionOptions,
  type TvConnectionServices,
} from './link/simpleTvConnection'
import { TvConnectionPool } from './link/tvConnectionPool'
import { defaultTimeLimits } from './timeLimits'
import { TvTokenService } from './link/tvTokenService'
import { WakeOnLanService } from './finding/wakeOnLanService'

export interface TvLinkDependencies extends Pick<TvConnectionServices, 'errorLog' | 'breadcrumbs'> {
  lan: Lan
  storage: AtomicStorageService
  images: ImageLibraryService
}

export interface TvLink extends TvConnectionServices {
  waker: WakeOnLanService
}

/** Creates the services that all TV connections of the host share. */
export function createTvLink({ lan, storage, images, errorLog, breadcrumbs }: TvLinkDependencies): TvLink {
  const transfers = new ImageTransferService({ lan, images, store: storage })
  return {
    lan,
    errorLog,
    breadcrumbs,
    tokens: new TvTokenService({ lan, errorLog, store: storage }),
    transfers,
    waker: new WakeOnLanService(lan, storage),
    ownRequests: new OwnRequests(),
    diagnosticsOf: (connection) =>
      new ConnectionDiagnostics(connection, { lan, transfers, limits: defaultTimeLimits }),
  }
}

export function makeConnection(
  { tvLink, savedTvs }: Pick<Host, 'tvLink' | 'savedTvs'>,
  options: TvConnectionOptions,
): SimpleTvConnection {
  return new SimpleTvConnection(tvLink, {
    ...options,
    otherAnswered: savedTvs.answered.bind(savedTvs),
    identified: savedTvs.identified.bind(savedTvs),
  })
}

type PoolServices = Pick<
  Host,
  'tvLink' | 'savedTvs' | 'discovery' | 'pushes' | 'tray' | 'thumbnails' | 'poolLimits'
> & {
  /** Called when a TV reports that another device has deleted pieces. */
  deletedByOthers(tv: TvRecord, contentIds: readonly string[]): void
}

export function createTvConnectionPool(host: PoolServices): TvConnectionPool {
  const { tvLink, pushes, tray, thumbnails, discovery, deletedByOthers, poolLimits: limits } = host
  return new TvConnectionPool({
    limits,
    makeConnection(onEvent) {
      const connection = makeConnection(host, {
        onEvent(...event) {
          onEvent(...event)
          const [kind, , answer] = event
          const tv = connection.currentTv
          if (kind !== 'message' || !answer || !tv || tvLink.ownRequests.has(answeredId(answer))) return
          const contentIds = deletedIds(answer)
          if (contentIds.length > 0) deletedByOthers(tv, contentIds)
        },
      })
      connection.onArtmodeStatusChanged = (value) => {
        const tvIp = connection.currentTv?.ip ?? null
        pushes.toActiveWindow('tvArtSettings.onArtmodeStatusChange', { value, tvIp, updatedAt: Date.now() })
      }
      return connection
    },
    push: (name, ...payload) => pushes.toActiveWindow(name, ...payload),
    stateChanged: () => void tray.updateTrayContextMenu(),
    connectedTvChanged: (change) => pushes.toActiveWindow('tvConnection.onConnectionChange', change),
    message: (message) => pushes.tvMessage(message),
    lookElsewhere: () => void discovery.lookForMovedTvs().catch(warn),
    async ownPreview(connection, contentId) {
      const piece = (await connection.getArtList()).find((item) => item.content_id === contentId)
      return thumbnails.getOwnThumbnail(connection.getTvKey(), contentId, piece?.image_date)
    },
  })
}

/** The ids of the pieces that a TV reports as deleted. Empty for other messages. */
function deletedIds(answer: TvAnswer): string[] {
  if (!DELETED_EVENTS.includes(eventOf(answer))) return []
  const { items } = parseArtContentListPayload({ content_list: answer.content_id_list })
  return uniqueContentIds([textOf(answer.content_id), ...items.map(({ content_id }) => content_id)])
}

const warn = (error: unknown) => console.warn('[Simple]', messageOf(error))
