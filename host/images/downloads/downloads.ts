import { writeFile } from 'node:fs/promises'
import {
  ARTIC_DOWNLOAD_TIMEOUT_MS,
  isArticImageUrl,
  proxyArticImageUrl,
} from '../../../shared/pictureUrls/articUrl'
import { codedError } from '../../../shared/errorCodes'
import type { Size } from '../../../shared/frameMatting'
import { uncroppedUnsplashUrl } from '../../../shared/pictureUrls/unsplashUrl'
import { ConnectionFailure, PictureUnavailable, type DownloadRetries } from './downloadRetries'
import { withFastJpegOutput } from '../operations/encoding'
import { assertImageWithinLimits } from '../decoding/imageLimits'
import type { PictureFiles } from '../pictureFiles'
import { abortAfterSilence } from './abortAfterSilence'
import { readBodyOrNullIfTooLong } from './readBodyOrNullIfTooLong'
import type { SharpLoader } from '../decoding/sharpLoader'

export interface DownloadTools {
  files: PictureFiles
  /** The account server's base address. Some museum pictures are downloaded through this server. */
  accountServer: string
  /**
   * The developers' website and mail address. They are sent with each request for a picture, because some museums ask
   * for them.
   */
  contact?: string
  /**
   * A download fails if the server sends nothing for this many milliseconds. Pictures from artic.edu get more time.
   */
  timeLimits: { original: number; resized: number }
  retries: DownloadRetries
}

/** The size limit of a download. Without a limit, a server could send data until the host's memory is full. */
const MOST_BYTES = 200 * 1024 * 1024

/**
 * Downloads a picture into a file and returns the file's path. Stores the bytes unchanged, without checking whether
 * they really are a picture.
 */
export async function downloadOriginal(
  tools: DownloadTools,
  imageUrl: string,
  saveFolder: string | null,
): Promise<string> {
  const { files, timeLimits } = tools
  const bytes = await fetchBytes(imageUrl, tools, timeLimits.original, 'Orvella/1.0')
  return files.create({ namePrefix: 'frame-original', saveFolder }, (path) => writeFile(path, bytes))
}

/**
 * Downloads a picture without storing it, for `saveBytesResizedToFill`. Still sends the `User-Agent` of earlier
 * versions, because some picture servers may only accept that one.
 */
export const downloadIntoMemory = (tools: DownloadTools, imageUrl: string): Promise<Buffer> =>
  fetchBytes(imageUrl, tools, tools.timeLimits.resized, 'Kelvaro/1.0')

/** Resizes and crops a downloaded picture to fill the given size. The part that stands out most stays visible. */
export async function saveBytesResizedToFill(
  images: SharpLoader,
  bytes: Buffer,
  { width, height }: Size,
  outputPath: string,
): Promise<void> {
  const sharp = images.getSharp()
  const picture = await images.toDecodable(bytes)
  assertImageWithinLimits(await sharp(picture).metadata())
  const filled = sharp(picture).autoOrient().resize(width, height, { fit: 'cover', position: 'attention' })
  await withFastJpegOutput(filled).toFile(outputPath)
}

/**
 * Returns the address and the time limit with which a picture is downloaded. Pictures from artic.edu are downloaded
 * through the account server, and get more time.
 */
export const downloadAddressAndTimeout = (
  imageUrl: string,
  defaultTimeout: number,
  accountServer: string,
): { imageUrl: string; timeout: number } =>
  isArticImageUrl(imageUrl)
    ? {
        imageUrl: proxyArticImageUrl(imageUrl, accountServer),
        timeout: Math.max(defaultTimeout, ARTIC_DOWNLOAD_TIMEOUT_MS),
      }
    : { imageUrl, timeout: defaultTimeout }

/** The headers of each request for a picture. Some museums' servers refuse programs that send no contact address. */
export const userAgentHeaders = (contact?: string, product = 'Orvella/1.0') => ({
  'User-Agent': contact ? `${product} (${contact})` : product,
})

function fetchBytes(
  sourceUrl: string,
  { accountServer, contact, retries }: Pick<DownloadTools, 'accountServer' | 'contact' | 'retries'>,
  timeLimit: number,
  product: string,
): Promise<Buffer> {
  const { imageUrl, timeout } = downloadAddressAndTimeout(
    uncroppedUnsplashUrl(sourceUrl),
    timeLimit,
    accountServer,
  )
  return retries.retryTemporaryFailures(websiteOf(imageUrl), () =>
    fetchBytesOnce(imageUrl, timeout, userAgentHeaders(contact, product)),
  )
}

/** The beginning of an address, up to the host name. Invalid addresses don't throw here, but when they are loaded. */
const websiteOf = (url: string) => url.split('/', 3).join('/')

async function fetchBytesOnce(
  imageUrl: string,
  silentMs: number,
  headers: Record<string, string>,
): Promise<Buffer> {
  const { signal, heard } = abortAfterSilence(silentMs)
  const fail = (cause: unknown) => {
    if (signal.aborted) {
      throw codedError('DOWNLOAD_FAILED', 'The picture took too long to download. Try again.', { cause })
    }
    const message = "Orvella couldn't download the picture. Check your internet connection, then try again."
    throw new ConnectionFailure(message, { cause })
  }
  const response = await fetch(imageUrl, { signal, headers }).catch(fail)
  if (!response.ok) {
    await response.body?.cancel()
    throw new PictureUnavailable(response.status)
  }
  const bytes = await readBodyOrNullIfTooLong(response, MOST_BYTES, heard).catch(fail)
  if (!bytes) throw codedError('DOWNLOAD_FAILED', 'The picture is too large to download.')
  return bytes
}
