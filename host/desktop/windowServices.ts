import type { DesktopWindow } from '../../platform/desktop'
import type { Host } from '../host'
import type { SimpleTvConnection } from '../tv/link/simpleTvConnection'
import type { TvArtLibraryService } from '../tv/art/tvArtLibraryService'
import type { TvConnectionPool } from '../tv/link/tvConnectionPool'
import type { TvDiscoveryService } from '../tv/finding/tvDiscoveryService'
import {
  makeArtLibrary,
  makeConnectionPool,
  makeDiscovery,
  makeMainConnection,
  makeThumbnailCache,
} from '../tv/tvLink'
import type { TvThumbnailCache } from '../tv/art/tvThumbnailCache'

/** Services that belong to a window. A new main window replaces them all; before the first there are none. */
export interface WindowServices {
  mainConnection: SimpleTvConnection | null
  pool: TvConnectionPool | null
  /** The onboarding window has one, too. */
  discovery: TvDiscoveryService | null
  thumbnailCache: TvThumbnailCache | null
  artLibrary: TvArtLibraryService | null
}

/** Runs in the turn that opens the window, so that no request comes too early. */
export function makeMainWindowServices(host: Host, window: DesktopWindow): void {
  const { testBuildReporter, settings, ofWindow } = host
  // The earlier connection would go on reconnecting for nobody.
  ofWindow.mainConnection?.disconnect()
  makeMainConnection(host, window)
  makeConnectionPool(host)
  testBuildReporter.start(() => ({ ...ofWindow, walls: () => settings.current().walls }))
  makeDiscovery(host, window)
  makeThumbnailCache(host)
  makeArtLibrary(host)
}
