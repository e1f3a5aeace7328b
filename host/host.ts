import { join } from 'node:path'
import type { Desktop } from '../platform/desktop'
import type { Lan } from '../platform/lan'
import type { Updater } from '../platform/updater'
import { AccountAutomations } from './automations/account/accountAutomations'
import { AccountClient } from './account/accountClient'
import { AccountSession } from './signIn/accountSession'
import { AccountDataSync } from './account/accountDataSync'
import { InstallationReports } from './diagnostics/installationReports'
import { OwedAutomations } from './automations/account/owedAutomations'
import { OwedTvs } from './account/owedTvs'
import { ProviderSignIn } from './signIn/providerSignIn'
import { SignInCallbacks } from './signIn/signInCallbacks'
import { AssistantService } from './assistant/assistantService'
import { MainWindowRequests } from './window/mainWindowRequests'
import { needsThisComputer } from './automations/account/needsThisComputer'
import { actionWithOwnPhotosRecorded } from './automations/account/photosOnOtherComputers'
import { applyMissedSettings } from './automations/runs/missedSettings'
import { PictureCycles } from './automations/steps/pictureCycles'
import { simulatedTimeWithRealTimers } from './automations/runs/automationTimers'
import { createSchedulerLogger } from './automations/schedulerLog'
import { SchedulerService } from './automations/schedulerService'
import { Pushes } from './window/pushes'
import { HandlerRegistry } from './bridge/registry'
import { UserMessages } from './window/userMessages'
import type { Configuration } from './configuration'
import { StartupTvChoice } from './desktop/startupTvChoice'
import { AutoUpdater } from './desktop/autoUpdater'
import { HostWindows } from './window/hostWindows'
import { PageUnloader } from './desktop/pageUnloader'
import type { Quitting } from './desktop/quitIfConfirmed'
import { MultiTvDiagnostics } from './diagnostics/multiTvDiagnostics'
import { Tray } from './desktop/tray/tray'
import { wasOpenedAtLogin } from './desktop/wasOpenedAtLogin'
import { ImageProcessor } from './images/imageProcessor'
import { PictureFiles } from './images/pictureFiles'
import { PictureProcess } from './images/process/pictureProcess'
import { createInProcessPictureWork } from './images/process/pictureWork'
import { LocalCollectionService } from './library/localCollectionService'
import { PanelFiles } from './images/panelFiles'
import { TvFiles } from './images/tvFiles'
import { OldSavedSends } from './walls/oldSavedSends'
import { SceneService } from './scenes/sceneService'
import { createSyncedSceneSourceFinder } from './scenes/sceneSources'
import { ActiveCollectionSync } from './sending/collectionSync/activeCollectionSync'
import { PieceActions } from './sending/pieceActions'
import { PictureUploads } from './sending/pictureUploads'
import { SentArtReconciler } from './sending/sentArt/sentArtReconciler'
import { SentArtCloudSync } from './sending/sentArt/sentArtCloudSync'
import { SentArtRecord } from './sending/sentArt/sentArtRecord'
import { SentFilesOfComputers } from './sending/sentFilesOfComputers'
import { UploadLedger } from './sending/uploadLedger'
import { AppSettingsService } from './storage/appSettingsService'
import { AtomicStorageService } from './storage/atomicStorageService'
import { BreadcrumbService } from './storage/breadcrumbService'
import { ErrorLogService } from './storage/errorLogService'
import { FileSystemService } from './storage/fileSystemService'
import { lastDeviceIdAtIp } from './tv/deviceInformation'
import { SavedTvCorrections } from './tv/savedTvCorrections'
import { TvDiscoveryService } from './tv/finding/tvDiscoveryService'
import type { PoolTimeLimits } from './tv/timeLimits'
import { ArtChoices } from './tv/art/artChoices'
import { TvThumbnailCache } from './tv/art/thumbnails/tvThumbnailCache'
import { TvConnections } from './tv/tvConnections'
import { TvDataStores } from './tv/tvDataStores'
import { TvOrientations } from './tv/tvOrientations'
import { createEmptyTvConnectionPool, createTvConnectionServices } from './tv/tvServices'
import { OwedWalls } from './walls/owedWalls'
import { WallCloudSync } from './walls/wallCloudSync'
import { WallSends } from './walls/wallSends'
import { RecentSends } from './walls/recentSends'

/** What the host needs from outside: the operating system, the network and the settings of this run. */
export interface HostOptions {
  desktop: Desktop
  lan: Lan
  configuration: Configuration
  /** Undefined if Orvella can't update itself, for example in a source checkout. */
  updater?: Updater
  /** The command line without the program. */
  argv: string[]
  /** Time limits of the pool of TV connections. Tests shorten them. */
  poolLimits?: Partial<PoolTimeLimits>
  /**
   * If true, the host processes pictures itself, instead of starting a separate process for them. Tests need this,
   * because that process exists only after a build.
   */
  worksOnPicturesItself?: boolean
}

export type Host = ReturnType<typeof createHost>

/**
 * Creates all services that exist as long as the host.
 *
 * Some services need each other. Such a service gets functions instead of the other service, and calls them only after
 * all services exist. So a function may use a constant that is declared further down.
 */
export function createHost(options: HostOptions) {
  const { desktop, configuration } = options
  const { userData, home } = desktop.paths

  // Storage

  // At first, the store is read-only. `openForWriting` is called when it is certain that no other copy of Orvella runs.
  const storage = new AtomicStorageService({ folder: userData, key: configuration.storeKey })
  const settings = new AppSettingsService(storage)
  const errorLog = new ErrorLogService({ home })
  const breadcrumbs = new BreadcrumbService({ home })
  const files = new FileSystemService(desktop, storage)

  // Pictures and the library

  const pictureFiles = new PictureFiles(files, desktop.paths.temp)
  // In the App Store build, a separate process couldn't read the folders that the user has chosen.
  const images =
    options.worksOnPicturesItself || files.isMasBuild()
      ? createInProcessPictureWork()
      : new PictureProcess({ program: join(desktop.paths.app, 'pictures.cjs') }).work
  const pictures = new ImageProcessor(images, {
    files: pictureFiles,
    accountServer: configuration.accountServer,
    contact: configuration.contact,
  })
  const installation = new InstallationReports(desktop, storage, configuration)
  const library = new LocalCollectionService({
    storage,
    settings,
    files,
    installation,
    userData,
    places: desktop.paths,
    accountServer: configuration.accountServer,
    collectionMoved(from, to) {
      activeCollectionSync.changeCollectionId(from, to)
      void uploadLedger.changeCollectionId(from, to)
    },
    photosOfScenesAndAutomations: () => [...scenes.photosInScenes(), ...scheduler.photosInAutomations()],
  })
  const activeCollectionSync = new ActiveCollectionSync()

  // Windows and the tray

  const windows = new HostWindows()
  const pushes = new Pushes(desktop, windows)
  const userMessages = new UserMessages(storage, pushes)
  const quitting: Quitting = {
    isQuitting: false,
    isQuitPromptInProgress: false,
    busyPages: new WeakSet(),
  }

  const tray = new Tray()

  // Automations and scenes

  const clock = options.lan.clock && simulatedTimeWithRealTimers(options.lan.clock)
  const pictureCycles = new PictureCycles(storage, clock)
  const scheduler = new SchedulerService({
    storage,
    errorLog,
    pictureCycles,
    clock,
    log: createSchedulerLogger(errorLog, { isDevelopment: configuration.developmentMode }),
    onChanged: () => {
      pushes.toMainOrOnboardingWindow('scheduler.onChanged')
      void tray.updateTrayContextMenu()
    },
  })
  // Setting a simulated clock forward skips time, as if the computer had slept. So the scheduler restarts its timers.
  options.lan.clock?.onSet(() => scheduler.resumeAfterSleep())
  const scenes = new SceneService(storage, join(userData, 'scenes'))
  const recentSends = new RecentSends(storage, join(userData, 'wall-setups'))
  const oldSavedSends = new OldSavedSends(recentSends, scenes)

  // The account, and the data that it shares between computers

  const account = new AccountClient({ baseUrl: configuration.accountServer })
  const owed = new OwedTvs(storage)
  const automations = new AccountAutomations({
    account,
    scheduler,
    owed: new OwedAutomations(storage, scheduler),
    needsThisComputer: (action) => needsThisComputer({ library, scenes }, action),
    withOwnPhotosRecorded: (action) =>
      actionWithOwnPhotosRecorded(library, installation.getInstallationId(), action),
  })
  const tvDataStores = new TvDataStores(
    {
      withOldAddressKeys: () => [
        tvServices.tokens,
        tvServices.waker,
        uploadLedger,
        sentArt,
        library,
        thumbnails,
      ],
      others: () => [automations, wallSync, activeCollectionSync],
    },
    storage,
  )
  const wallSync = new WallCloudSync({
    cloud: account,
    settings,
    scenes,
    recentSends,
    automations,
    owed: new OwedWalls(storage),
    readSources: () => createSyncedSceneSourceFinder({ desktop, sentArt, uploadLedger }),
  })
  const accountDataSync = new AccountDataSync({
    account,
    settings,
    owed,
    scheduler,
    automations,
    tray,
    walls: wallSync,
    oldSavedSends,
    tvDataStores,
    pushes,
    isConnected: (tv) => tvConnections.isConnected(tv),
  })

  // TVs

  const tvServices = createTvConnectionServices({ lan: options.lan, storage, images, errorLog, breadcrumbs })
  const thumbnails = new TvThumbnailCache(userData)
  const artChoices = new ArtChoices()
  const savedTvCorrections = new SavedTvCorrections({
    lan: options.lan,
    settings,
    accountDataSync,
    records: tvDataStores,
    pushes,
  })
  const discovery = new TvDiscoveryService({
    desktop,
    lan: options.lan,
    breadcrumbs,
    correctSavedAddress: ({ ip, deviceInfo }) => savedTvCorrections.correctAddressIfMoved(ip, deviceInfo.id),
    found: (tv) => pushes.toMainOrOnboardingWindow('tvDiscovery.onTvFound', tv),
    progress: (progress) => pushes.toMainOrOnboardingWindow('tvDiscovery.onScanProgress', progress),
  })
  const pool = createEmptyTvConnectionPool({
    ...options,
    tvServices,
    savedTvCorrections,
    discovery,
    pushes,
    tray,
    thumbnails,
    piecesGone: (tv, contentIds) => void sentArtReconciler.removeRecordsOfPieces(tv, contentIds),
    tvConnected(connection) {
      const services = { ...options, account, automations, scenes, scheduler, settings, storage }
      void applyMissedSettings(services, connection)
      // While the TV wasn't connected, it couldn't report which pieces other devices deleted. So its list is read now.
      void sentArtReconciler.readArtListAndRemoveMissing(connection, { anyAge: true }).catch(() => {})
    },
    orientations: new TvOrientations(savedTvCorrections),
  })
  const tvConnections = new TvConnections({ settings, pool, tokens: tvServices.tokens })

  // Sending

  const uploadLedger = new UploadLedger(storage)
  const sentFilesOfComputers = new SentFilesOfComputers({ library, uploadLedger, settings })
  const sentArt = new SentArtRecord(storage)
  const sentArtCloudSync = new SentArtCloudSync({ account, sentArt, storage, lastDeviceIdAtIp })
  const sentArtReconciler = new SentArtReconciler({
    sentArt,
    uploadLedger,
    sentArtCloudSync,
    settings,
    pushes,
  })

  const uploads = new PictureUploads({
    uploadLedger,
    sentFilesOfComputers,
    sentArt,
    sentArtReconciler,
    sentArtCloudSync,
    transfers: tvServices.transfers,
    images,
    files,
    thumbnails,
    tvConnections,
    pushes,
  })
  const multiTvDiagnostics = new MultiTvDiagnostics(desktop)
  multiTvDiagnostics.setSources(() => ({ pool, walls: () => settings.current().walls }))

  // The window's page

  const pageUnloader = new PageUnloader({
    windows,
    isSignedIn: () => account.getSessionUser() !== null,
    isBusy: (page) => mainWindowRequests.isWaiting || quitting.busyPages.has(page),
  })
  account.renewToken = () => mainWindowRequests.ask('renewSession', {}, { timeoutMs: 20_000 })
  const mainWindowRequests = new MainWindowRequests({
    mainWindow: () => windows.mainWindow,
    wake: (window) => pageUnloader.loadIfUnloaded(window),
    send: (window, request) => pushes.toWindow(window, 'assistant.onRendererRequest', request),
  })
  const signInCallbacks = new SignInCallbacks(desktop, windows, pushes)

  const panelFiles = new PanelFiles({
    pictures,
    tempDir: desktop.paths.temp,
    copyPhoto: async (localPath) => files.copyToTemp(await library.currentPathOrGivenPath(localPath)),
    accountServer: configuration.accountServer,
    deleteFileQuietly: library.deleteFileQuietly,
    settings,
  })

  return {
    ...options,
    storage,
    settings,
    errorLog,
    breadcrumbs,
    files,
    images,
    pictures,
    library,
    panelFiles,
    tvFiles: new TvFiles({ panelFiles, images, library, settings }),
    tvServices,
    tvConnections,
    tvDataStores,
    savedTvCorrections,
    discovery,
    pool,
    thumbnails,
    artChoices,
    uploadLedger,
    sentFilesOfComputers,
    sentArt,
    sentArtCloudSync,
    sentArtReconciler,
    pieceActions: new PieceActions({
      uploadLedger,
      sentArt,
      sentArtReconciler,
      pushes,
      thumbnails,
      artChoices,
    }),
    uploads,
    multiTvDiagnostics,
    wallSends: new WallSends({
      pool,
      artChoices,
      images,
      uploads,
      multiTvDiagnostics,
      tempFolder: desktop.paths.temp,
      onProgress: (progress) => pushes.toMainOrOnboardingWindow('walls.onSendProgress', progress),
    }),
    recentSends,
    scenes,
    oldSavedSends,
    wallSync,
    account,
    accountDataSync,
    accountSession: new AccountSession({
      settings,
      account,
      accountDataSync,
      callbacks: signInCallbacks,
      scheduler,
      tray,
    }),
    signIn: new ProviderSignIn(desktop, signInCallbacks, {
      accountServer: configuration.accountServer,
      port: configuration.signInPort,
    }),
    signInCallbacks,
    installation,
    scheduler,
    pictureCycles,
    automations,
    tray,

    quitting,
    autoUpdater: new AutoUpdater({
      updater: options.updater ?? null,
      desktop,
      configuration,
      pushes,
      userMessages,
      quitting,
    }),
    windows,
    startupTvChoice: new StartupTvChoice(settings, pool, !wasOpenedAtLogin(options)),

    handlers: new HandlerRegistry(),
    pushes,
    userMessages,
    activeCollectionSync,
    assistant: new AssistantService(),
    mainWindowRequests,
    pageUnloader,
  }
}
