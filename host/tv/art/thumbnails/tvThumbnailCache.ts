import { mkdirSync, type Dirent } from 'node:fs'
import { mkdir, readdir, readFile, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { CachedThumbnail } from '../../../../shared/bridge/tv'
import { SerialQueue } from '../../../../shared/serialQueue'
import type { TvKey } from '../../../../shared/tvKeys'
import { replaceFile } from '../../../storage/replaceFile'
import {
  isFileNameUniqueToPiece,
  isThumbnailOrPreviewOf,
  safeFileName,
  findOrvellaPreviewFileName,
  orvellaPreviewFileName,
  PREVIEW_MARKER,
  parseTvThumbnailFileName,
  thumbnailFileName,
} from './thumbnailFiles'
import { hasCode } from '../../../../shared/errorCodes'

type Key = TvKey | null | undefined
type ContentId = string | null | undefined

/**
 * Saves the thumbnails of each TV as files, so that its art appears at once, and also while the TV is off. Each TV has
 * its own folder, because two TVs may use the same id for different pieces.
 *
 * TVs return only a landscape strip of portrait art as its thumbnail. For pictures that Orvella has sent, this also
 * saves a preview that Orvella has made.
 *
 * No method rejects, because a missing thumbnail can be loaded from the TV again.
 */
export class TvThumbnailCache {
  private readonly root: string
  /** Runs changes to the files one after another. */
  private readonly changes = new SerialQueue()
  /** The deletion of unusable files from earlier Orvella versions. Thumbnails are returned only after it has ended. */
  private preparation: Promise<void> | null = null
  /** The file names of each piece's thumbnails, by folder. They stay correct: only this class changes the files. */
  private readonly contents = new Map<string, Promise<Map<string, string[]>>>()

  constructor(userData: string) {
    this.root = join(userData, 'tv_thumbnails')
  }

  private get ready(): Promise<void> {
    return (this.preparation ??= this.changes.run(() => this.removeFilesOfEarlierVersions()))
  }

  /**
   * Saves a thumbnail from a TV, and returns the file's path. The file replaces earlier thumbnails with the same id.
   * Returns null without saving anything if `version` is missing, because the TV may give a photo's id to another
   * photo. Only Samsung's art needs no version.
   */
  async saveThumbnailIfUnambiguous(
    tvKey: Key,
    contentId: ContentId,
    base64DataUri: string,
    version?: string | null,
  ): Promise<string | null> {
    if (!tvKey || !contentId || !isFileNameUniqueToPiece(thumbnailFileName(contentId, version))) return null
    try {
      const picture = Buffer.from(base64DataUri.replace(/^data:image\/[^;]+;base64,/, ''), 'base64')
      return await this.changes.run(async () => {
        // The old thumbnail is deleted only after the new one has been written.
        const file = thumbnailFileName(contentId, version)
        const path = await this.writeFile(tvKey, file, picture)
        await this.removeFiles(tvKey, contentId, (other) => other !== file && !other.includes(PREVIEW_MARKER))
        return path
      })
    } catch (error) {
      console.error(`[ThumbnailCache] Failed to save ${contentId}:`, error)
      return null
    }
  }

  /**
   * Returns Orvella's own preview or, if there is none, the TV's thumbnail, as a data URI. Null if neither is saved.
   */
  async getOrvellaPreviewOrThumbnail(
    tvKey: Key,
    contentId: ContentId,
    version?: string | null,
  ): Promise<string | null> {
    if (!tvKey || !contentId) return null
    const own = await this.getOrvellaPreview(tvKey, contentId, version)
    return own ?? this.readAsDataUriOrNull(join(this.folderOf(tvKey), thumbnailFileName(contentId, version)))
  }

  /**
   * Saves Orvella's own preview of a picture. `sentDate` is the date that was sent to the TV along with the picture.
   */
  async saveOrvellaPreview(
    tvKey: Key,
    contentId: ContentId,
    jpegBuffer: Buffer | null | undefined,
    sentDate: string | null | undefined,
  ): Promise<string | null> {
    if (!tvKey || !contentId || !jpegBuffer || !sentDate) return null
    try {
      const file = orvellaPreviewFileName(contentId, sentDate)
      return await this.changes.run(() => this.writeFile(tvKey, file, jpegBuffer))
    } catch (error) {
      console.error(`[ThumbnailCache] Failed to save our own ${contentId}:`, error)
      return null
    }
  }

  /** Returns Orvella's own preview as a data URI. Null if there is none, or if the piece's `version` isn't known. */
  async getOrvellaPreview(
    tvKey: Key,
    contentId: ContentId,
    version: string | null | undefined,
  ): Promise<string | null> {
    if (!tvKey || !contentId) return null
    await this.ready
    const folder = this.folderOf(tvKey)
    const file = findOrvellaPreviewFileName(
      await this.filesOf(folder, contentId).catch(() => []),
      contentId,
      version,
    )
    return file && this.readAsDataUriOrNull(join(folder, file))
  }

  /** Deletes all thumbnails of pieces with this id, and Orvella's previews of them. */
  async deleteThumbnailsOf(tvKey: Key, contentId: ContentId): Promise<void> {
    if (!tvKey || !contentId) return
    try {
      await this.changes.run(() => this.removeFiles(tvKey, contentId, () => true))
    } catch (error) {
      console.error(`[ThumbnailCache] Failed to delete ${contentId}:`, error)
    }
  }

  /** Moves a TV's thumbnails to its new key. Does nothing if the TV has none, or has some under the new key already. */
  async changeTvKey(from: TvKey, to: TvKey): Promise<void> {
    await this.changes.run(async () => {
      this.contents.clear()
      await rename(this.folderOf(from), this.folderOf(to)).catch(() => {})
    })
  }

  /** Deletes the thumbnails of all TVs. Orvella's own previews are lost until their pictures are sent again. */
  async clearCache(): Promise<boolean> {
    try {
      await this.changes.run(async () => {
        await rm(this.root, { recursive: true, force: true })
        await mkdir(this.root, { recursive: true })
        this.contents.clear()
      })
      console.log('[ThumbnailCache] Cache cleared')
      return true
    } catch (error) {
      console.error('[ThumbnailCache] Failed to clear cache:', error)
      return false
    }
  }

  /** Waits for running changes, so that no half-written file is counted. Returns zeros if the files can't be read. */
  async getCacheStats(): Promise<{ sizeBytes: number; count: number }> {
    try {
      return await this.changes.run(async () => {
        const stats = { sizeBytes: 0, count: 0 }
        for (const folder of await this.tvFolders()) {
          const files = await filesIn(folder)
          const sizes = await Promise.all(files.map(async (file) => (await stat(join(folder, file))).size))
          stats.sizeBytes += sizes.reduce((sum, size) => sum + size, 0)
          stats.count += sizes.length
        }
        return stats
      })
    } catch (error) {
      console.error('[ThumbnailCache] Failed to get cache stats:', error)
      return { sizeBytes: 0, count: 0 }
    }
  }

  /** Lists the pieces whose thumbnail from the TV is saved. Pieces that only have Orvella's preview are missing. */
  async listPiecesWithTvThumbnail(tvKey: Key): Promise<CachedThumbnail[]> {
    if (!tvKey) return []
    await this.ready
    try {
      const files = await filesIn(this.folderOf(tvKey))
      return files
        .flatMap((file) => parseTvThumbnailFileName(file) ?? [])
        .sort((left, right) => left.contentId.localeCompare(right.contentId))
    } catch (error) {
      console.error('[ThumbnailCache] Failed to list cached content ids:', error)
      return []
    }
  }

  private folderOf(tvKey: TvKey): string {
    return join(this.root, safeFileName(tvKey))
  }

  private async tvFolders(): Promise<string[]> {
    const entries = await entriesIn(this.root)
    return entries.filter((entry) => entry.isDirectory()).map(({ name }) => join(this.root, name))
  }

  private contentsOf(folder: string): Promise<Map<string, string[]>> {
    const known = this.contents.get(folder)
    if (known) return known
    const contents = filesIn(folder).then((files) => {
      const byPiece = new Map<string, string[]>()
      for (const file of files)
        byPiece.set(idInFileName(file), [...(byPiece.get(idInFileName(file)) ?? []), file])
      return byPiece
    })
    this.contents.set(folder, contents)
    contents.catch(() => this.contents.delete(folder))
    return contents
  }

  private async filesOf(folder: string, contentId: string): Promise<string[]> {
    const files = (await this.contentsOf(folder)).get(idInFileName(thumbnailFileName(contentId, null))) ?? []
    return files.filter((file) => isThumbnailOrPreviewOf(file, contentId))
  }

  private async readAsDataUriOrNull(file: string): Promise<string | null> {
    try {
      return `data:image/jpeg;base64,${await readFile(file, 'base64')}`
    } catch {
      return null
    }
  }

  private async writeFile(tvKey: TvKey, file: string, picture: Buffer): Promise<string> {
    const folder = this.folderOf(tvKey)
    const path = join(folder, file)
    await mkdir(folder, { recursive: true })
    await replaceFile(path, picture, { flush: false })
    const contents = await this.contentsOf(folder)
    const files = contents.get(idInFileName(file)) ?? []
    if (!files.includes(file)) contents.set(idInFileName(file), [...files, file])
    return path
  }

  private async removeFiles(
    tvKey: TvKey,
    contentId: string,
    isGone: (file: string) => boolean,
  ): Promise<void> {
    const folder = this.folderOf(tvKey)
    const files = (await this.filesOf(folder, contentId)).filter(isGone)
    if (files.length === 0) return
    await removeAll(folder, files)
    const contents = await this.contentsOf(folder)
    const piece = idInFileName(files[0]!)
    contents.set(
      piece,
      contents.get(piece)!.filter((file) => !files.includes(file)),
    )
  }

  /**
   * Deletes those thumbnails of earlier Orvella versions whose paths don't say for certain to which TV and piece they
   * belong.
   */
  private async removeFilesOfEarlierVersions(): Promise<void> {
    try {
      mkdirSync(this.root, { recursive: true })
      await removeAll(this.root, (await filesIn(this.root)).filter(isPicture))
      for (const folder of await this.tvFolders()) {
        const files = (await filesIn(folder)).filter(
          (file) => isPicture(file) && !(file.includes('__') && isFileNameUniqueToPiece(file)),
        )
        await removeAll(folder, files)
      }
    } catch (error) {
      console.error('[ThumbnailCache] Failed to init cache:', error)
    }
  }
}

const idInFileName = (file: string) => file.slice(0, file.indexOf('__'))

const isPicture = (file: string) => /\.jpg$/i.test(file)

async function filesIn(folder: string): Promise<string[]> {
  return (await entriesIn(folder)).filter((entry) => entry.isFile()).map(({ name }) => name)
}

/** Returns the entries of a folder. A missing folder counts as empty, because its TV has no thumbnails yet. */
async function entriesIn(folder: string): Promise<Dirent[]> {
  try {
    return await readdir(folder, { withFileTypes: true })
  } catch (error) {
    if (hasCode(error, 'ENOENT')) return []
    throw error
  }
}

const removeAll = (folder: string, files: string[]) =>
  Promise.all(files.map((file) => rm(join(folder, file), { force: true })))
