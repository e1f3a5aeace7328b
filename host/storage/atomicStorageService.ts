import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { renameWithRetriesSync } from '../../platform/busyFiles'
import { StoreJournal } from './storeJournal'
import { readStoreFile, UnreadableStoreError } from './readStoreFile'
import { replaceFileSync } from './replaceFile'
import {
  createStoreHeader,
  decryptEntries,
  decryptStoreFile,
  encryptEntry,
  encryptionKeyFrom,
  hasContent,
  type DecryptedEntry,
  type EncryptionKey,
} from './encryptedEntries'

/**
 * Describes which values are valid. "object" also allows arrays. A function must return something truthy for a valid
 * value.
 */
export type ValueSchema = 'string' | 'object' | ((value: unknown) => unknown)

export type DeepReadonly<T> = T extends (infer Item)[]
  ? readonly DeepReadonly<Item>[]
  : T extends object
    ? { readonly [K in keyof T]: DeepReadonly<T[K]> }
    : T

export interface StorageOptions {
  /** The application's data folder. */
  folder: string
  /**
   * The key that encrypts the file, so that it isn't plain text. The real protection is that only this system user can
   * open the file.
   */
  key: string
  now?: () => number
}

/**
 * A stored value. Its JSON isn't kept, because large values would then need more than twice the memory. It is decrypted
 * again if it is needed.
 */
interface Entry {
  encrypted: Buffer
  /** The length of the value's JSON. Most changes also change it, so it is compared first. */
  jsonLength: number
  /**
   * The object that `view` returns. It is parsed at the first call of `view`. The methods called "…WithoutCopy" store
   * the written object here instead.
   */
  held?: unknown
}

const FILE_NAME = 'orvella-storage'
/** Marks a deleted value in the separate file with the latest changes. No value's JSON is an empty text. */
const DELETED = ''

/**
 * The host's key-value store. Only `openForWriting` throws: a failed read returns the caller's default, a failed write
 * returns false and keeps the earlier value. Each operation is finished when its method returns. So if a caller reads
 * and writes without an `await` in between, it can't overwrite another caller's change.
 */
export class AtomicStorageService {
  private readonly file: string
  private readonly temp: string
  private readonly key: EncryptionKey
  private readonly now: () => number
  private readonly journal: StoreJournal
  private entries: Map<string, Entry> | null = null
  private writable = false

  constructor({ folder, key, now = Date.now }: StorageOptions) {
    this.file = join(folder, FILE_NAME)
    this.temp = `${this.file}.tmp`
    this.key = encryptionKeyFrom(key)
    this.now = now
    this.journal = new StoreJournal(`${this.file}.changes`, this.key, now)
  }

  /**
   * Reads the file again, because another copy of Orvella may have changed it since the first read. Then allows
   * writing. A damaged file is renamed first, so that it isn't overwritten. If the renaming fails, nothing can be
   * written. Throws if the system refuses to read the file. Orvella must not start then: the user would see an empty
   * application, although the file may be undamaged. Call this only when no other copy of Orvella runs, because the two
   * copies would overwrite each other's changes.
   */
  openForWriting(): void {
    try {
      this.entries = this.readEntries()
      this.writable = true
    } catch (error) {
      if (error instanceof UnreadableStoreError) throw error
      this.entries = new Map()
      this.writable = this.setAside(error)
    }
  }

  /** Returns a copy of the value, or `defaultValue` if the value is missing or invalid. */
  atomicRead<T>(key: string, schema: ValueSchema | null, defaultValue: T): Promise<T>
  atomicRead<T = unknown>(key: string, schema?: ValueSchema | null): Promise<T | null>
  atomicRead(key: string, schema: ValueSchema | null = null, defaultValue: unknown = null): Promise<unknown> {
    return Promise.resolve(this.read(key, schema, defaultValue, (entry) => this.decryptAndParse(entry)))
  }

  /** Returns the stored value itself, synchronously and without copying it. Never change it. */
  view<T>(key: string, schema: ValueSchema | null = null): DeepReadonly<T> | null {
    return this.read(
      key,
      schema,
      null,
      (entry) => (entry.held ??= this.decryptAndParse(entry)),
    ) as DeepReadonly<T> | null
  }

  /** Returns false if the value is invalid or can't be saved. */
  atomicWrite(key: string, value: unknown, schema: ValueSchema | null = null): Promise<boolean> {
    return Promise.resolve(validateOrLog(key, value, schema) && this.writeAll({ [key]: value }))
  }

  /**
   * Writes a large value that the caller never changes afterwards. `view` returns this same object, so the value
   * needn't be parsed again after each write.
   */
  atomicWriteWithoutCopy(key: string, value: unknown, schema: ValueSchema | null = null): Promise<boolean> {
    return Promise.resolve(validateOrLog(key, value, schema) && this.writeAll({ [key]: value }, true))
  }

  /**
   * Writes several large values at once that the caller never changes afterwards. After a crash, either all of them are
   * changed or none. `view` returns the written objects themselves.
   */
  atomicWriteAllWithoutCopy(values: Readonly<Record<string, unknown>>): Promise<boolean> {
    return Promise.resolve(this.writeAll(values, true))
  }

  /** Also returns true if there is no such value. False only if the change can't be saved. */
  atomicDelete(key: string): Promise<boolean> {
    return Promise.resolve(this.delete(key))
  }

  /**
   * Writes all values into the store's own file, and deletes the separate file with the latest changes. Call this when
   * Orvella quits, because earlier versions of Orvella only read the store's own file.
   */
  writeChangesIntoStoreFile(): void {
    try {
      if (this.writable && this.journal.exists) this.replaceAll(this.loadEntriesOnce())
    } catch (error) {
      console.error('[Storage] Could not write the store as a whole:', error)
    }
  }

  private read(
    key: string,
    schema: ValueSchema | null,
    fallback: unknown,
    valueOf: (entry: Entry) => unknown,
  ) {
    try {
      const entry = this.loadEntriesOnce().get(key)
      const value = entry && valueOf(entry)
      if (value == null) return fallback
      if (isValid(value, schema)) return value
      console.warn(`[Storage] "${key}" holds something unexpected; its default is used`)
    } catch (error) {
      console.error(`[Storage] Could not read "${key}":`, error)
    }
    return fallback
  }

  private writeAll(values: Readonly<Record<string, unknown>>, isHeld = false): boolean {
    try {
      const entries = this.loadEntriesOnce()
      const changed = new Map(entries)
      const encryptedChanges: Buffer[] = []
      for (const [key, value] of Object.entries(values)) {
        const text = JSON.stringify(value) as string | undefined
        if (text === undefined) throw new Error('The value has no JSON form')
        const entry = entries.get(key)
        if (entry?.jsonLength === text.length && hasContent(entry.encrypted, contentOf(key, text), this.key))
          continue
        const encrypted = encryptEntry(contentOf(key, text), this.key)
        changed.set(key, { encrypted, jsonLength: text.length, ...(isHeld && { held: value }) })
        encryptedChanges.push(encrypted)
      }
      if (encryptedChanges.length > 0) this.save(changed, encryptedChanges)
      return true
    } catch (error) {
      console.error(`[Storage] Could not write "${Object.keys(values).join('", "')}":`, error)
      return false
    }
  }

  private delete(key: string): boolean {
    try {
      const entries = new Map(this.loadEntriesOnce())
      if (entries.delete(key)) this.save(entries, [encryptEntry(contentOf(key, DELETED), this.key)])
      return true
    } catch (error) {
      console.error(`[Storage] Could not delete "${key}":`, error)
      return false
    }
  }

  private loadEntriesOnce(): Map<string, Entry> {
    return (this.entries ??= this.readEntries())
  }

  private readEntries(): Map<string, Entry> {
    const stored = this.readFile()
    const entries = new Map<string, Entry>()
    for (const { text: content, encrypted } of [...stored, ...this.journal.readChanges(stored)]) {
      const [key, text] = splitContent(content)
      if (text === DELETED) entries.delete(key)
      else entries.set(key, { encrypted, jsonLength: text.length })
    }
    return entries
  }

  private readFile(): DecryptedEntry[] {
    const content = readStoreFile(this.file)
    return content ? decryptStoreFile(content, this.key) : []
  }

  private decryptAndParse({ encrypted }: Entry): unknown {
    const [{ text }] = decryptEntries(encrypted, this.key) as [DecryptedEntry]
    return JSON.parse(splitContent(text)[1])
  }

  /**
   * Saves the store. `entries` are all its entries. `encryptedChanges` are only the changed ones, and usually nothing
   * else is written to disk.
   */
  private save(entries: Map<string, Entry>, encryptedChanges: readonly Buffer[]): void {
    if (!this.writable) throw new Error('The store is closed to writing')
    if (!this.journal.appendIfRoom(encryptedChanges)) this.replaceAll(entries)
    this.entries = entries
  }

  /**
   * Writes a new file and then replaces the old one by it, so that neither a crash nor a power cut leaves half a file.
   */
  private replaceAll(entries: Map<string, Entry>): void {
    mkdirSync(dirname(this.file), { recursive: true })
    replaceFileSync(this.file, this.temp, (file) => {
      writeFileSync(file, createStoreHeader(entries.size))
      for (const { encrypted } of entries.values()) writeFileSync(file, encrypted)
    })
    this.journal.clearAfterStoreWrite([...entries.values()].map(({ encrypted }) => encrypted))
  }

  /** Renames a damaged file instead of overwriting it, because it may still be possible to rescue its content. */
  private setAside(reason: unknown): boolean {
    const aside = `${this.file}.damaged-${this.now()}`
    try {
      renameWithRetriesSync(this.file, aside)
      this.journal.setAside()
      console.error(`[Storage] The store could not be read and was set aside as ${aside}:`, reason)
      return true
    } catch (error) {
      console.error(
        '[Storage] The store can neither be read nor set aside; nothing will be saved:',
        reason,
        error,
      )
      return false
    }
  }
}

/** The texts that are encrypted for an entry. `text` is the value as JSON. */
const contentOf = (key: string, text: string) => [`${JSON.stringify(key)}\n`, text]

/** Returns the key and the JSON of a decrypted entry. */
function splitContent(content: string): [key: string, text: string] {
  const lineEnd = content.indexOf('\n')
  return [JSON.parse(content.slice(0, lineEnd)) as string, content.slice(lineEnd + 1)]
}

function validateOrLog(key: string, value: unknown, schema: ValueSchema | null): boolean {
  if (isValid(value, schema)) return true
  console.error(`[Storage] Could not write "${key}": the value is not of the expected kind`)
  return false
}

function isValid(value: unknown, schema: ValueSchema | null): boolean {
  if (schema === 'string') return typeof value === 'string'
  if (schema === 'object') return typeof value === 'object' && value !== null
  return typeof schema === 'function' ? Boolean(schema(value)) : true
}
