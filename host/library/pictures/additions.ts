import { isDeepStrictEqual } from 'node:util'
import { artworkFromRecord, toStoredArtwork } from '../../../shared/artwork/artworkRecords'
import type {
  CollectionState,
  ConversionProgress,
  ConversionRequest,
  DownloadRequest,
  LocalArtifact,
  SavedDownload,
} from '../../../shared/bridge/library'
import { messageOf } from '../../../shared/messageOf'
import { SerialQueue } from '../../../shared/serialQueue'
import type { ArtifactMaker } from './artifactMaker'
import { definedMetadataFields } from '../records/collectionRecords'
import { requireIdUsableAsFolderName, type CollectionStates } from '../records/collectionStates'
import type { LibraryAccessCheck } from '../location/libraryAccess'
import type { LibraryFolder } from '../location/libraryFolder'
import type { PhotoWrite, WritesAndFolderMoves } from './writesAndFolderMoves'
import type { PictureOperations } from '../../images/panelFiles'
import { withArtifactsReplaced, withReplacementUndone } from './withArtifactsReplaced'
import { getSourceImageId, withHashOfImportedPhoto } from './sourceFacts'
import type { UnneededFiles } from './unneededFiles'

export interface AdditionsContext {
  folder: LibraryFolder
  access: LibraryAccessCheck
  collections: CollectionStates
  artifacts: ArtifactMaker
  unneeded: UnneededFiles
  writes: WritesAndFolderMoves
  isoNow(): string
}

export type Conversion = ConversionRequest & {
  imageProcessor: PictureOperations
  onProgress?(progress: ConversionProgress): void
}

/**
 * Adds pictures to collections. A conversion makes picture files for a whole collection. This is slow, so other changes
 * of the collection don't wait for it. At the end, the finished files are added to the latest state of the collection.
 */
export class Additions {
  private readonly queues = new Map<string, SerialQueue>()

  constructor(private readonly context: AdditionsContext) {}

  /** Makes a file of each given picture. These files replace the collection's files, except the user's own photos. */
  async convertToLocal(conversion: Conversion): Promise<CollectionState> {
    return this.convertInTurn(conversion, (write) => this.convert(write, conversion))
  }

  /**
   * Repeats a failed conversion. If the request lacks catalogue pictures or photos of this computer, those of the
   * failed conversion are used.
   */
  async resumeConversion(conversion: Conversion): Promise<CollectionState> {
    return this.convertInTurn(conversion, async (write) => {
      const { remoteImages, localInputs } = conversion
      const state = await this.context.collections.getCollectionState(write.collectionId)
      return this.convert(write, {
        ...conversion,
        remoteImages: remoteImages?.length ? remoteImages : state.pendingRemoteImages.map(artworkFromRecord),
        localInputs: localInputs?.length ? localInputs : state.pendingLocalInputs.map(artworkFromRecord),
      })
    })
  }

  async appendToLocalCollection(conversion: Conversion): Promise<CollectionState> {
    const id = validateAndGetId(conversion)
    const { collections, artifacts, writes } = this.context
    return writes.runWrite(id, async (write) => {
      const before = await collections.getCollectionState(id)
      return this.makeAndAppendFiles(
        write,
        before,
        (onArtifactCreated) =>
          artifacts.createArtifactsFromInputs({
            ...conversion,
            collectionId: id,
            startingOrder: before.localArtifacts.length,
            onArtifactCreated,
          }),
        (live) => ({
          ...(live.isLocalOnly && { type: 'local', shareDisabled: true }),
          conversionStatus: 'idle',
          lastError: null,
          ...metaUnlessChanged(conversion, before, live),
        }),
      )
    })
  }

  /** Copies a picture into the Downloads collection, unchanged. The caller deletes the file at `imagePath`. */
  async savePreparedImageToDownloads({
    imagePath,
    sourceImage,
  }: Partial<DownloadRequest> = {}): Promise<SavedDownload> {
    if (!imagePath) throw new Error('Missing image path')
    const { access, collections, artifacts, writes } = this.context
    await access.askForMissingLibraryAccessOrThrow()
    const collectionId = collections.defaultDownloadsCollectionId
    return writes.runWrite(collectionId, async (write) => {
      const before = await collections.ensureDefaultDownloadsCollection()
      const image = await withHashOfImportedPhoto(sourceImage ?? { original: null })
      const source = {
        collectionId,
        sourceImage: image,
        sourceItemId: getSourceImageId(image),
        index: before.localArtifacts.length,
      }
      const state = await this.makeAndAppendFiles(write, before, async (onArtifactCreated) =>
        onArtifactCreated(await artifacts.importManagedLocalFile(imagePath, source)),
      )
      const artifact = state.localArtifacts.at(-1)!
      return {
        collectionId,
        savedPath: artifact.localPath,
        artifact,
        summary: collections.listEntryForWindow(state),
      }
    })
  }

  private async convertInTurn(
    conversion: Conversion,
    convert: (write: PhotoWrite) => Promise<CollectionState>,
  ): Promise<CollectionState> {
    const id = validateAndGetId(conversion)
    // Runs the conversions of a collection one after another. Two at the same time could add the same pictures twice.
    const queue = this.queues.get(id) ?? new SerialQueue()
    this.queues.set(id, queue)
    return this.context.writes.runWrite(id, (write) => queue.run(() => convert(write)), {
      isConversion: true,
    })
  }

  private async convert(write: PhotoWrite, conversion: Conversion): Promise<CollectionState> {
    const { collections, artifacts, folder, unneeded, isoNow } = this.context
    await folder.requireLibrary()
    const { collectionId } = write
    const { remoteImages, localInputs } = conversion
    const pending = {
      pendingRemoteImages: (remoteImages ?? []).map(toStoredArtwork),
      pendingLocalInputs: (localInputs ?? []).map(toStoredArtwork),
    }
    const previous = await collections.getCollectionState(collectionId)
    const commit = (patch: (live: CollectionState) => Partial<CollectionState>) =>
      this.changeUnlessDeleted(write, (live) => ({
        ...patch(live),
        ...metaUnlessChanged(conversion, previous, live),
      }))

    // The new files replace the collection's older files of catalogue pictures and collages, which can be made again.
    // The user's own photos stay.
    const replaced = previous.localArtifacts.filter(({ sourceKind }) => sourceKind === 'remote')
    const made: LocalArtifact[] = []
    let before: LocalArtifact[] = []
    try {
      await commit(() => ({
        type: 'remote',
        conversionStatus: 'converting',
        shareDisabled: false,
        lastError: null,
        ...pending,
      }))
      await artifacts.createArtifactsFromInputs({
        ...conversion,
        collectionId,
        onArtifactCreated: (artifact) => {
          made.push(artifact)
          throwIfCollectionDeleted(write)
        },
      })
      const state = await commit((live) => {
        before = live.localArtifacts
        return {
          type: 'local',
          conversionStatus: 'idle',
          shareDisabled: true,
          localArtifacts: withArtifactsReplaced(before, made, replaced),
          pendingRemoteImages: [],
          pendingLocalInputs: [],
          lastError: null,
          lastConvertedAt: isoNow(),
        }
      })
      await unneeded.deleteUnneededFilesOf([...replaced, ...made], state.localArtifacts)
      return state
    } catch (error) {
      await commit((live) => ({
        type: previous.type,
        conversionStatus: 'failed',
        shareDisabled: previous.shareDisabled,
        localArtifacts: withReplacementUndone(live.localArtifacts, before, made, replaced),
        ...pending,
        lastError: messageOf(error),
      })).catch((refusal: unknown) => {
        console.error(
          `[Library] The failed conversion of ${collectionId} isn't recorded:`,
          messageOf(refusal),
        )
      })
      await this.deleteUnlistedFiles(write, made)
      throw error
    }
  }

  /**
   * Runs `make`, which creates picture files, and appends these files to the collection. `before` is the collection's
   * earlier state. If this fails, the new files are deleted, unless the collection already lists them.
   */
  private async makeAndAppendFiles(
    write: PhotoWrite,
    before: CollectionState,
    make: (onArtifactCreated: (artifact: LocalArtifact) => void) => Promise<unknown>,
    patch: (live: CollectionState) => Partial<CollectionState> = () => ({}),
  ): Promise<CollectionState> {
    const made: LocalArtifact[] = []
    try {
      await make((artifact) => made.push(artifact))
      const lost = await this.findLostCopies(made, before)
      return await this.changeUnlessDeleted(write, (live) => ({
        localArtifacts: [...live.localArtifacts.filter(({ assetId }) => !lost.has(assetId)), ...made],
        lastConvertedAt: this.context.isoNow(),
        ...patch(live),
      }))
    } catch (error) {
      const state = await this.context.collections.getCollectionState(write.collectionId)
      const listed = new Set(state.localArtifacts.map(({ assetId }) => assetId))
      if (made.length > 0 && made.every(({ assetId }) => listed.has(assetId))) {
        // The error came after the photos were added to the collection, so it is only logged. If the user saw the
        // error, they might add the photos again.
        console.error(`[Library] Photos were added, but not all is recorded: ${messageOf(error)}`)
        return state
      }
      await this.deleteUnlistedFiles(write, made)
      // If the library's drive was disconnected meanwhile, this throws an error that says so.
      await this.context.folder.requireLibrary()
      throw error
    }
  }

  /**
   * Returns the ids of listed pictures that have the same content as a new one, but whose file is missing. The new one
   * replaces them, because users who have deleted the library's files add their photos again.
   */
  private async findLostCopies(
    made: readonly LocalArtifact[],
    { localArtifacts }: CollectionState,
  ): Promise<Set<string>> {
    const { folder } = this.context
    const hashes = new Set(made.map(({ fileHash }) => fileHash))
    const copies = localArtifacts.filter(({ fileHash }) => hashes.has(fileHash))
    const areMissing = await Promise.all(
      copies.map(({ localPath }) => folder.isMissing(localPath).catch(() => false)),
    )
    return new Set(copies.filter((_, index) => areMissing[index]).map(({ assetId }) => assetId))
  }

  /** Changes the collection, but throws if it was deleted meanwhile, so that it isn't created again. */
  private changeUnlessDeleted(
    write: PhotoWrite,
    patch: (live: CollectionState) => Partial<CollectionState>,
  ): Promise<CollectionState> {
    return this.context.collections.setCollectionState(write.collectionId, (live) => {
      throwIfCollectionDeleted(write)
      return patch(live)
    })
  }

  /** Deletes the new files after a failure, except those that the collection already lists. */
  private async deleteUnlistedFiles(write: PhotoWrite, made: readonly LocalArtifact[]): Promise<void> {
    const { collections, folder, unneeded } = this.context
    const { localArtifacts } = await collections.getCollectionState(write.collectionId)
    await unneeded.deleteUnneededFilesOf(made, localArtifacts)
    if (write.isOrphan) await folder.removeEmptyCollectionDirs(write.collectionId)
  }
}

/**
 * Returns the collection's metadata from the window, such as its name. Leaves out fields that have changed since the
 * conversion began.
 */
function metaUnlessChanged(
  { collectionMeta }: Conversion,
  before: CollectionState,
  live: CollectionState,
): Partial<CollectionState> {
  const given = Object.entries(definedMetadataFields(collectionMeta)) as [keyof CollectionState, unknown][]
  return Object.fromEntries(given.filter(([field]) => isDeepStrictEqual(live[field], before[field])))
}

function validateAndGetId({ collectionId, imageProcessor }: Conversion): string {
  if (!collectionId) throw new Error('Missing collection id')
  if (!imageProcessor) throw new Error('Image processor unavailable')
  return requireIdUsableAsFolderName(collectionId)
}

function throwIfCollectionDeleted(write: PhotoWrite): void {
  if (write.isOrphan) throw new Error('The collection was deleted.')
}
