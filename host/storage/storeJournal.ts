import { createHash } from 'node:crypto'
import { closeSync, constants, existsSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { decryptEntries, type DecryptedEntry, type EncryptionKey } from './encryptedEntries'
import { readStoreFile } from './readStoreFile'

const MARK = Buffer.from('orvella-changes-1\n')
const ID_SIZE = 32
const HEADER_SIZE = MARK.length + ID_SIZE
/**
 * If the store is smaller than this (in bytes), each change rewrites the store's own file, because that is just as fast
 * as writing to a second file.
 */
const SMALLEST_STORE = 64 * 1024

/**
 * A second file beside the store's own file. It has the changes that were made since the store's file was written, so
 * that a small change of a large store writes only a few bytes. Its header has a hash of the store's content to which
 * the changes belong. Changes that are written together are read back completely or not at all.
 */
export class StoreJournal {
  /** How many bytes may still be appended before the store's own file has to be written again. */
  private room = 0
  /** The header that the next write must put at the start of the file. Null if the file has it already. */
  private header: Buffer | null = MARK
  /**
   * True if a part of the file couldn't be read. Such a file is renamed instead of deleted, because it may still be
   * possible to rescue its content.
   */
  private mustKeep = false

  constructor(
    private readonly file: string,
    private readonly key: EncryptionKey,
    private readonly now: () => number,
  ) {}

  /** True if there are changes that the store's file lacks. */
  get exists(): boolean {
    return this.header === null
  }

  /** Returns the changes that the store's file lacks. Call this before `appendIfRoom`. */
  readChanges(entriesOfStoreFile: readonly DecryptedEntry[]): DecryptedEntry[] {
    const header = this.resetHeaderAndRoom(entriesOfStoreFile.map(({ encrypted }) => encrypted))
    const content = readStoreFile(this.file)
    // Another header means that the store's file was written after these changes, and so contains them already.
    if (!content?.subarray(0, HEADER_SIZE).equals(header)) return []
    const changes = []
    let start = HEADER_SIZE
    try {
      while (start < content.length) {
        const end = start + 4 + content.readUInt32LE(start)
        if (end === start + 4 || end > content.length) break
        changes.push(...decryptEntries(content.subarray(start + 4, end), this.key))
        start = end
      }
    } catch (error) {
      console.error('[Storage] Some changes could not be read:', error)
    }
    this.header = null
    this.mustKeep = content.subarray(start).some((byte) => byte !== 0)
    // If a power cut has left half a change at the end, nothing more is appended, because nothing after that half could
    // be read.
    this.room = start === content.length ? this.room - content.length : 0
    return changes
  }

  /**
   * Appends changed entries. Returns false if this fails, or if the file would get too large. The caller must then
   * write the store's own file.
   */
  appendIfRoom(entries: readonly Buffer[]): boolean {
    const length = Buffer.alloc(4)
    const size = entries.reduce((sum, { length }) => sum + length, 0)
    length.writeUInt32LE(size)
    const group = Buffer.concat([...(this.header ? [this.header] : []), length, ...entries])
    if (group.length > this.room) return false
    try {
      // If the header was written earlier, the file must still exist. A missing file isn't created again, because the
      // new file would have no header.
      const flags = this.header ? constants.O_CREAT | constants.O_TRUNC : constants.O_APPEND
      const file = openSync(this.file, constants.O_WRONLY | flags, 0o600)
      try {
        writeFileSync(file, group)
      } finally {
        closeSync(file)
      }
    } catch {
      this.room = 0
      return false
    }
    this.header = null
    this.room -= group.length
    return true
  }

  /**
   * Removes the file with the changes, and prepares a new one. Call this after the store's own file was written.
   * The new file's header says that its changes belong to the content that was written.
   */
  clearAfterStoreWrite(writtenEntries: readonly Buffer[]): void {
    this.resetHeaderAndRoom(writtenEntries)
    try {
      if (this.mustKeep) renameSync(this.file, `${this.file}.damaged-${this.now()}`)
      else rmSync(this.file, { force: true })
    } catch (error) {
      // The old file does no harm if it stays: its header doesn't fit the store's new content, so its changes will be
      // ignored.
      console.warn('[Storage] The file with the earlier changes could not be removed:', error)
    }
    this.mustKeep = false
  }

  /**
   * Renames the file with the changes instead of deleting it. Call this when the store's own file was damaged and has
   * been renamed.
   */
  setAside(): void {
    this.mustKeep = existsSync(this.file)
    this.clearAfterStoreWrite([])
  }

  private resetHeaderAndRoom(entries: readonly Buffer[]): Buffer {
    const id = createHash('sha256')
    // For the hash, the first 32 bytes of each entry are enough, because they contain random bytes.
    for (const entry of entries) id.update(entry.subarray(0, 32))
    const size = entries.reduce((sum, { length }) => sum + length, 0)
    this.room = size < SMALLEST_STORE ? 0 : size
    return (this.header = Buffer.concat([MARK, id.digest()]))
  }
}
