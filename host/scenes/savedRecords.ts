import { isObject } from '../../shared/jsonObject'
import { SerialQueue } from '../../shared/serialQueue'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import type { ThumbnailFolders } from './thumbnailFolders'

const NOT_SAVED = "Orvella couldn't save your scenes. Try again."

/** A list of records in the key-value store, as `{ <member>: [ … ] }`. Each record has a folder of thumbnails. */
export class SavedRecords<T extends { id: string }> {
  private readonly changes = new SerialQueue()

  constructor(
    private readonly storage: AtomicStorageService,
    private readonly key: string,
    private readonly member: string,
    private readonly thumbnails: ThumbnailFolders,
  ) {}

  /** Returns copies of the stored records. Changing them changes nothing until `replaceAll` is called. */
  read(): T[] {
    const stored = this.storage.view<Record<string, unknown[]>>(this.key, this.isList)
    return structuredClone((stored?.[this.member] ?? []).filter(isObject)) as unknown as T[]
  }

  find(id: string): T | null {
    return this.read().find((record) => record.id === id) ?? null
  }

  /** Throws if the records can't be saved, so that the user learns that a change is lost. */
  async replaceAll(records: readonly T[]): Promise<void> {
    const isSaved = await this.storage.atomicWrite(this.key, { [this.member]: records }, this.isList)
    if (!isSaved) throw new Error(NOT_SAVED)
  }

  /**
   * Calls `work` with copies of the records. Saves nothing: `work` has to call `replaceAll`. Only one `work` runs at a
   * time, because each reads the whole list and writes it back.
   */
  runExclusively<R>(work: (copies: T[]) => R | Promise<R>): Promise<R> {
    return this.changes.run(() => work(this.read()))
  }

  /** Changes a record and returns it, or null if it doesn't exist. Writes nothing if `change` returns false. */
  edit(id: string, change: (record: T) => boolean | void): Promise<T | null> {
    return this.runExclusively(async (records) => {
      const record = records.find((one) => one.id === id)
      if (!record) return null
      if (change(record) !== false) await this.replaceAll(records)
      return record
    })
  }

  /** Removes records and their thumbnails. Returns how many were removed. */
  removeWhere(isGone: (record: T) => boolean): Promise<number> {
    return this.runExclusively((records) => this.saveAllExcept(records, isGone))
  }

  /** Like `removeWhere`, for callers inside `runExclusively`. */
  async saveAllExcept(records: readonly T[], isGone: (record: T) => boolean): Promise<number> {
    const gone = records.filter(isGone)
    if (gone.length === 0) return 0
    await this.replaceAll(records.filter((record) => !gone.includes(record)))
    for (const { id } of gone) await this.thumbnails.removeFolder(id)
    return gone.length
  }

  private readonly isList = (value: unknown) => isObject(value) && Array.isArray(value[this.member])
}

const LONGEST_NAME = 120

/** Returns an empty text if there is no name. */
export const trimAndShortenName = (name: unknown): string =>
  name == null ? '' : String(name).trim().slice(0, LONGEST_NAME)
