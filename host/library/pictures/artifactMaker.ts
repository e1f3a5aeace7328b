import { randomUUID } from 'node:crypto'
import { copyFile, stat } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import type { Artwork } from '../../../shared/artwork'
import type { ConversionProgress, LocalArtifact } from '../../../shared/bridge/library'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import type { OrientationMode } from '../../../shared/frameMatting'
import { localFileUrl } from '../../../shared/pictureUrls/localFileUrl'
import { computeFileHash } from '../../storage/fileHash'
import type { LibraryFolder } from '../location/libraryFolder'
import type { AppSettingsService } from '../../storage/appSettingsService'
import { PanelFiles, type PictureOperations, type PictureSource } from '../../images/panelFiles'
import { idAsText } from '../../../shared/artwork/artworkReaders'
import { sourceFactsOf, getSourceImageId } from './sourceFacts'

export interface ArtifactMakerContext {
  folder: LibraryFolder
  now(): number
  isoNow(): string
  accountServer: string
  settings: Pick<AppSettingsService, 'usualOrientation'>
}

/** A picture that is to become a file of a collection. */
export interface Source {
  collectionId: string
  sourceImage: Artwork
  sourceItemId: string | null
  /** The picture's place in the collection, from 0. */
  index: number
}

/** How a picture is fitted to the panel. */
export interface Fitting {
  orientationMode?: OrientationMode
  imageProcessor: PictureOperations
}

export interface Inputs extends Fitting {
  collectionId: string
  remoteImages?: readonly Artwork[]
  localInputs?: readonly Artwork[]
  startingOrder?: number
  onProgress?(progress: ConversionProgress): void
  onArtifactCreated?(artifact: LocalArtifact): void
}

/** Makes the library's picture files and the entries (artifacts) that describe them. */
export class ArtifactMaker {
  constructor(private readonly context: ArtifactMakerContext) {}

  /**
   * Makes one file at a time and stops at the first failure. `onArtifactCreated` reports each finished file. The caller
   * adds the files to the collection's list, or deletes them after a failure.
   */
  async createArtifactsFromInputs(inputs: Inputs): Promise<LocalArtifact[]> {
    const { collectionId, remoteImages = [], localInputs = [], startingOrder = 0, ...fitting } = inputs
    const made: LocalArtifact[] = []
    const add = (artifact: LocalArtifact, phase: ConversionProgress['phase']) => {
      made.push(artifact)
      inputs.onArtifactCreated?.(artifact)
      inputs.onProgress?.({
        phase,
        currentItem: made.length,
        totalItems: remoteImages.length + localInputs.length,
        collectionId,
        itemId: artifact.assetId,
        sourceKind: artifact.sourceKind,
      })
    }
    const next = () => startingOrder + made.length

    for (const sourceImage of remoteImages) {
      const source = { collectionId, sourceImage, sourceItemId: idAsText(sourceImage.id), index: next() }
      add(await this.convertRemoteImageToManagedAsset(source, fitting), 'convert')
    }
    for (const sourceImage of localInputs) {
      const { localPath, processingMode } = sourceImage
      if (!localPath) throw new Error('Missing local file path')
      const source = {
        collectionId,
        sourceImage,
        sourceItemId: getSourceImageId(sourceImage),
        index: next(),
      }
      const artifact =
        processingMode === 'resize'
          ? await this.prepareManagedLocalFile(localPath, source, fitting)
          : await this.importManagedLocalFile(localPath, source)
      add(artifact, 'import-local')
    }
    return made
  }

  /**
   * Copies a photo of this computer into the collection's folder, unchanged. The caller adds it to the collection's
   * list.
   */
  async importManagedLocalFile(localPath: string, source: Source): Promise<LocalArtifact> {
    const artifactsDir = this.context.folder.getArtifactsDir(source.collectionId)
    const managedPath = join(artifactsDir, this.newNameForCopy(localPath))
    await this.copyIntoCollection(localPath, managedPath, source)
    return this.buildArtifactMetadata(managedPath, 'local', source)
  }

  /** Makes a file from a photo of this computer, fitted to a TV's panel. */
  private async prepareManagedLocalFile(
    localPath: string,
    source: Source,
    fitting: Fitting,
  ): Promise<LocalArtifact> {
    const managedPath = await this.makeForPanel({ localPath }, source, fitting)
    return this.buildArtifactMetadata(managedPath, 'local', source)
  }

  /** Makes a file for a TV's panel from a catalogue picture or a collage, as the picture's recipe says. */
  private async convertRemoteImageToManagedAsset(source: Source, fitting: Fitting): Promise<LocalArtifact> {
    const { sourceImage } = source
    // Ignores the artwork's `localPath`: another computer may have stored this path, so the file may not exist here.
    const managedPath = await this.makeForPanel({ ...sourceImage, localPath: null }, source, fitting)
    const collage = { processingMode: 'collage', trackAsDistinctVariant: true } as const
    return this.buildArtifactMetadata(managedPath, 'remote', {
      ...source,
      sourceImage: isCollageRecipe(sourceImage.recipe) ? { ...sourceImage, ...collage } : sourceImage,
    })
  }

  private async makeForPanel(
    artwork: PictureSource,
    source: Source,
    { orientationMode, imageProcessor }: Fitting,
  ): Promise<string> {
    const { folder } = this.context
    const { collectionId } = source
    const tempDir = folder.getCollectionDir(collectionId)
    await folder.ensureCollectionDirs(collectionId)
    const panelFiles = new PanelFiles({
      ...this.context,
      pictures: imageProcessor,
      tempDir,
      copyPhoto: async (localPath) => {
        const copy = join(tempDir, `tmp-${this.newNameForCopy(localPath)}`)
        await this.copyIntoCollection(localPath, copy, source)
        return copy
      },
      deleteFileQuietly: folder.deleteFileQuietly,
    })
    return panelFiles.makeForPanel(artwork, {
      orientationMode,
      artifactsDir: folder.getArtifactsDir(collectionId),
    })
  }

  private async buildArtifactMetadata(
    managedPath: string,
    sourceKind: LocalArtifact['sourceKind'],
    { collectionId, sourceImage, sourceItemId, index }: Source,
  ): Promise<LocalArtifact> {
    const { folder, isoNow } = this.context
    const read = () => Promise.all([stat(managedPath), computeFileHash(managedPath)])
    const [{ size, mtimeMs }, fileHash] = await this.resultOrDeleteFile(
      managedPath,
      folder.withAccess(read, managedPath),
    )
    return {
      assetId: randomUUID(),
      collectionId,
      sourceKind,
      sourceItemId,
      ...sourceFactsOf(sourceImage, sourceKind, basename(managedPath)),
      localPath: managedPath,
      thumbnailPath: managedPath,
      fileHash,
      fileSize: size,
      mtimeMs,
      createdAt: isoNow(),
      ready: true,
      order: index,
      localUrl: localFileUrl(managedPath) ?? '',
    }
  }

  /** Names copies of photos. Files that were made for a TV's panel keep the names that `PictureFiles` gave them. */
  private newNameForCopy(localPath: string): string {
    return `${this.context.now()}-${randomUUID()}${extname(localPath) || '.jpg'}`
  }

  /** Copies a photo into its collection's folder, and creates this folder if it is missing. */
  private async copyIntoCollection(localPath: string, copy: string, { collectionId }: Source): Promise<void> {
    const { folder } = this.context
    const bring = () => folder.withAccess(() => copyFile(localPath, copy), localPath)
    const bringIntoNewFolders = async (error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') throw error
      await folder.ensureCollectionDirs(collectionId)
      await bring()
    }
    await this.resultOrDeleteFile(copy, bring().catch(bringIntoNewFolders))
  }

  /** Waits for the work on the file at `path`, and deletes the file if the work fails. */
  private async resultOrDeleteFile<T>(path: string, work: Promise<T>): Promise<T> {
    try {
      return await work
    } catch (error) {
      await this.context.folder.deleteFileQuietly(path)
      throw error
    }
  }
}
