import { readFile } from 'node:fs/promises'
import { pathOfLocalFileUrl } from '../../shared/pictureUrls/localFileUrl'
import { messageOf } from '../../shared/messageOf'
import { userAgentHeaders } from '../images/downloads/downloads'
import type { PictureWork } from '../images/process/pictureWork'
import { readBodyOrNullIfTooLong } from '../images/downloads/readBodyOrNullIfTooLong'
import { isWebAddress } from '../../shared/pictureUrls/webAddress'
import { MAX_DATA_BYTES } from './imageInput'

const LINK_TIMEOUT_MS = 15_000

/**
 * The most characters that all previews of an answer may have together. Claude Desktop refuses answers of more than
 * 1 MB, and an answer contains each preview and the text twice.
 */
const LONGEST_PREVIEWS = 400_000

export interface Thumbnail {
  /** The picture's bytes as base64. */
  data: string
  mimeType: 'image/jpeg'
}

export type MakeThumbnail = (source: string | null | undefined) => Promise<Thumbnail | null>

/**
 * Returns a function that makes a small copy of a picture for an AI app. That function takes an address that starts
 * with http or `local-file://`, not a path. It returns null if the picture can't be read, so that the tool still works.
 */
export const createThumbnailMaker =
  (images: Pick<PictureWork, 'createPreviewForAiApp'>, contact?: string): MakeThumbnail =>
  async (source) => {
    if (!source) return null
    try {
      const small = await images.createPreviewForAiApp(await readPicture(source, contact))
      return { data: small.toString('base64'), mimeType: 'image/jpeg' }
    } catch (error) {
      console.warn(`[Assistant] couldn't make a preview: ${messageOf(error)}`)
      return null
    }
  }

async function readPicture(source: string, contact?: string): Promise<Buffer> {
  const path = pathOfLocalFileUrl(source)
  if (path !== null) return readFile(path)
  // Web addresses are opened, but plain paths aren't. A server's answer could contain the path of one of the user's
  // files, or on Windows a path that connects to another computer.
  if (!isWebAddress(source)) throw new Error('Not the address of a picture')
  const response = await fetch(source, {
    signal: AbortSignal.timeout(LINK_TIMEOUT_MS),
    headers: userAgentHeaders(contact),
  })
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(`HTTP ${response.status}`)
  }
  const bytes = await readBodyOrNullIfTooLong(response, MAX_DATA_BYTES)
  if (!bytes) throw new Error('The picture is too large')
  return bytes
}

/** Returns the previews that fit into one answer. The first preview that doesn't fit and all after it are left out. */
export function firstPreviewsThatFitIntoAnswer(previews: (Thumbnail | null)[]): (Thumbnail | null)[] {
  let length = 0
  const end = previews.findIndex((preview) => (length += preview?.data.length ?? 0) > LONGEST_PREVIEWS)
  return end < 0 ? previews : previews.slice(0, end)
}

/**
 * Returns the images for a tool's result that lists artworks, and a note if some images are missing. `previews` has one
 * entry for each artwork.
 */
export function previewFieldsForAnswer(previews: (Thumbnail | null)[]) {
  const fitting = firstPreviewsThatFitIntoAnswer(previews)
  const shown = fitting.flatMap((preview, index) => (preview ? [index + 1] : []))
  // The assistant gets only the images that exist. Without this note, it would match them with the wrong artworks.
  const note =
    shown.length > 0
      ? `Not all artworks have an image. Counted from 1, the images show these artworks of the list: ${shown.join(', ')}.`
      : 'Orvella has no images of these artworks now.'
  return { ...(shown.length < previews.length && { note }), _viewImages: fitting }
}
