import type { DesktopWindow } from '../../platform/desktop'
import type { Lan } from '../../platform/lan'
import type { Host } from '../host'
import type { ImageLibraryService } from '../images/imageLibraryService'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import { ConnectionDiagnostics } from './link/connectionDiagnostics'
import { ImageTransferService } from './transfer/imageTransferService'
import { OwnRequests } from './link/ownRequests'
import {
  SimpleTvConnection,
  type TvConnectionOptions,
  type TvConnectionServices,
} from './link/simpleTvConnection'
import { TvConnectionPool, type PoolTimeLimits } from './link/tvConnectionPool'
import { TvDiscoveryService } from './finding/tvDiscoveryService'
import { defaultTimeLimits } from './timeLimits'
import { TvThumbnailCache } from './art/tvThumbnailCache'
import { TvTokenService } from './link/tvTokenService'
import { WakeOnLanService } from './finding/wakeOnLanService'

export interface TvLinkDependencies extends Pick<TvConnectionServices, 'errorLog' | 'breadcrumbs'> {
  lan: Lan
  storage: AtomicStorageService
  images: ImageLibraryService
}

export interface TvLink extends TvConnectionServices {
  waker: WakeOnLanService
  poolLimits?: Partial<PoolTimeLimits>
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
  { tvLink, movedTvs }: Pick<Host, 'tvLink' | 'movedTvs'>,
  options: TvConnectionOptions,
): SimpleTvConnection {
  return new SimpleTvConnection(tvLink, { ...options, otherAnswered: movedTvs.answered.bind(movedTvs) })
}

/**
 * Creates the connection pool for a new window, and closes the previous window's pool, which would otherwise keep
 * reconnecting.
 */
export function makeConnectionPool(host: Host, window: DesktopWindow): void {
  const { pushes, windowServices, tray, tvLink } = host
  windowServices.pool?.disconnectAll()
  windowServices.pool = new TvConnectionPool({
    limits: tvLink.poolLimits,
    makeConnection(onEvent) {
      const connection = makeConnection(host, { onEvent })
      connection.onArtmodeStatusChanged = (value) => {
        const tvIp = connection.currentTv?.ip ?? null
        pushes.toActiveWindow('tvArtSettings.onArtmodeStatusChange', { value, tvIp, updatedAt: Date.now() })
      }
      return connection
    },
    push: (name, ...payload) => pushes.toActiveWindow(name, ...payload),
    connectedTvChanged(change) {
      pushes.toWindow(window, 'tvConnection.onConnectionChange', change)
      void tray.updateTrayContextMenu()
    },
    message: (message) => pushes.tvMessage(window, message),
    async ownPreview(connection, contentId) {
      const piece = (await connection.getArtList()).find((item) => item.content_id === contentId)
      const cache = windowServices.thumbnailCache
      return cache?.getOwnThumbnail(connection.getTvKey(), contentId, piece?.image_date) ?? null
    },
  })
  windowServices.pool.follow(host.settings.current().tv.selectedTVs)
}

export function makeDiscovery(host: Host, window: DesktopWindow): void {
  const { desktop, lan, breadcrumbs, pushes, windowServices, movedTvs } = host
  windowServices.discovery = new TvDiscoveryService({
    desktop,
    lan,
    breadcrumbs,
    found(tv) {
      pushes.toWindow(window, 'tvDiscovery.onTvFound', tv)
      void movedTvs.answered(tv.ip, tv.deviceInfo.id).catch(() => {})
    },
    progress: (progress) => pushes.toWindow(window, 'tvDiscovery.onScanProgress', progress),
  })
}

export function makeThumbnailCache({ desktop, windowServices }: Host): void {
  windowServices.thumbnailCache = new TvThumbnailCache(desktop.paths.userData)
}
