import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { OrientationMode } from '../../../shared/frameMatting'
import type { Host } from '../../host'
import { MISSING_PHOTO_MESSAGE, type FileSyncItem, type SyncItem } from './syncItems'

type Tools = Pick<Host, 'tvFiles' | 'library'>

export interface PreparedPicture {
  path: string
  /** True if the file was made for this upload and must be deleted afterwards. */
  isTemporary: boolean
}

export type Preparation = { ok: true; picture: PreparedPicture } | { ok: false; error: unknown }

/**
 * Gets the files that a sync sends to the TV. If the next file has to be made, this happens while the current picture
 * is being sent, so that the TV doesn't have to wait.
 */
export class PreparedPictures {
  private ahead: { index: number; work: Promise<Preparation> } | null = null

  constructor(
    private readonly tools: Tools,
    private readonly items: readonly SyncItem[],
    private readonly orientation: OrientationMode,
    /** The collection's id is read from this object for each picture, because it may change during the sync. */
    private readonly collection: { readonly collectionId: string },
  ) {}

  /**
   * Returns the file for the item at this index. Makes it now if it wasn't prepared in advance, or if that has failed.
   * The computer may have slept during the download, for example.
   */
  async takeOrPrepare(index: number): Promise<Preparation> {
    const { ahead } = this
    this.ahead = null
    const prepared = ahead?.index === index ? await ahead.work : null
    return prepared?.ok ? prepared : this.prepare(index)
  }

  /**
   * Starts making the file for the item at this index. Does nothing for a library file that is sent unchanged: its path
   * is read just before it is sent, because the library may move.
   */
  prepareInAdvance(index: number): void {
    const item = this.items[index]
    if (item?.kind === 'download' || item?.needsNewFile) this.ahead = { index, work: this.prepare(index) }
  }

  /** Deletes the file that was made in advance for the next picture, if there is one. */
  async deletePreparedInAdvance(): Promise<void> {
    const left = await this.ahead?.work
    this.ahead = null
    if (left?.ok) await this.deleteIfTemporary(left.picture)
  }

  async deleteIfTemporary({ path, isTemporary }: PreparedPicture): Promise<void> {
    if (isTemporary) await this.tools.library.deleteFileQuietly(path)
  }

  private async prepare(index: number): Promise<Preparation> {
    try {
      return { ok: true, picture: await this.findOrMakeFile(this.items[index]!) }
    } catch (error) {
      return { ok: false, error }
    }
  }

  private async findOrMakeFile(item: SyncItem): Promise<PreparedPicture> {
    const options = { orientation: this.orientation }
    const { library, tvFiles } = this.tools
    if (item.kind === 'download') {
      return { path: await tvFiles.make(item.sourceImage, options), isTemporary: true }
    }
    const localPath = await this.currentPathOf(item)
    if (!item.needsNewFile) {
      // Throws if the library's drive was disconnected since the sync began. Without this check, the sync would delete
      // the TV's copy of the photo, although it can't send a new one.
      await library.requireLibraryIfFileIsInIt(localPath)
      return { path: localPath, isTemporary: false }
    }
    const { artifact, accountRow: row } = item
    // The account may also have the originals of the user's own photos, because earlier versions have uploaded them.
    const original = row && { original: row.original, originalRemoteEntry: row }
    const picture = { ...artworkFromRecord(artifact), ...original, localPath }
    return { path: await tvFiles.make(picture, options), isTemporary: true }
  }

  /**
   * Reads the file's path from the library again: a sync can take an hour, and the library may have moved in the
   * meantime.
   */
  private async currentPathOf({ missingFile, assetId, versionPath }: FileSyncItem): Promise<string> {
    if (missingFile) throw new Error(MISSING_PHOTO_MESSAGE)
    const { library } = this.tools
    const artifacts = await library.getLocalArtifacts(this.collection.collectionId)
    const found = artifacts.find((one) => one.assetId === assetId)
    if (!found) throw new Error(MISSING_PHOTO_MESSAGE)
    return versionPath ? library.currentPathOrGivenPath(versionPath) : found.localPath
  }
}
