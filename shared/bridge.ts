/**
 * The requests that a window can send to the host, and the events that the host sends to a window. The window's client,
 * the host's handler table and the fake for tests are derived from these tables. To add a member, add a line here and a
 * handler. Tests find requests that have no handler, and members that the window never uses.
 */
import type { Artwork } from './artwork'
import type {
  AccountServerRequest,
  AuthCallbackPayload,
  SavedSessionAnswer,
  SessionSync,
  SessionToSave,
  SignInProvider,
  SignInStart,
  SignedOutMarker,
  SynchronousResult,
} from './bridge/account'
import type { InstallationInfo, IdentifyRequest, ReportRequest, ReportResult } from './bridge/application'
import type { ConfirmOptions, ContextMenuItem, MessageOptions } from './bridge/dialogs'
import type {
  MoveToApplicationsResult,
  UpdateDownloadResult,
  UpdateInfo,
  UpdateInstallResult,
  UpdateProgress,
  UpdaterState,
} from './bridge/updates'
import type {
  AssistantActivity,
  AssistantAnswer,
  AssistantRendererRequest,
  AssistantStatus,
} from './bridge/assistant'
import type { Automation, AutomationRunResult } from './bridge/automations'
import type {
  ActiveTvSync,
  CancelledSync,
  CollectionMetadata,
  CollectionState,
  CreationAttempts,
  CollectionSummary,
  CollectionSyncProgress,
  CollectionSyncRequest,
  ConversionProgress,
  ConversionRequest,
  ConversionStatus,
  DeletionOptions,
  DownloadRequest,
  FolderImage,
  FolderInspection,
  LibraryAccess,
  LibraryAccessMissing,
  LocalArtifact,
  PromotionRequest,
  ReconcileRequest,
  SavedDownload,
  SimulatedSyncRequest,
  SyncTarget,
  TvSyncStatus,
} from './bridge/library'
import {
  event,
  unremovableRawEvent,
  oneWayMessage,
  rawEvent,
  listenerRemover,
  request,
  blockingRequest,
} from './bridge/declareMembers'
import type { Member, MemberKind, PageSide } from './bridge/declareMembers'
import type { PaintingOrder } from './bridge/aiArt'
import type {
  ArtworkRecipe,
  CollageRecipe,
  CollageRenderOptions,
  CropData,
  CropPct,
  FrameRenderOptions,
  FramedFile,
  Orientation,
  PictureSize,
  Size,
} from './bridge/pictures'
import type {
  SceneOrRecentSend,
  Scene,
  SceneSaveRequest,
  SceneShowProgress,
  SceneShowResult,
  SaveCurrentResult,
  SceneTvArt,
  WallSendProgress,
  WallSendRequest,
  WallSendResult,
  RecentSend,
} from './bridge/scenesAndWalls'
import type { ArtworkPresence, TrackedArtwork, UploadResult } from './bridge/sending'
import type {
  AppSettings,
  LibraryPreferencesPatch,
  MatPreferences,
  PicturePreferences,
  SessionUser,
  StartupPreferences,
  StartupSettings,
  SavedTv,
  TvPreferencesPatch,
  Wall,
} from './bridge/settings'
import type {
  ArtItemSettings,
  ArtModeCheckResult,
  ArtmodeSettings,
  ArtmodeStatus,
  ArtmodeStatusChange,
  BulkArtChangeResult,
  CachedThumbnail,
  CurrentArtChange,
  TvArtChange,
  DeletedArt,
  DiscoveredTv,
  DisplayLabels,
  LabelledTvArtItem,
  MatteList,
  PhotoFilter,
  PieceVersions,
  PooledTvArt,
  PooledTvStatus,
  ScanProgress,
  SlideshowMode,
  SlideshowStatus,
  TvAnswer,
  TvAuthorizationPrompt,
  TvConnectionChange,
  TvConnectionState,
  TvConnectionStatus,
  TvConnectOptions,
  TvReachOptions,
  TvConnectResult,
  TvRecord,
} from './bridge/tv'
import type { TvKey } from './tvKeys'

/**
 * Members for all saved TVs, also those that hang on no wall. The page knows them under earlier names, which begin with
 * "walls".
 */
const savedTvMembers = {
  getStatus: request<() => PooledTvStatus[]>(),
  retryOffline: request<(tvKeys?: TvKey[], options?: Pick<TvConnectOptions, 'wakes'>) => void>(),
  getCurrentArt: request<(tvKey: TvKey) => PooledTvArt | null>(),
  /**
   * Asks each of these TVs, if it is connected, whether it hangs in landscape or portrait format. Saves the answers.
   */
  updateOrientations: request<(tvKeys: TvKey[]) => void>(),
  onTvState: event<[{ tvKey: TvKey; state: TvConnectionState | 'removed' }]>(),
  onArtChanged: event<[TvArtChange]>(),
}

/** The requests and events of the page's `hostBridge`, in groups such as `updater`. */
export const bridgeGroups = {
  updater: {
    check: request<() => UpdaterState>(),
    download: request<() => UpdateDownloadResult>(),
    getStatus: request<() => UpdaterState>(),
    install: request<() => UpdateInstallResult>(),
    moveToApplications: request<() => MoveToApplicationsResult>(),
    onStatusChange: event<[UpdaterState]>(),
    onUpdateAvailable: event<[UpdateInfo]>(),
    onDownloadProgress: event<[UpdateProgress]>(),
    onUpdateDownloaded: event<[UpdateInfo]>(),
  },

  installation: {
    getInfo: request<() => InstallationInfo>(),
    identify: request<(payload: IdentifyRequest) => unknown>(),
  },

  settings: {
    get: request<() => AppSettings>(),
    /**
     * `seen` is the list of TVs as the user saw it before editing. With it, the host saves only the user's changes, and
     * keeps changes that were made elsewhere meanwhile.
     */
    updateTvPreferences: request<(patch: TvPreferencesPatch, seen?: Partial<SavedTv>[]) => AppSettings>(),
    updateLibraryPreferences: request<(patch: LibraryPreferencesPatch) => AppSettings>(),
    updateMatPreferences: request<(patch?: Partial<MatPreferences>) => AppSettings>(),
    updatePicturePreferences: request<(patch: Partial<PicturePreferences>) => AppSettings>(),
    /**
     * `seen` is the list of walls as the user saw it before editing. With it, the host saves only the user's changes,
     * and keeps changes that were made elsewhere meanwhile.
     */
    replaceWalls: request<(walls?: Wall[], seen?: Wall[]) => AppSettings>(),
    /**
     * Sent when the host has changed the saved TVs, for example because a TV has a new address or because the account's
     * list has changed.
     */
    onTvsChanged: event<[]>(),
  },

  assistant: {
    getStatus: request<() => AssistantStatus>(),
    setEnabled: request<(enabled: boolean) => AssistantStatus>(),
    installClaudeDesktop: request<() => { ok: true } | { ok: false; error: string }>(),
    respond: oneWayMessage<(id: number, payload: AssistantAnswer) => void>(),
    onActivity: event<[AssistantActivity]>(),
    onRendererRequest: event<[AssistantRendererRequest]>(),
  },

  startup: {
    getSettings: request<() => StartupSettings>(),
    updateSettings: request<(patch: Partial<StartupPreferences>) => StartupPreferences>(),
  },

  scheduler: {
    getSchedules: request<() => Automation[]>(),
    create: request<(automation: Partial<Automation>) => Automation>(),
    update: request<(id: string, updates: Partial<Automation>) => Automation>(),
    delete: request<(id: string) => { ok: true }>(),
    runNow: request<(id: string) => AutomationRunResult>(),
    /** Sent after a user, the account or the end of a run has changed an automation. */
    onChanged: event<[]>(),
  },

  tvDiscovery: {
    startScan: request<() => DiscoveredTv[]>(),
    discoverByIP: request<(ip: string) => DiscoveredTv | null>(),
    checkArtMode: request<(tv: TvRecord) => ArtModeCheckResult>(),
    onTvFound: unremovableRawEvent<[DiscoveredTv]>(),
    onScanProgress: unremovableRawEvent<[ScanProgress]>(),
  },

  tvConnection: {
    /**
     * Opens a connection to a TV, and makes this TV "the connected TV": the one whose screen was last open in the
     * window.
     */
    connect: request<(tv: TvRecord, options?: TvConnectOptions) => TvConnectResult>(),
    /** Opens a connection to a TV that the user wants to work with, but doesn't make it "the connected TV". */
    reach: request<(tv: TvRecord, options?: TvReachOptions) => void>(),
    /**
     * Call this with the `waitId` of a `reach` if the user no longer waits for it. The host then stops waking the TV,
     * and shows no dialog.
     */
    stopWaiting: request<(waitId: string) => void>(),
    disconnect: request<() => void>(),
    getStatus: request<() => TvConnectionStatus>(),
    sendCommand: request<(command: string) => void>(),
    onConnectionChange: rawEvent<[TvConnectionChange]>(),
    /** The prompt to show now, or null. A page misses prompts that are sent while it is loading. */
    getAuthorizationPrompt: request<() => TvAuthorizationPrompt | null>(),
    /** Tells the host that the user has closed the prompt. If there is another one, the host then sends that. */
    closeAuthorizationPrompt: request<() => void>(),
    onAuthorizationPrompt: event<[TvAuthorizationPrompt]>(),
  },

  image: {
    download: request<(url: string, dimensions: Size, saveFolder?: string | null) => string>(),
    downloadOriginal: request<(url: string, saveFolder?: string | null) => string>(),
    crop: request<(imagePath: string, cropData: CropData, saveFolder?: string | null) => string>(),
    resize: request<(imagePath: string, dimensions: Size, saveFolder?: string | null) => string>(),
    /**
     * Makes a temp file in the size of a TV's panel, framed as the recipe says. Without a recipe, the picture is
     * cropped to fill the panel: `isCentred` keeps its middle instead of the part that stands out most. If the file
     * contains a mat, pass the part inside the mat as `pictureArea`, so that the mat is left out. Deletes `tempFile`,
     * also if this fails.
     */
    frameForPanel:
      request<
        (
          tempFile: string,
          recipe: ArtworkRecipe | null,
          options: { orientationMode: Orientation; isCentred?: boolean; pictureArea?: CropPct | null },
        ) => FramedFile
      >(),
    renderForFrame:
      request<(imagePath: string, options?: FrameRenderOptions, saveFolder?: string | null) => string>(),
    renderCollage: request<(options: CollageRenderOptions, saveFolder?: string | null) => string>(),
    renderCollageRecipe: request<(recipe: CollageRecipe) => string>(),
    /**
     * Fits a picture to a TV if the user sends it without framing it. `tempFile` is a copy of the picture's file.
     * Returns this copy if a TV of this orientation can show it unchanged. Otherwise, deletes the copy and returns a
     * new file.
     */
    fitToTv: request<(tempFile: string, picture: Artwork, orientation: Orientation) => string>(),
    getDimensions: request<(imagePath: string) => PictureSize>(),
    getAutoCropPct: request<(imagePath: string, orientationMode?: Orientation) => CropPct>(),
    createThumbnail: request<(imagePath: string, maxEdge?: number) => string>(),
    exportForUpload: request<(imagePath: string) => string>(),
    exportPartForUpload: request<(imagePath: string, cropData: CropData, dimensions: Size) => string>(),
    /**
     * Sends a picture to a TV. If that fails, the host tries again until it has made as many attempts as `attempts`
     * says. By default, there is only one attempt. If the connection to the TV's art application was lost, there are at
     * least two. If the TV has the picture already, it is only sent if `isAgain` is true.
     *
     * `wantedAt` is the time of the user's click. If somebody has switched the TV off since then, the host doesn't wake
     * it.
     */
    upload:
      request<
        (
          imagePath: string,
          tv: TvRecord,
          artwork?: Artwork | null,
          options?: { attempts?: number; isAgain?: boolean; wantedAt?: number },
        ) => UploadResult
      >(),
  },

  aiArt: {
    /**
     * Orders a painting from the account server. Resolves to the server's answer, also if that is an error. Waits for
     * several minutes, unlike `auth.askAccountServer`.
     */
    order: request<(order: PaintingOrder, authorization: string) => { status: number; text: string }>(),
  },

  tvTracking: {
    getStatuses: request<(images?: Artwork[]) => ArtworkPresence[]>(),
    getSourcePresence: request<(images?: Artwork[]) => ArtworkPresence[]>(),
    getPrimaryTvArtworks: request<() => TrackedArtwork[]>(),
    onChange: event<[{ updatedAt: number }]>(),
  },

  file: {
    saveToLibrary: request<(imagePath: string, saveFolder?: string | null) => string>(),
    showSaveDialog: request<(defaultPath?: string) => string | null>(),
    readAsDataURL: request<(filePath: string) => string>(),
    selectFolder: request<() => string | null>(),
    selectImage: request<() => string | null>(),
    selectImages: request<() => string[] | null>(),
    copyToTemp: request<(filePath: string) => string>(),
    writeTempFromBytes: request<(name: string, data: Uint8Array) => string>(),
    deleteTemp: request<(filePath: string) => boolean>(),
    /** Returns an empty string if the folder was opened, or else the reason why the system couldn't open it. */
    openFolder: request<(folderPath: string) => string>(),
    getImagesInFolder: request<(folderPath: string) => FolderImage[]>(),
    getDownloadsPath: request<() => string>(),
  },

  dialog: {
    confirm: request<(options?: ConfirmOptions) => boolean>(),
    message: request<(options?: MessageOptions) => { response: number }>(),
  },

  menu: {
    onQuickUpload: event<[]>(),
    onOpenSettings: event<[]>(),
    onCheckForUpdates: event<[]>(),
    onLogOut: event<[]>(),
  },

  contextMenu: {
    show: request<(items: ContextMenuItem[]) => string | null>(),
  },

  collections: {
    getDesktopStates: request<(collectionIds: string[]) => Record<string, CollectionState>>(),
    getSummaries: request<() => CollectionSummary[]>(),
    getLocalArtifacts: request<(collectionId: string) => LocalArtifact[]>(),
    getConversionStatus: request<(collectionId: string) => ConversionStatus>(),
    saveToDownloads: request<(payload?: DownloadRequest) => SavedDownload>(),
    updateMetadata:
      request<(payload: { collectionId: string; metadata: CollectionMetadata }) => CollectionState>(),
    /** Returns the unfinished attempts to create this computer's collections on an account, by collection id. */
    getCreationAttempts: request<() => CreationAttempts>(),
    /**
     * Stores an attempt to create a collection on an account, and resolves once the attempt is on disk. Null deletes
     * the stored attempt.
     */
    keepCreationAttempt: request<(collectionId: string, attempt: CreationAttempts[string] | null) => void>(),
    promoteLocalOnly: request<(payload: PromotionRequest) => CollectionSummary>(),
    convertToLocal: request<(payload: ConversionRequest) => CollectionState>(),
    resumeConversion: request<(payload: ConversionRequest) => CollectionState>(),
    appendToLocal: request<(payload: ConversionRequest) => CollectionState>(),
    removeLocalArtifact: request<(collectionId: string, ...assetIds: string[]) => CollectionState>(),
    reconcileServerArtifacts: request<(payload: ReconcileRequest) => CollectionState>(),
    /** Returns false if the collection is kept because of the options. */
    deleteDesktopState: request<(collectionId: string, options?: DeletionOptions) => boolean>(),
    applyCollectionToConnectedTv: request<(payload: CollectionSyncRequest) => TvSyncStatus | CancelledSync>(),
    cancelCollectionTvSync: request<(payload: SyncTarget) => { ok: true; running: boolean }>(),
    simulateCollectionTvSync: request<(payload: SimulatedSyncRequest) => TvSyncStatus | CancelledSync>(),
    getTvSyncStatus: request<(collectionId: string, tvKey: TvKey) => TvSyncStatus | null>(),
    getActiveTvSyncs: request<() => ActiveTvSync[]>(),
    dismissTvSync: request<(target: SyncTarget) => void>(),
    /**
     * Tells the host which pictures the account's collection has now. A running sync then skips pictures that were
     * removed.
     */
    picturesChanged: request<(collectionId: string, remoteImages: Artwork[]) => void>(),
    onConversionProgress: event<[ConversionProgress]>(),
    onTvSyncProgress: event<[CollectionSyncProgress]>(),
  },

  library: {
    requestAccess: request<() => LibraryAccess>(),
    inspectFolder: request<(folderPath: string) => FolderInspection>(),
    /** Whether other computers share this library, or did so in the past. */
    hasOtherComputers: request<() => boolean>(),
    /** Copies all collections into the library of another save folder. */
    copyCollectionsTo: request<(folderPath: string) => void>(),
    onAccessMissing: event<[LibraryAccessMissing]>(),
  },

  scenes: {
    list: request<() => Scene[]>(),
    save: request<(scene: SceneSaveRequest) => Scene>(),
    tvLibrary: request<(tvKey: TvKey) => SceneTvArt>(),
    tvThumbnail: request<(tvKey: TvKey, contentId: string, version?: string | null) => string | null>(),
    show: request<(sceneId: string) => SceneShowResult[]>(),
    rename: request<(sceneId: string, name: string) => Scene | null>(),
    duplicate: request<(sceneId: string, name?: string | null) => Scene>(),
    delete: request<(sceneId: string) => boolean>(),
    onChanged: event<[Record<string, never>]>(),
    onShowProgress: event<[SceneShowProgress]>(),
  },

  walls: {
    ...savedTvMembers,
    send: request<(picture: WallSendRequest) => WallSendResult[]>(),
    /**
     * Requests with "Setup" in their names are for a wall's scenes and recent sends. Earlier versions called both
     * "setups".
     */
    listSetups: request<(wallId: string) => SceneOrRecentSend[]>(),
    showSetup: request<(sceneOrSendId: string) => SceneShowResult[]>(),
    renameSetup: request<(sceneOrSendId: string, name: string) => Scene | RecentSend | null>(),
    saveCurrent: request<(wallId: string, name: string) => SaveCurrentResult>(),
    keepSetup: request<(sceneOrSendId: string, name?: string | null) => Scene | null>(),
    deleteSetup: request<(sceneOrSendId: string) => boolean>(),
    onSendProgress: event<[WallSendProgress]>(),
    /** `wallId` is missing if a sync with the account has changed the walls, because several walls may have changed. */
    onSetupsChanged: event<[{ wallId?: string }]>(),
    onSynced: event<[]>(),
  },

  tvArt: {
    getArtList: request<(tv: TvRecord) => LabelledTvArtItem[]>(),
    getCurrentArt: request<(tv: TvRecord) => (TvAnswer & DisplayLabels) | null>(),
    getThumbnail:
      request<
        (
          tv: TvRecord,
          contentId: string,
          options?: { version?: string | null; fresh?: boolean },
        ) => string | null
      >(),
    getCachedThumbnail:
      request<(tv: TvRecord, contentId: string, version?: string | null) => string | null>(),
    // `version` is the piece's date, if the caller knows it. The request then fails if another piece has got the same
    // id since.
    selectImage:
      request<
        (
          tv: TvRecord,
          contentId: string,
          categoryId?: string | null,
          show?: boolean,
          version?: string | null,
        ) => TvAnswer | null
      >(),
    deleteArt: request<(tv: TvRecord, contentId: string, version?: string | null) => TvAnswer | null>(),
    deleteArtList: request<(tv: TvRecord, contentIds: string[], versions?: PieceVersions) => DeletedArt>(),
    getMatteList: request<(tv: TvRecord, contentId?: string) => MatteList>(),
    changeMatte:
      request<
        (tv: TvRecord, contentId: string, matteId: string, version?: string | null) => TvAnswer | null
      >(),
    getArtItemSettings:
      request<
        (
          tv: TvRecord,
          contentIds: string[],
          options?: { resolveFilterDetails?: boolean },
        ) => { items: ArtItemSettings[] }
      >(),
    applyMatteBulk:
      request<
        (
          tv: TvRecord,
          contentIds: string[],
          matteId?: string,
          versions?: PieceVersions,
        ) => BulkArtChangeResult
      >(),
    getPhotoFilters: request<(tv: TvRecord) => PhotoFilter[]>(),
    setPhotoFilter:
      request<
        (tv: TvRecord, contentId: string, filterName: string, version?: string | null) => TvAnswer | null
      >(),
    applyFilterBulk:
      request<
        (
          tv: TvRecord,
          contentIds: string[],
          filterName?: string,
          versions?: PieceVersions,
        ) => BulkArtChangeResult
      >(),
    clearThumbnailCache: request<() => boolean>(),
    getThumbnailCacheStats: request<() => { sizeBytes: number; count: number }>(),
    listCachedThumbnails: request<(tv: TvRecord) => CachedThumbnail[]>(),
    onCurrentArtChange: event<[CurrentArtChange]>(),
    /** Orvella has made a thumbnail of a sent picture that is better than the TV's own. */
    onThumbnailReplaced: event<[{ tvKey: TvKey; contentId: string }]>(),
  },

  tvArtSettings: {
    getArtmodeSettings: request<(tv: TvRecord, settingName?: string) => ArtmodeSettings | null>(),
    getArtmodeStatus: request<(tv: TvRecord) => ArtmodeStatus | null>(),
    setBrightness: request<(tv: TvRecord, value: number) => TvAnswer | null>(),
    setColorTemperature: request<(tv: TvRecord, value: number) => TvAnswer | null>(),
    setMotionSensitivity: request<(tv: TvRecord, value: string) => TvAnswer | null>(),
    setMotionTimer: request<(tv: TvRecord, value: string) => TvAnswer | null>(),
    setBrightnessSensor: request<(tv: TvRecord, enabled: boolean) => TvAnswer | null>(),
    getSlideshowStatus: request<(tv: TvRecord) => SlideshowStatus | null>(),
    setSlideshowStatus:
      request<
        (tv: TvRecord, duration: string, mode: SlideshowMode, category?: string | null) => TvAnswer | null
      >(),
    onArtmodeStatusChange: event<[ArtmodeStatusChange]>(),
  },

  window: {
    minimize: request<() => void>(),
    maximize: request<() => void>(),
    close: request<() => void>(),
    finishOnboarding: request<() => void>(),
    onboardingReset: request<() => void>(),
    /** Tells the host whether this page has unfinished work. If so, the host asks the user before it quits. */
    setBusy: request<(isBusy: boolean) => void>(),
    /**
     * Stores a message for the user, in case the page is closed or crashes before its work has ended. When the work has
     * ended, call this again with `isUnfinished` false.
     */
    tellIfPageEnds: request<(text: string, isUnfinished: boolean) => void>(),
    /**
     * Returns what the host has to tell the user. The host then forgets it, so call this only while the user is looking
     * at the window.
     */
    takeUserMessages: request<() => string[]>(),
    onUserMessage: event<[]>(),
    onMaximize: unremovableRawEvent<[]>(),
    onUnmaximize: unremovableRawEvent<[]>(),
  },

  diagnostics: {
    sendReport: request<(payload?: ReportRequest) => ReportResult>(),
  },

  shell: {
    openExternal: request<(url: string) => void>(),
    showItemInFolder: request<(filePath: string) => true>(),
  },

  auth: {
    startOAuth: request<(provider: SignInProvider) => SignInStart>(),
    syncSession: request<(payload: SessionSync) => SessionUser | null>(),
    clearSessionUser: request<() => { ok: true }>(),
    /**
     * Sends a request of the page to the account server. Resolves to the server's answer, also if that is an error. The
     * page can't send it itself: browsers only show a page the answers of servers that allow the page's address. They
     * also retry requests after a lost connection, which would create a collection twice.
     *
     * If the request uses up the refresh token (`refresh_token` in the body), the host saves the new session before it
     * answers. So the user stays signed in even if the page is closed before the answer arrives.
     */
    askAccountServer: request<(asked: AccountServerRequest) => { status: number; text: string }>(),
    readSavedSession: blockingRequest<() => SavedSessionAnswer>(),
    saveSession: blockingRequest<(session: SessionToSave) => SynchronousResult>(),
    clearSavedSession: blockingRequest<(payload?: Partial<SignedOutMarker>) => SynchronousResult>(),
    /**
     * A new listener also gets a result that arrived before the listener was added, unless another listener has already
     * got this result.
     */
    onOAuthCallback: event<[AuthCallbackPayload]>(),
    removeOAuthListener: listenerRemover(),
  },
}

/** Members of `hostBridge` that the page has before its first script runs. */
export type PageValues = {
  readonly flags: { onboardingComplete: boolean }
  readonly isMAS: boolean
  readonly isWindowsStore: boolean
  readonly isStoreBuild: boolean
}

/** Requests that only the code behind `hostBridge` sends. The rest of the page can't call them. */
export const hiddenRequests = {
  'auth.pendingCallback': request<() => AuthCallbackPayload | null>(),
  /** Tells the host that a listener has got the sign-in result, so that the host deletes its copy. */
  'auth.callbackTaken': request<() => void>(),
  /** Asks for the path of the file that the page holds under this number in its global `heldFiles`. */
  'page.pathOfFile': request<(held: number) => string>(),
}

/** Earlier names of members of `hostBridge`. The page can still use these names. */
export const earlierMemberNames = {
  collections: {
    applyLocalCollectionToConnectedTv: 'applyCollectionToConnectedTv',
    cancelLocalCollectionTvSync: 'cancelCollectionTvSync',
    simulateLocalCollectionTvSync: 'simulateCollectionTvSync',
  },
} as const

type Groups = typeof bridgeGroups
type Hidden = typeof hiddenRequests
type CollectionNames = (typeof earlierMemberNames)['collections']

export type GroupName = keyof Groups

export type HostBridge = {
  readonly [G in GroupName]: { readonly [M in keyof Groups[G]]: PageSide<Groups[G][M]> }
} & PageValues & {
    /**
     * The path of a dropped file. Empty if the path is unknown, or if the file is in a temporary folder and will soon
     * be deleted.
     */
    readonly getPathForFile: (file: File) => Promise<string>
    readonly collections: {
      readonly [N in keyof CollectionNames]: PageSide<Groups['collections'][CollectionNames[N]]>
    }
  }

type MemberName = { [G in GroupName]: `${G}.${keyof Groups[G] & string}` }[GroupName]

type MemberOf<N extends string> = N extends keyof Hidden
  ? Hidden[N]
  : N extends `${infer G extends GroupName}.${infer M}`
    ? M extends keyof Groups[G]
      ? Groups[G][M]
      : never
    : never

type NamesOf<K extends MemberKind> = {
  [N in MemberName]: MemberOf<N> extends { readonly kind: K } ? N : never
}[MemberName]

type SignatureOf<N extends string> = MemberOf<N> extends Member<MemberKind, infer F> ? F : never

/** Requests with an asynchronous answer, such as "tvArt.getArtList". */
export type HandlerName = NamesOf<'request'> | keyof Hidden
/** Requests that block the page until the host has answered. */
export type SynchronousName = NamesOf<'synchronous'>
/** Messages from the page that get no answer. */
export type OneWayName = NamesOf<'oneway'>
export type AnyHandlerName = HandlerName | SynchronousName | OneWayName

export type HandlerArguments<N extends AnyHandlerName> =
  SignatureOf<N> extends (...args: infer A) => unknown ? A : never
export type HandlerAnswer<N extends AnyHandlerName> =
  SignatureOf<N> extends (...args: never[]) => infer R ? Awaited<R> : never

/** Events that the host sends, such as "tvTracking.onChange". */
export type EventName = NamesOf<'event' | 'raw-event' | 'unremovable-raw-event'>
export type EventPayload<N extends EventName> = SignatureOf<N> extends infer P extends unknown[] ? P : never
