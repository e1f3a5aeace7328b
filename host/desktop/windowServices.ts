import type { DesktopWindow } from '../../platform/desktop'
import type { Host } from '../host'
import type { TvConnectionPool } from '../tv/link/tvConnectionPool'
import type { TvDiscoveryService } from '../tv/finding/tvDiscoveryService'
import { makeConnectionPool, makeDiscovery, makeThumbnailCache } from '../tv/tvLink'
import type { TvThumbnailCache } from '../tv/art/tvThumbnailCache'

/** Services that belong to a window. A new main window replaces all of them. They are null before the first window. */
export interface WindowServices {
  pool: TvConnectionPool | null
  /** Searches for TVs. The onboarding window has this service too. */
  discovery: TvDiscoveryService | null
  thumbnailCache: TvThumbnailCache | null
}

/** Call this synchronously after creating the window, so that the services exist before the page's first request. */
export function makeMainWindowServices(host: Host, window: DesktopWindow): void {
  const { testBuildReporter, settings, windowServices } = host
  makeConnectionPool(host, window)
  testBuildReporter.start(() => ({ pool: windowServices.pool, walls: () => settings.current().walls }))
  makeDiscovery(host, window)
  makeThumbnailCache(host)
}
