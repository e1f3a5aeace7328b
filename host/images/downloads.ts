import { ARTIC_DOWNLOAD_TIMEOUT_MS, isArticImageUrl, proxyArticImageUrl } from '../../shared/articUrl'
import type { Size } from '../../shared/frameMatting'
import { uncroppedUnsplashUrl } from '../../shared/unsplashUrl'
import { encodeForPanel } from './encoding'
import type { DecodingTools, DownloadTools } from './pictureTools'
import { assertImageWithinLimits } from './imageLimits'
import { readBodyUpTo } from './readBodyUpTo'

/** The size limit of a download. Without a limit, a server could send data until the host's memory is full. */
const MOST_BYTES = 200 * 1024 * 1024

/** Downloads a picture and stores it unchanged, without checking whether it really is a picture. */
export async function downloadOriginal(
  tools: DownloadTools,
  imageUrl: string,
  saveFolder: string | null,
): Promise<string> {
  const { files, timeLimits } = tools
  const bytes = await fetchBytes(imageUrl, tools, timeLimits.original, 'Orvella/1.0')
  const target = await files.resolveSavePath('frame-original', saveFolder)
  await files.withAccess(target.saveDir, () => files.save(target, bytes))
  return target.outputPath
}

/** Downloads a picture that `resizeDownload` resizes at once. */
export const downloadToResize = (tools: DownloadTools, imageUrl: string): Promise<Buffer> =>
  fetchBytes(imageUrl, tools, tools.timeLimits.resized, 'Kelvaro/1.0')

/**
 * Resizes and crops a downloaded picture to fill the given size, and saves it. The part that stands out most stays
 * visible.
 */
export async function resizeDownload(
  { images, files }: DecodingTools,
  bytes: Buffer,
  { width, height }: Size,
  saveFolder: string | null,
): Promise<string> {
  const sharp = images.getSharp()
  const picture = await images.toDecodable(bytes)
  assertImageWithinLimits(await sharp(picture).metadata())
  const filled = sharp(picture).autoOrient().resize(width, height, { fit: 'cover', position: 'attention' })
  const jpeg = await encodeForPanel(filled).toBuffer()
  const target = await files.resolveSavePath('frame', saveFolder)
  await files.withAccess(target.saveDir, () => files.save(target, jpeg))
  return target.outputPath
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
export const pictureRequestHeaders = (contact?: string, product = 'Orvella/1.0') => ({
  'User-Agent': contact ? `${product} (${contact})` : product,
})

async function fetchBytes(
  sourceUrl: string,
  { accountServer, contact }: Pick<DownloadTools, 'accountServer' | 'contact'>,
  timeLimit: number,
  product: string,
): Promise<Buffer> {
  const { imageUrl, timeout } = downloadAddressAndTimeout(
    uncroppedUnsplashUrl(sourceUrl),
    timeLimit,
    accountServer,
  )
  const signal = AbortSignal.timeout(timeout)
  const failed = (cause: unknown) => {
    const reason = signal.aborted
      ? 'The picture took too long to download. Try again.'
      : "Orvella couldn't download the picture. Check your internet connection, then try again."
    return new Error(reason, { cause })
  }
  const response = await fetch(imageUrl, { signal, headers: pictureRequestHeaders(contact, product) }).catch(
    (error) => {
      throw failed(error)
    },
  )
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(`Request failed with status code ${response.status}`)
  }
  const bytes = await readBodyUpTo(response, MOST_BYTES).catch((error) => {
    throw failed(error)
  })
  if (!bytes) throw new Error('The picture is too large to download.')
  return bytes
}
