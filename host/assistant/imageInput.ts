import { createHash } from 'node:crypto'
import {
  accessSync,
  closeSync,
  constants,
  mkdirSync,
  openSync,
  readSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { basename, isAbsolute, join } from 'node:path'
import type { JsonObject } from '../../shared/jsonObject'
import { pathOfLocalFileUrl } from '../../shared/pictureUrls/localFileUrl'
import { isWebAddress } from '../../shared/pictureUrls/webAddress'

/**
 * The largest pictures that an assistant may send, as data and as a file. If you change these limits, also change the
 * error messages and the descriptions of tools that name them.
 */
export const MAX_DATA_BYTES = 30 * 1024 * 1024
const MAX_FILE_BYTES = 150 * 1024 * 1024
const KINDS = 'JPEG, PNG, WebP, HEIC, AVIF or TIFF'

export type ImageInput = { kind: 'url'; url: string; cleanup(): void } | ImageFile

export interface ImageFile {
  kind: 'file'
  path: string
  /**
   * Call this when the picture is no longer needed. Deletes the temp file of a picture that was sent as data or
   * downloaded, unless another tool call still uses it. A file that the assistant has named is never deleted.
   */
  cleanup(): void
}

/** An error whose message is meant for the assistant. */
export class ImageInputError extends Error {
  override readonly name = 'ImageInputError'
}

/**
 * Checks the picture that an assistant passes, and returns its web address or its local file. Data is written to a temp
 * file first. The type of a file is determined by its first bytes, not by its name. Web addresses aren't opened here.
 */
export function resolveImageInput(
  { image_url, image_path, image_data }: JsonObject,
  { tempDir = join(tmpdir(), 'orvella-agent-images') } = {},
): ImageInput {
  const given = [image_url, image_path, image_data].filter((value) => value != null && value !== '')
  if (given.length !== 1) {
    throw new ImageInputError('Pass exactly one of image_url, image_path or image_data.')
  }
  const value = String(given[0])
  if (given[0] === image_path) return fromPath(value)
  if (given[0] === image_data) return fromData(value, tempDir)
  const url = value.trim()
  if (url.startsWith('data:')) return fromData(url, tempDir)
  const path = pathOfLocalFileUrl(url)
  if (path !== null) return fromPath(path)
  if (!isWebAddress(url)) {
    throw new ImageInputError(
      'image_url must be an http(s) link. For a file on this computer use image_path.',
    )
  }
  return { kind: 'url', url, cleanup: () => {} }
}

function fromPath(given: string): ImageFile {
  const path = given.replace(/^~(?=[/\\]|$)/, () => homedir())
  if (!isAbsolute(path)) {
    throw new ImageInputError(
      'image_path must be a full path to a file on this computer, e.g. /Users/name/Pictures/art.png.',
    )
  }
  const stats = statReadableFile(path)
  if (!stats.isFile()) throw new ImageInputError(`${path} isn't a file.`)
  if (stats.size > MAX_FILE_BYTES) {
    throw new ImageInputError('That image file is too large (over 150 MB).')
  }
  if (!imageExtension(firstBytes(path))) {
    throw new ImageInputError(`${basename(path)} isn't an image Orvella can use (${KINDS}).`)
  }
  return { kind: 'file', path, cleanup: () => {} }
}

function statReadableFile(path: string) {
  try {
    accessSync(path, constants.R_OK)
    return statSync(path)
  } catch (error) {
    const isRefused = ['EACCES', 'EPERM'].includes((error as NodeJS.ErrnoException).code ?? '')
    throw new ImageInputError(
      isRefused
        ? "Orvella can't open files from that folder (the App Store version is limited to its own files). Send the image as image_data instead."
        : `There's no file at ${path}.`,
    )
  }
}

function firstBytes(path: string): Buffer {
  const file = openSync(path, 'r')
  try {
    const bytes = Buffer.alloc(16)
    return bytes.subarray(0, readSync(file, bytes))
  } finally {
    closeSync(file)
  }
}

function fromData(given: string, tempDir: string): ImageFile {
  const text = given.trim()
  const encoded = text.startsWith('data:') ? text.slice(text.indexOf(',') + 1) : text
  return writeImageData(Buffer.from(encoded, 'base64'), tempDir)
}

/**
 * How many tool calls use each temp file now. Calls with the same picture share a file, because it is named after its
 * content.
 */
const uses = new Map<string, number>()

/** Writes a picture to a temp file. Throws an `ImageInputError` if the picture is too large or not supported. */
export function writeImageData(bytes: Buffer, tempDir = join(tmpdir(), 'orvella-agent-images')): ImageFile {
  if (bytes.length === 0) throw new ImageInputError("image_data is empty or isn't base64.")
  if (bytes.length > MAX_DATA_BYTES) {
    throw new ImageInputError(
      'image_data is too large (over 30 MB). Save the image to a file and pass image_path instead.',
    )
  }
  const extension = imageExtension(bytes.subarray(0, 16))
  if (!extension) throw new ImageInputError(`image_data isn't an image Orvella can use (${KINDS}).`)
  mkdirSync(tempDir, { recursive: true, mode: 0o700 })
  const name = createHash('sha256').update(bytes).digest('hex').slice(0, 16) + extension
  const path = join(tempDir, name)
  if (!uses.has(path)) writeFileSync(path, bytes, { mode: 0o600 })
  uses.set(path, (uses.get(path) ?? 0) + 1)
  let isDone = false
  return {
    kind: 'file',
    path,
    cleanup() {
      if (isDone) return
      isDone = true
      const left = uses.get(path)! - 1
      if (left > 0) return void uses.set(path, left)
      uses.delete(path)
      rmSync(path, { force: true })
    },
  }
}

const heicBrands = ['heic', 'heix', 'mif1', 'msf1', 'hevc']

/**
 * Finds the right file extension by a picture's first bytes, such as ".png". Null if they don't belong to a supported
 * picture.
 */
export function imageExtension(bytes: Buffer): string | null {
  const text = (from: number, to: number) => bytes.toString('latin1', from, to)
  if (text(0, 8) === '\x89PNG\r\n\x1a\n') return '.png'
  if (text(0, 3) === '\xff\xd8\xff') return '.jpg'
  if (text(0, 4) === 'RIFF' && text(8, 12) === 'WEBP') return '.webp'
  if (text(4, 8) === 'ftyp') {
    if (heicBrands.includes(text(8, 12))) return '.heic'
    if (['avif', 'avis'].includes(text(8, 12))) return '.avif'
  }
  return ['II*\0', 'MM\0*'].includes(text(0, 4)) ? '.tif' : null
}
