import type { Artwork } from '../../../shared/artwork'
import type { TvRecord } from '../../../shared/bridge/tv'
import type { JsonObject } from '../../../shared/jsonObject'
import { messageOf } from '../../../shared/messageOf'
import { tvNameOf } from '../../../shared/tvName'
import { userAgentHeaders } from '../../images/downloads/downloads'
import { abortAfterSilence } from '../../images/downloads/abortAfterSilence'
import { readBodyOrNullIfTooLong } from '../../images/downloads/readBodyOrNullIfTooLong'
import type { ClaimTv } from '../../tv/art/artChoices'
import { newWakeReason, type WakeReason } from '../../tv/wakeReason'
import type { ToolHandlers } from '../controlServer'
import {
  imageExtension,
  ImageInputError,
  MAX_DATA_BYTES,
  resolveImageInput,
  writeImageData,
  type ImageFile,
  type ImageInput,
} from '../imageInput'
import type { Chat } from '../chat'
import { ToolError } from '../toolError'
import { readAndRememberCurrentArt, OTHER_ART_CHOSEN } from './currentArt'
import type { ToolContext } from './toolContext'
import type { KnownArtwork } from './knownArtworks'
import { ownArtworkIdsInArguments, readArtworkOfUser } from './ownArtwork'
import { resultOrStillRunning } from './resultOrStillRunning'

/** A download fails if the server sends nothing for this time. */
const SILENT_MS = 60_000

/**
 * Explains what kind of link is needed, because assistants often pass the address of a web page that shows the picture.
 */
const notAnImageError = (url: string) =>
  new ToolError(
    `${url} isn't an image that Orvella can open. The link must lead to the image file itself, not to a web page.`,
  )

/** Turns an `ImageInputError` into a `ToolError`, so that its message reaches the assistant. */
function withToolErrors<T>(work: () => T): T {
  try {
    return work()
  } catch (error) {
    throw error instanceof ImageInputError ? new ToolError(error.message) : error
  }
}

/**
 * Returns the picture that an AI app has passed: a web address that isn't loaded yet, or a file, which may be the
 * user's own. The caller must call its `cleanup`, which deletes only temporary files.
 */
export const readImageArgument = ({ imageTempDir }: ToolContext, args: Record<string, unknown>): ImageInput =>
  withToolErrors(() => resolveImageInput(args, { tempDir: imageTempDir }))

/** Downloads a picture from the web. It may be as large as one that an AI app passes as `image_data`. */
export async function downloadToTemp(
  { imageTempDir, contact }: ToolContext,
  url: string,
): Promise<ImageFile> {
  const { signal, heard } = abortAfterSilence(SILENT_MS)
  const createDownloadError = (error: unknown) => {
    const reason = signal.aborted ? 'it took too long' : messageOf(error)
    return new ToolError(`Couldn't download ${url}: ${reason}`)
  }
  const response = await fetch(url, { signal, headers: userAgentHeaders(contact) }).catch(
    (error: unknown) => {
      throw createDownloadError(error)
    },
  )
  if (!response.ok) {
    await response.body?.cancel()
    throw new ToolError(`Couldn't download ${url} (it answered ${response.status}).`)
  }
  const bytes = await readBodyOrNullIfTooLong(response, MAX_DATA_BYTES, heard).catch((error: unknown) => {
    throw createDownloadError(error)
  })
  if (!bytes) {
    throw new ToolError(
      `The image at ${url} is too large (over 30 MB). Save it to a file and pass image_path instead.`,
    )
  }
  if (!imageExtension(bytes.subarray(0, 16))) throw notAnImageError(url)
  return withToolErrors(() => writeImageData(bytes, imageTempDir))
}

const STILL_SENDING = {
  still_running: true,
  note: "The image is still on its way. Don't send it again: list_tv_art says later whether it has arrived.",
}

export const sendTools = (context: ToolContext, answerWithinMs?: number): ToolHandlers => ({
  send_art_to_tv: (args, chat) =>
    resultOrStillRunning(sendArt(context, args, chat), STILL_SENDING, answerWithinMs),
})

async function sendArt(context: ToolContext, args: JsonObject, chat: Chat): Promise<JsonObject> {
  const { tv, account, known, tvFiles, makeForTv, artChoices } = context
  const claim = args.show === false ? null : artChoices.begin()
  const wakeReason = newWakeReason('a person asks an AI app to send a picture')
  const ownIds = ownArtworkIdsInArguments(args)
  if (ownIds) {
    const on = await tv.connectTvOfChat(chat, wakeReason)
    const artwork = await readArtworkOfUser(context, ownIds)
    return sendAndShow(context, chat, on, artwork, await makeForTv(artwork, on), claim, wakeReason)
  }
  const input = readImageArgument(context, args)
  try {
    const found = input.kind === 'url' ? known.get(input.url) : undefined
    const on = await tv.connectTvOfChat(chat, wakeReason)
    const download = found?.source === 'unsplash' && found._record.links?.download_location
    if (download) void account.apiGet('/api/unsplash/download', { url: download }).catch(() => {})

    const artwork = createArtworkRecord(args, input, found)
    const source =
      input.kind === 'url' ? { urls: { full: found?.image_url ?? input.url } } : { localPath: input.path }
    const picture = await tvFiles.make(source, on).catch((error: unknown) => {
      const isUnreadableLink = input.kind === 'url' && /unsupported image format/.test(messageOf(error))
      throw isUnreadableLink ? notAnImageError(input.url) : error
    })
    return await sendAndShow(context, chat, on, artwork, picture, claim, wakeReason)
  } finally {
    input.cleanup()
  }
}

/**
 * Sends a picture's temp file to the TV, and then deletes the file. The TV then shows the picture if `claim` returns
 * true. It returns false if other art was chosen for the TV in the meantime. If `claim` is null, the picture is only
 * sent.
 */
async function sendAndShow(
  context: ToolContext,
  chat: Chat,
  on: TvRecord,
  artwork: Artwork,
  picture: string,
  claim: ClaimTv | null,
  wakeReason: WakeReason,
): Promise<JsonObject> {
  const { invoke, tv, tvConnections, pieceActions } = context
  try {
    await tv.connectOrThrowIfTvAsksForPermission(on, wakeReason)
    const result = await invoke('image.upload', picture, on, artwork, { wantedAt: wakeReason.since })
    const { success, content_id: contentId, category_id: categoryId, version } = result
    if (!success || !contentId) {
      const { error } = result as { error?: string }
      throw new ToolError(error || "The TV didn't accept the upload.")
    }
    chat.rememberPieceVersion(on, contentId, version)
    const before = claim && (await readAndRememberCurrentArt(context, chat, on))
    let isShown = false
    if (claim) {
      const connection = tvConnections.to(on)
      isShown = claim(connection.getLastTvKey())
      if (isShown)
        await pieceActions.showAndCancelEarlierChoices(connection, { contentId, categoryId, version }, claim)
    }
    return {
      tv_name: tvNameOf(on),
      content_id: contentId,
      already_on_tv: Boolean(result.skippedDuplicate),
      shown: isShown,
      title: artwork.title ?? null,
      ...(isShown && { replaced_art: before }),
      ...(claim && !isShown && { note: OTHER_ART_CHOSEN }),
    }
  } finally {
    await invoke('file.deleteTemp', picture).catch(() => {})
  }
}

/** The record that Orvella stores about a picture that an assistant has sent. */
function createArtworkRecord(
  { title, artist, image_path }: Record<string, unknown>,
  input: ImageInput,
  found?: KnownArtwork,
): Artwork {
  const record: Artwork = found?._record ?? { original: null }
  const textIfGiven = (value: unknown) => (typeof value === 'string' && value) || undefined
  return {
    ...record,
    id: record.id ?? null,
    source: found?.source || record.source || 'assistant',
    title: textIfGiven(title) ?? found?.title ?? record.title,
    metadata: {
      ...record.metadata,
      title: textIfGiven(title) ?? found?.title ?? record.metadata?.title,
      artist_name: textIfGiven(artist) ?? found?.artist ?? record.metadata?.artist_name,
    },
    urls: record.urls ?? (input.kind === 'url' ? { full: input.url } : {}),
    // `SentArtRecord` only stores artworks that have an id, an address or a path. So image data with a title gets the
    // path of its temp file. Without a title, it gets none, because the name of the temp file would be shown as the
    // title.
    ...(input.kind === 'file' && (title || image_path) ? { localPath: input.path } : {}),
  }
}
