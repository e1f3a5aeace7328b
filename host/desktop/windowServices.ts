import type { DesktopWindow } from '../../platform/desktop'
import type { Host } from '../host'
import type { SimpleTvConnection } from '../tv/simpleTvConnection'
import type { TvArtLibraryService } from '../tv/tvArtLibraryService'
import type { TvConnectionPool } from '../tv/tvConnectionPool'
import type { TvDiscoveryService } from '../tv/tvDiscoveryService'
import {
  makeArtLibrary,
  makeConnectionPool,
  makeDiscovery,
  makeMainConnection,
  makeThumbnailCache,
} from '../tv/tvLink'
import type { TvThumbnailCache } from '../tv/tvThumbnailCache'

/** Services that belong to a window. A new main window replaces them all; before the first there are none. */
export interface WindowServices {
  mainConnection: SimpleTvConnection | null
  pool: TvConnectionPool | null
  /** The onboarding window has one, too. */
  discovery: TvDiscoveryService | null
  thumbnailCache: TvThumbnailCache | null
  artLibrary: TvArtLibraryService | null
}

export interface WindowService {
  name: string
  /** Null until the service exists. Runs in the turn that opens the window, so no request comes too early. */
  run: ((host: Host, window: DesktopWindow) => void) | null
}

export const mainWindowServices: WindowService[] = [
  { name: 'make the main TV connection', run: makeMainConnection },
  { name: 'make the pool of TV connections', run: makeConnectionPool },
  {
    name: 'tell the reporter of test builds of its TVs',
    run: ({ testBuildReporter, settings, ofWindow }) =>
      testBuildReporter.start(() => ({ ...ofWindow, walls: () => settings.current().walls })),
  },
  { name: 'make the discovery of TVs', run: makeDiscovery },
  { name: 'make the thumbnail cache', run: makeThumbnailCache },
  { name: 'make the art library', run: makeArtLibrary },
]

/** Onboarding only looks for TVs. */
export const gateWindowServices: WindowService[] = [
  { name: 'make the discovery of TVs for onboarding', run: makeDiscovery },
]
