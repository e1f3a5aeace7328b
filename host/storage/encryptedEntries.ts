import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto'

// The format of the file in which `AtomicStorageService` keeps the host's data: a header with the number of entries,
// followed by the entries. Each entry is encrypted separately, so that a change only has to encrypt one entry. Any
// damage to the file is detected.

const MARK = Buffer.from('orvella-store-1\n')
const HEADER_SIZE = MARK.length + 4
const IV_SIZE = 12
const TAG_SIZE = 16
const CIPHER = 'aes-256-gcm'

export type EncryptionKey = Buffer

export const encryptionKeyFrom = (secret: string): EncryptionKey =>
  createHash('sha256').update(secret).digest()

export function createStoreHeader(entryCount: number): Buffer {
  const header = Buffer.alloc(HEADER_SIZE)
  MARK.copy(header)
  header.writeUInt32LE(entryCount, MARK.length)
  return header
}

/** Encrypts several texts as one. The caller doesn't join them, because joining long strings is slow. */
export const encryptEntry = (texts: readonly string[], key: EncryptionKey): Buffer =>
  encryptWith(randomBytes(IV_SIZE), texts, key)

/**
 * Whether an encrypted entry contains exactly these texts. Encrypts them with the entry's own IV and compares the
 * results, because this is much faster than converting the entry to a string. The new result must never be stored,
 * because encryption is only safe if each stored entry has another IV.
 */
export function hasContent(entry: Buffer, texts: readonly string[], key: EncryptionKey): boolean {
  const iv = entry.subarray(4, 4 + IV_SIZE)
  return encryptWith(iv, texts, key).equals(entry)
}

function encryptWith(iv: Buffer, texts: readonly string[], key: EncryptionKey): Buffer {
  const cipher = createCipheriv(CIPHER, key, iv)
  // The texts are converted to bytes first, because the cipher would reserve three times as much memory for a string.
  const contents = texts.map((text) => cipher.update(Buffer.from(text)))
  cipher.final()
  const size = Buffer.alloc(4)
  size.writeUInt32LE(contents.reduce((sum, { length }) => sum + length, 0))
  return Buffer.concat([size, iv, cipher.getAuthTag(), ...contents])
}

export interface DecryptedEntry {
  text: string
  encrypted: Buffer
}

/** Decrypts all entries of a file. Throws if any byte is missing, added or changed. */
export function decryptStoreFile(bytes: Buffer, key: EncryptionKey): DecryptedEntry[] {
  if (!bytes.subarray(0, MARK.length).equals(MARK)) throw new Error('Not a store of this application')
  const count = bytes.readUInt32LE(MARK.length)
  const entries = decryptEntries(bytes.subarray(HEADER_SIZE), key)
  if (entries.length !== count) throw new Error(`The store has ${entries.length} entries instead of ${count}`)
  return entries
}

/** Decrypts entries that follow each other. Throws if they don't fill the bytes exactly. */
export function decryptEntries(bytes: Buffer, key: EncryptionKey): DecryptedEntry[] {
  const entries = []
  for (let start = 0; start < bytes.length;) {
    const ivStart = start + 4
    const tagStart = ivStart + IV_SIZE
    const contentStart = tagStart + TAG_SIZE
    const end = contentStart + bytes.readUInt32LE(start)
    const decipher = createDecipheriv(CIPHER, key, bytes.subarray(ivStart, tagStart))
    decipher.setAuthTag(bytes.subarray(tagStart, contentStart))
    const content = decipher.update(bytes.subarray(contentStart, end))
    decipher.final()
    entries.push({ text: content.toString('utf8'), encrypted: bytes.subarray(start, end) })
    start = end
  }
  return entries
}
