import type { Host } from '../host'
import { aiArtHandlers } from './aiArt'
import { assistantHandlers } from './assistant'
import { authHandlers } from './auth'
import { collectionsHandlers } from './collections'
import { diagnosticsHandlers } from './diagnostics'
import { dialogHandlers } from './dialog'
import { fileHandlers } from './file'
import { imageHandlers } from './image'
import { installationHandlers } from './installation'
import { libraryHandlers } from './library'
import type { Handlers } from './registry'
import { savedTvConnectionHandlers } from './savedTvConnections'
import { scenesHandlers } from './scenes'
import { schedulerHandlers } from './scheduler'
import { settingsHandlers } from './settings'
import { shellHandlers } from './shell'
import { startupHandlers } from './startup'
import { tvArtHandlers } from './tvArt'
import { tvArtSettingsHandlers } from './tvArtSettings'
import { tvConnectionHandlers } from './tvConnection'
import { tvDiscoveryHandlers } from './tvDiscovery'
import { tvThumbnailHandlers } from './tvThumbnails'
import { tvTrackingHandlers } from './tvTracking'
import { updaterHandlers } from './updater'
import { uploadHandlers } from './upload'
import { wallsHandlers } from './walls'
import { windowHandlers } from './window'

/** All tables of handlers that answer the window. Add new tables here. */
const handlerTables: ((host: Host) => Handlers)[] = [
  settingsHandlers,
  startupHandlers,
  fileHandlers,
  imageHandlers,
  aiArtHandlers,
  dialogHandlers,
  windowHandlers,
  shellHandlers,
  collectionsHandlers,
  libraryHandlers,
  assistantHandlers,
  savedTvConnectionHandlers,
  tvConnectionHandlers,
  tvDiscoveryHandlers,
  tvArtHandlers,
  tvThumbnailHandlers,
  tvTrackingHandlers,
  uploadHandlers,
  tvArtSettingsHandlers,
  wallsHandlers,
  scenesHandlers,
  authHandlers,
  installationHandlers,
  schedulerHandlers,
  diagnosticsHandlers,
  updaterHandlers,
]

export function registerHandlers(host: Host): void {
  for (const table of handlerTables) host.handlers.registerAll(table(host))
}
