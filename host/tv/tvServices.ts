import type { Lan } from '../../platform/lan'
import { messageOf } from '../../shared/messageOf'
import type { Host } from '../host'
import type { PictureWork } from '../images/process/pictureWork'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import { ConnectionDiagnostics } from './connection/diagnostics/connectionDiagnostics'
import { ImageTransferService } from './transfer/imageTransferService'
import { SentRequests } from './connection/messages/sentRequests'
import { TvConnection, type TvConnectionOptions, type TvConnectionServices } from './connection/tvConnection'
import { TvConnectionPool, type TvConnectionPoolOptions } from './connection/tvConnectionPool'
import { defaultTimeLimits } from './timeLimits'
import type { TvOrientations } from './tvOrientations'
import { TvTokenService } from './connection/pairing/tvTokenService'
import { WakeOnLanService } from './connection/wakeOnLanService'

export interface TvServicesDependencies extends Pick<TvConnectionServices, 'errorLog' | 'breadcrumbs'> {
  lan: Lan
  storage: AtomicStorageService
  images: PictureWork
}

export interface TvServices extends TvConnectionServices {
  waker: WakeOnLanService
}

/** Creates the services that all TV connections of the host share. */
export function createTvConnectionServices({
  lan,
  storage,
  images,
  errorLog,
  breadcrumbs,
}: TvServicesDependencies): TvServices {
  const transfers = new ImageTransferService({ lan, images, store: storage })
  return {
    lan,
    errorLog,
    breadcrumbs,
    tokens: new TvTokenService({ lan, errorLog, store: storage }),
    transfers,
    waker: new WakeOnLanService(lan, storage, breadcrumbs),
    sentRequests: new SentRequests(),
    diagnosticsOf: (connection) =>
      new ConnectionDiagnostics(connection, { lan, transfers, limits: defaultTimeLimits }),
  }
}

export function createTvConnection(
  { tvServices, savedTvCorrections }: Pick<Host, 'tvServices' | 'savedTvCorrections'>,
  options: Pick<TvConnectionOptions, 'onEvent' | 'piecesGone'>,
): TvConnection {
  return new TvConnection(tvServices, {
    ...options,
    otherTvAnswered: savedTvCorrections.correctAddressIfMoved.bind(savedTvCorrections),
    deviceIdReceived: savedTvCorrections.replaceAddressBasedKey.bind(savedTvCorrections),
  })
}

type PoolServices = Pick<
  Host,
  'tvServices' | 'savedTvCorrections' | 'discovery' | 'pushes' | 'tray' | 'thumbnails' | 'poolLimits'
> & {
  piecesGone: TvConnectionOptions['piecesGone']
  tvConnected: TvConnectionPoolOptions['tvConnected']
  orientations: TvOrientations
}

/** Creates the pool. It has no TVs until `setSavedTvs` is called. */
export function createEmptyTvConnectionPool(host: PoolServices): TvConnectionPool {
  const { pushes, tray, thumbnails, discovery, piecesGone, tvConnected, orientations } = host
  return new TvConnectionPool({
    limits: host.poolLimits,
    wake: (tv, reason) => host.tvServices.waker.wake(tv, reason),
    makeConnection(onEvent) {
      const connection = createTvConnection(host, { onEvent, piecesGone })
      connection.onArtmodeStatusChanged = (value) => {
        const tvIp = connection.currentTv?.ip ?? null
        pushes.toMainOrOnboardingWindow('tvArtSettings.onArtmodeStatusChange', {
          value,
          tvIp,
          updatedAt: Date.now(),
        })
      }
      return connection
    },
    push: (name, ...payload) => pushes.toMainOrOnboardingWindow(name, ...payload),
    stateChanged: () => void tray.updateTrayContextMenu(),
    connectedTvChanged: (change) =>
      pushes.toMainOrOnboardingWindow('tvConnection.onConnectionChange', change),
    tvConnected,
    updateOrientation: (connection) => orientations.update(connection),
    lookElsewhere: () => void discovery.lookForMovedTvs().catch(warn),
    async orvellaPreview(connection, contentId) {
      const list = await connection.art.getArtListOrEmpty({ anyAge: true })
      const piece = list.find((item) => item.content_id === contentId)
      return thumbnails.getOrvellaPreview(connection.getLastTvKey(), contentId, piece?.image_date)
    },
  })
}

const warn = (error: unknown) => console.warn('[Simple]', messageOf(error))
