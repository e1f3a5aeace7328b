import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto'

/**
 * The format of the store's file: a header with the number of entries, then the entries, each encrypted ("sealed")
 * separately. So a change only has to encrypt one entry, and any damage to the file is detected.
 */
const MARK = Buffer.from('orvella-store-1\n')
const HEADER_SIZE = MARK.length + 4
const IV_SIZE = 12
const TAG_SIZE = 16
const CIPHER = 'aes-256-gcm'

export type SealKey = Buffer

export const sealKeyFrom = (secret: string): SealKey => createHash('sha256').update(secret).digest()

export function fileHeader(entryCount: number): Buffer {
  const header = Buffer.alloc(HEADER_SIZE)
  MARK.copy(header)
  header.writeUInt32LE(entryCount, MARK.length)
  return header
}

export function sealEntry(text: string, key: SealKey): Buffer {
  const iv = randomBytes(IV_SIZE)
  const cipher = createCipheriv(CIPHER, key, iv)
  // Passed as bytes, because for a string the cipher would reserve three times its length.
  const content = cipher.update(Buffer.from(text))
  cipher.final()
  const size = Buffer.alloc(4)
  size.writeUInt32LE(content.length)
  return Buffer.concat([size, iv, cipher.getAuthTag(), content])
}

/**
 * Decrypts all entries of a file, and also returns their encrypted form. Throws if any byte is missing, added or
 * changed.
 */
export function openEntries(file: Buffer, key: SealKey): { text: string; sealed: Buffer }[] {
  if (!file.subarray(0, MARK.length).equals(MARK)) throw new Error('Not a store of this application')
  const count = file.readUInt32LE(MARK.length)
  const entries = []
  let start = HEADER_SIZE
  for (let i = 0; i < count; i++) {
    const ivStart = start + 4
    const tagStart = ivStart + IV_SIZE
    const contentStart = tagStart + TAG_SIZE
    const end = contentStart + file.readUInt32LE(start)
    const decipher = createDecipheriv(CIPHER, key, file.subarray(ivStart, tagStart))
    decipher.setAuthTag(file.subarray(tagStart, contentStart))
    const content = decipher.update(file.subarray(contentStart, end))
    decipher.final()
    entries.push({ text: content.toString('utf8'), sealed: file.subarray(start, end) })
    start = end
  }
  if (start !== file.length) throw new Error('The store goes on after its last entry')
  return entries
}
