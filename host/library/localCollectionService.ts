import type {
  ConversionStatus,
  LibraryAccess,
  LocalArtifact,
  PromotionRequest,
} from '../../shared/bridge/library'
import type { DesktopPaths } from '../../platform/desktop'
import type { InstallationReports } from '../diagnostics/installationReports'
import type { AppSettingsService } from '../storage/appSettingsService'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import type { FileSystemService } from '../storage/fileSystemService'
import { ArtifactMaker } from './pictures/artifactMaker'
import { CollectionStates } from './records/collectionStates'
import { Additions } from './pictures/additions'
import { LibraryAccessCheck } from './location/libraryAccess'
import { LibraryDisk } from './location/libraryDisk'
import { LibraryFolder } from './location/libraryFolder'
import { SaveFolderChoice } from './location/saveFolderChoice'
import { LibraryRecord } from './records/libraryRecord'
import { inspectLibraryFolder } from './location/inspectLibraryFolder'
import { Manifests } from './records/manifests'
import { listArtifactsAndMissingFiles } from './records/missingFiles'
import { realDisks, type Disks } from './location/moveFolder'
import { WritesAndFolderMoves } from './pictures/writesAndFolderMoves'
import { promoteLocalOnlyCollection, type PromotionContext } from './records/promoteLocalOnlyCollection'
import { Removals } from './pictures/removals'
import { SentFilesInLibrary } from './sentFilesInLibrary'
import { TvSyncStatuses } from './tvSyncStatuses'
import { UnneededFiles } from './pictures/unneededFiles'

export interface LibraryServices {
  storage: AtomicStorageService
  settings: AppSettingsService
  files: FileSystemService
  installation: Pick<InstallationReports, 'getInstallationId'>
  /** The application's data folder. */
  userData: string
  /** The user's own folders on this computer. */
  places: Pick<DesktopPaths, 'home' | 'downloads'>
  /** The account server's base address. */
  accountServer: string
  /** Called when a collection has got another id, because it was added to the account. */
  collectionMoved?(from: string, to: string): void
  /**
   * The photos that automations show, and those that scenes need, because no TV has them yet. Their files aren't
   * deleted.
   */
  photosOfScenesAndAutomations?(): readonly string[]
  disks?: Disks
  now?: () => number
}

/**
 * Manages the collections whose pictures are files on this computer. Each collection is a folder with its pictures and
 * a manifest that describes them. `LibraryRecord` stores a copy of these descriptions in Orvella's data folder, and
 * data that only concerns this computer.
 */
export class LocalCollectionService {
  private readonly folder: LibraryFolder
  private readonly access: LibraryAccessCheck
  private readonly writes = new WritesAndFolderMoves()
  private readonly collections: CollectionStates
  private readonly unneeded: UnneededFiles
  private readonly additions: Additions
  private readonly removals: Removals
  private readonly saveFolderChoice: SaveFolderChoice
  private readonly syncs: TvSyncStatuses
  private readonly sentFiles: SentFilesInLibrary
  private readonly promotion: PromotionContext

  constructor(private readonly services: LibraryServices) {
    const { storage, files, installation, userData, places, disks = realDisks, now = Date.now } = services
    const isoNow = () => new Date(now()).toISOString()
    const record = new LibraryRecord(storage)
    const disk = new LibraryDisk(record, disks, userData, places)
    const folder = new LibraryFolder(files, userData, disk, installation)
    const access = new LibraryAccessCheck(files, folder)
    const manifests = new Manifests(folder, now)
    const { photosOfScenesAndAutomations = () => [] } = services
    const base = {
      ...services,
      photosOfScenesAndAutomations,
      disks,
      now,
      isoNow,
      record,
      disk,
      folder,
      access,
      manifests,
      writes: this.writes,
    }
    const collections = new CollectionStates(base)
    const artifacts = new ArtifactMaker(base)
    const unneeded = new UnneededFiles({ ...base, collections })
    const parts = { ...base, collections, artifacts, unneeded }

    this.folder = folder
    this.access = access
    this.collections = collections
    this.unneeded = unneeded
    this.additions = new Additions(parts)
    this.removals = new Removals(parts)
    this.saveFolderChoice = new SaveFolderChoice(parts)
    this.syncs = new TvSyncStatuses(record, isoNow)
    this.sentFiles = new SentFilesInLibrary(folder)
    this.promotion = parts
  }

  // Methods for the library's location.

  configureLibrary: SaveFolderChoice['configureLibrary'] = (library) =>
    this.saveFolderChoice.configureLibrary(library)
  updateLibraryPreferences: SaveFolderChoice['updateLibraryPreferences'] = (patch) =>
    this.saveFolderChoice.updateLibraryPreferences(patch)
  copyCollectionsTo: SaveFolderChoice['copyCollectionsTo'] = (folder) =>
    this.saveFolderChoice.copyCollectionsTo(folder)
  get isMoving(): boolean {
    return this.saveFolderChoice.isMoving
  }
  inspectLibraryFolder = (saveFolder: string) => inspectLibraryFolder(this.services.files, saveFolder)

  /** If Orvella has no access to the save folder, asks the user for it, even if they have just refused it. */
  requestAccess(): Promise<LibraryAccess> {
    this.access.allowPromptAgain()
    return this.access.checkLibraryPermission({ promptIfMissing: true })
  }

  // Methods that read or describe collections. While the library is being moved, those that read its files wait.

  getCollectionState: CollectionStates['getCollectionState'] = async (collectionId) => {
    await this.writes.waitUntilNothingMoves()
    return this.collections.getCollectionState(collectionId)
  }

  getCollectionStates: CollectionStates['getCollectionStates'] = async (collectionIds) => {
    await this.writes.waitUntilNothingMoves()
    return this.collections.getCollectionStates(collectionIds)
  }

  getCollectionSummaries: CollectionStates['getCollectionSummaries'] = async () => {
    await this.writes.waitUntilNothingMoves()
    return this.collections.getCollectionSummaries()
  }

  findStoredCollectionName: CollectionStates['findStoredCollectionName'] = (collectionId) =>
    this.collections.findStoredCollectionName(collectionId)

  /** If the collection's manifest can't be read, returns the files that this computer has stored in its own record. */
  async getLocalArtifacts(collectionId: string): Promise<LocalArtifact[]> {
    const [state] = Object.values(await this.getCollectionStates([collectionId]))
    return state!.localArtifacts
  }

  /** The library's record of a file. Null if the file isn't in the library. */
  async findArtifact(path: string): Promise<LocalArtifact | null> {
    const current = await this.currentPathOrGivenPath(path)
    const collectionId = this.folder.collectionIdOfArtifactFile(current)
    const artifacts = collectionId ? await this.getLocalArtifacts(collectionId).catch(() => []) : []
    return artifacts.find(({ localPath }) => localPath === current) ?? null
  }

  /** The files in the collection "Downloads", which contains a copy of each picture that was saved or sent. */
  getArtifactsOfDownloadsCollection(): Promise<LocalArtifact[]> {
    return this.getLocalArtifacts(this.collections.defaultDownloadsCollectionId)
  }

  async getConversionStatus(collectionId: string): Promise<ConversionStatus> {
    const { type, conversionStatus, lastError, shareDisabled, lastConvertedAt, pendingLocalInputs } =
      await this.getCollectionState(collectionId)
    return { type, conversionStatus, lastError, shareDisabled, lastConvertedAt, pendingLocalInputs }
  }

  /**
   * Returns the current path of a library picture whose stored path may be outdated. If no such picture is found,
   * returns the given path.
   */
  async currentPathOrGivenPath(path: string): Promise<string> {
    if (await this.folder.exists(path)) return path
    await this.writes.waitUntilNothingMoves()
    return this.folder.currentPathOrGivenPath(path)
  }

  /** Throws if the library's drive is disconnected. */
  requireLibrary = (): Promise<void> => this.folder.requireLibrary()

  /** Throws if the file belongs to the library and the library's drive is disconnected. */
  async requireLibraryIfFileIsInIt(path: string): Promise<void> {
    if (this.folder.collectionIdOfArtifactFile(path) !== null) await this.folder.requireLibrary()
  }

  async listArtifactsAndMissingFiles(collectionId: string) {
    await this.writes.waitUntilNothingMoves()
    const { folder, collections } = this
    return listArtifactsAndMissingFiles({ folder, collections }, collectionId)
  }

  findPhotosInUse: UnneededFiles['findPhotosInUse'] = async () => {
    await this.writes.waitUntilNothingMoves()
    return this.unneeded.findPhotosInUse()
  }

  updateCollectionMetadata: CollectionStates['updateCollectionMetadata'] = (collectionId, metadata) =>
    this.collections.updateCollectionMetadata(collectionId, metadata)

  // Methods that add pictures.

  convertToLocal: Additions['convertToLocal'] = (conversion) => this.additions.convertToLocal(conversion)
  resumeConversion: Additions['resumeConversion'] = (conversion) =>
    this.additions.resumeConversion(conversion)
  appendToLocalCollection: Additions['appendToLocalCollection'] = (conversion) =>
    this.additions.appendToLocalCollection(conversion)
  savePreparedImageToDownloads: Additions['savePreparedImageToDownloads'] = (download) =>
    this.additions.savePreparedImageToDownloads(download)

  // Methods that remove pictures and collections, or match them with the account.

  removeLocalArtifact: Removals['removeLocalArtifact'] = (collectionId, ...assetIds) =>
    this.removals.removeLocalArtifact(collectionId, ...assetIds)
  matchWithAccount: Removals['matchWithAccount'] = (collectionId, request) =>
    this.removals.matchWithAccount(collectionId, request)
  deleteCollection: Removals['deleteCollection'] = (collectionId, options) =>
    this.removals.deleteCollection(collectionId, options)
  promoteLocalOnlyCollection = (request: PromotionRequest) =>
    promoteLocalOnlyCollection(this.promotion, request)

  // Methods for the progress of each collection's sync to each TV.

  updateTvSyncStatus: TvSyncStatuses['updateTvSyncStatus'] = (...args) =>
    this.syncs.updateTvSyncStatus(...args)
  updateExistingTvSyncStatus: TvSyncStatuses['updateExistingTvSyncStatus'] = (...args) =>
    this.syncs.updateExistingTvSyncStatus(...args)
  getTvSyncStatus: TvSyncStatuses['getTvSyncStatus'] = (...args) => this.syncs.getTvSyncStatus(...args)
  listTvSyncStatuses: TvSyncStatuses['listTvSyncStatuses'] = (...args) =>
    this.syncs.listTvSyncStatuses(...args)
  changeTvKey: TvSyncStatuses['changeTvKey'] = (...args) => this.syncs.changeTvKey(...args)
  markActiveTvSyncsInterrupted: TvSyncStatuses['markActiveTvSyncsInterrupted'] = (...args) =>
    this.syncs.markActiveTvSyncsInterrupted(...args)

  // Methods for what each computer that shares the library has sent to TVs.

  writeSentFiles: SentFilesInLibrary['write'] = async (sent) => {
    await this.writes.waitUntilNothingMoves()
    return this.sentFiles.write(sent)
  }

  readSentFilesOfOtherComputers: SentFilesInLibrary['readOfOtherComputers'] = async () => {
    await this.writes.waitUntilNothingMoves()
    return this.sentFiles.readOfOtherComputers()
  }

  hasOtherComputers = () => this.folder.hasOtherComputers()

  deleteFileQuietly = (path: string | null | undefined) => this.folder.deleteFileQuietly(path)
}
