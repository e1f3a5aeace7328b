import { randomBytes } from 'node:crypto'
import { copyFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Artwork } from '../../shared/artwork'
import type {
  WallAssignment,
  WallSendProgress,
  WallSendRequest,
  WallSendResult,
} from '../../shared/bridge/scenesAndWalls'
import type { WallPanel } from '../../shared/bridge/settings'
import type { TvRecord } from '../../shared/bridge/tv'
import { savedPictureAreaInPixels, type Rect, type Size } from '../../shared/frameMatting'
import { hasCode } from '../../shared/errorCodes'
import { messageOf } from '../../shared/messageOf'
import type { TvKey } from '../../shared/tvKeys'
import { panelPixelSize, splitImageAcrossWall } from '../../shared/walls/wallGeometry'
import { tvNameOf } from '../../shared/tvName'
import type { TvConnectionPool } from '../tv/connection/tvConnectionPool'
import type { WakeReason } from '../tv/wakeReason'
import type { MultiTvDiagnostics } from '../diagnostics/multiTvDiagnostics'
import { canPanelShowFileAsIs } from '../images/canPanelShowFileAsIs'
import type { PictureWork } from '../images/process/pictureWork'
import { OFFLINE, offlineError } from '../scenes/offlineError'
import { createPartSource } from '../scenes/sceneSources'
import type { PictureUploads, SendOptions } from '../sending/pictureUploads'
import type { ArtChoices, ClaimTv } from '../tv/art/artChoices'
import { isInArtMode } from '../tv/art/isInArtMode'
import { deleteFileQuietly, writeThumbnailBesidePicture } from './wallThumbnails'

/** A picture that was sent to a TV. The caller has to keep or delete the thumbnail's file. */
export interface SentToTv {
  tvKey: TvKey
  success: true
  contentId: string | null
  categoryId: string | null
  /** The date under which the TV lists the piece, if it is known. */
  version: string | null
  thumbPath: string | null
}

export type NotSentToTv = Extract<WallSendResult, { success: false }>

export type SendOutcome = SentToTv | NotSentToTv

/** A sent picture whose id on the TV is known, so that it can be shown again. */
export type SentToTvWithId = SentToTv & { contentId: string }

export const hasPieceId = (outcome: SendOutcome): outcome is SentToTvWithId =>
  outcome.success && Boolean(outcome.contentId && outcome.tvKey)

/** Deletes the files of the sent pictures' thumbnails, for callers that don't keep them. */
export function deleteThumbnails(outcomes: readonly SendOutcome[]): void {
  for (const outcome of outcomes) if (outcome.success) deleteFileQuietly(outcome.thumbPath)
}

export interface WallSendsContext {
  pool: Pick<TvConnectionPool, 'getConnectionIfReady' | 'reach'>
  artChoices: ArtChoices
  images: PictureWork
  uploads: Pick<PictureUploads, 'sendUnlessOnTv'>
  multiTvDiagnostics: Pick<MultiTvDiagnostics, 'recordSend'>
  tempFolder: string
  onProgress(progress: WallSendProgress): void
}

interface PictureToSend extends Pick<SendOptions, 'artwork' | 'source'> {
  /** `tv` must be the TV's current record, because the TV may have been turned since the user arranged the pictures. */
  write(path: string, tv: TvRecord): Promise<void>
}

/** A TV that has got all its pictures and waits for the other TVs. */
interface Ready extends SentToTv {
  tv: TvRecord
}

type PieceOnTv = Pick<SentToTvWithId, 'contentId' | 'categoryId' | 'version'>

interface ShowOptions {
  /** Why TVs that are off are woken. Null if they stay off. */
  wakeReason: WakeReason | null
  /**
   * The function that `artChoices.begin()` returned when the pictures were chosen. Without it, the pictures count as
   * chosen now.
   */
  claim?: ClaimTv
  /** If true, a TV that isn't in Art Mode shows its picture only when Art Mode begins. */
  showsOnlyInArtMode?: boolean
  /** The pieces of TVs that have the picture already. It isn't sent to these TVs, but they show it with the others. */
  piecesOnTvs?: ReadonlyMap<TvKey, PieceOnTv>
}

/**
 * Sends pictures to all TVs of a wall. The connected TVs show them together, when all their uploads have ended. TVs
 * that have to be woken may follow later.
 */
export class WallSends {
  constructor(private readonly context: WallSendsContext) {}

  /**
   * Throws if the picture for the whole wall is missing or can't be read. A failure on one TV only affects that TV's
   * outcome. A TV for which other art was chosen meanwhile keeps showing it, and still counts as successful.
   */
  async sendAndShowOnWall(
    request: WallSendRequest,
    {
      wakeReason,
      claim = this.context.artChoices.begin(),
      showsOnlyInArtMode = false,
      piecesOnTvs = new Map(),
    }: ShowOptions,
  ): Promise<SendOutcome[]> {
    const { pool } = this.context
    const picturesFor = await this.preparePictures(request)
    const recipients = (request.panels ?? [])
      .map(({ tvKey }, index) => ({ tvKey, pictures: picturesFor(index) }))
      .filter(({ pictures }) => pictures.length > 0)
    const uploads = recipients.map(({ tvKey, pictures }) => {
      claim(tvKey)
      return {
        isAwake: pool.getConnectionIfReady(tvKey) !== null,
        outcome: this.reachAndUpload(tvKey, pictures, wakeReason, piecesOnTvs.get(tvKey)),
      }
    })
    const together = Promise.all(uploads.map(({ isAwake, outcome }) => isAwake && outcome))
    return Promise.all(
      uploads.map(async ({ outcome }) => {
        const uploaded = await outcome
        await together
        return 'tv' in uploaded ? this.show(uploaded, claim, showsOnlyInArtMode) : uploaded
      }),
    )
  }

  /** Returns a function that gives the pictures for a panel, by the panel's index in the request. */
  private async preparePictures(request: WallSendRequest): Promise<(index: number) => PictureToSend[]> {
    const { images } = this.context
    const { panels = [], mode = 'split', imagePath, framing, artwork = null, assignments = [] } = request
    if (mode === 'assign') {
      return (index) => {
        const panel = panels[index]!
        return assignments
          .filter(({ tvKey }) => tvKey === panel.tvKey)
          .map((assignment) => this.assignedPicture(panel, assignment))
      }
    }
    if (panels.length === 0) return () => []
    if (!imagePath) throw new Error('There is no picture to send.')
    const size = await images.getUprightDimensions(imagePath)
    if (mode === 'same') return (index) => [this.assignedPicture(panels[index]!, { imagePath, artwork })]
    const boxes = splitPictureInFile(panels, artwork, size, framing)
    return (index) => [
      {
        // A TV that gets only a part of the picture doesn't have the artwork, so no artwork is recorded for it.
        artwork: null,
        source: createPartSource(artwork, size, boxes[index]!, panels[index]!.orientation),
        write: (path) =>
          writeForPanel(images, imagePath, boxes[index]!, panelPixelSize(panels[index]!), path),
      },
    ]
  }

  /** Prepares a picture that fills the TV, and isn't split across the wall. */
  private assignedPicture(
    arranged: Pick<WallPanel, 'tvKey' | 'orientation'>,
    { imagePath, framing, artwork = null }: Omit<WallAssignment, 'tvKey'>,
  ): PictureToSend {
    const { images } = this.context
    return {
      artwork: withDefaultFramingIfNotFramed(artwork),
      write: async (path, tv) => {
        const panel = withCurrentOrientation(arranged, tv)
        const pixels = panelPixelSize(panel)
        const size = await images.getUprightDimensions(imagePath)
        // Keeps the mat in the picture's file only if the file fits this panel. A mat for the other orientation would
        // be cut off at two sides.
        const withMat = await canPanelShowFileAsIs(images, imagePath, pixels)
        const [box] = splitPictureInFile([panel], withMat ? null : artwork, size, framing)
        await writeForPanel(images, imagePath, box!, pixels, path)
      },
    }
  }

  /** Uploads nothing if the TV has the picture already, as `piece`. */
  private async reachAndUpload(
    tvKey: TvKey,
    pictures: PictureToSend[],
    wakeReason: WakeReason | null,
    piece?: PieceOnTv,
  ): Promise<Ready | NotSentToTv> {
    const { pool, onProgress } = this.context
    await pool.reach(tvKey, wakeReason).catch(() => {})
    const pooled = pool.getConnectionIfReady(tvKey)
    if (!pooled) return this.reportFailure(tvKey, OFFLINE)
    const { tv } = pooled
    if (piece) return { tvKey, success: true, ...piece, thumbPath: null, tv }
    let shown: Ready | null = null
    try {
      for (const [index, picture] of pictures.entries()) {
        onProgress({ tvKey, status: 'sending', index, total: pictures.length })
        const sent = await this.makeAndUploadFile(tv, picture, index === 0)
        shown ??= { tvKey, success: true, ...sent, tv }
      }
      return shown!
    } catch (error) {
      deleteFileQuietly(shown?.thumbPath)
      console.error(`[Walls] Send to ${tv.ip} failed:`, error)
      const failed = this.reportFailure(tvKey, messageOf(error))
      return hasCode(error, 'UPLOAD_REFUSED') ? { ...failed, code: 'UPLOAD_REFUSED' } : failed
    }
  }

  private async makeAndUploadFile(tv: TvRecord, picture: PictureToSend, wantsThumbnail: boolean) {
    const { tempFolder, images, uploads, multiTvDiagnostics } = this.context
    const path = join(tempFolder, `orvella-wall-${Date.now()}-${randomBytes(4).toString('hex')}.jpg`)
    try {
      await picture.write(path, tv)
      const send = { via: 'Wall', tvName: tvNameOf(tv), startedAt: Date.now() } as const
      const thumbnail = wantsThumbnail ? writeThumbnailBesidePicture(images, path) : Promise.resolve(null)
      try {
        const result = await uploads.sendUnlessOnTv(path, tv, {
          artwork: picture.artwork,
          source: picture.source,
        })
        multiTvDiagnostics.recordSend({ ...send, ok: true, duplicate: result.skippedDuplicate })
        return {
          contentId: result.content_id || null,
          categoryId: result.category_id || null,
          version: result.version ?? null,
          thumbPath: await thumbnail,
        }
      } catch (error) {
        multiTvDiagnostics.recordSend({ ...send, ok: false, error: messageOf(error) })
        deleteFileQuietly(await thumbnail)
        throw error
      }
    } finally {
      deleteFileQuietly(path)
    }
  }

  /**
   * Shows the picture that was sent to the TV, or the first one if it got several. Shows nothing if other art was
   * chosen for the TV during the send.
   */
  private async show(
    { tv, ...sent }: Ready,
    claim: ClaimTv,
    showsOnlyInArtMode: boolean,
  ): Promise<SendOutcome> {
    const { pool, onProgress } = this.context
    const { tvKey, contentId, categoryId, thumbPath } = sent
    try {
      const connection = pool.getConnectionIfReady(tvKey)?.connection
      const showsNow = !showsOnlyInArtMode || !connection || (await isInArtMode(connection))
      if (contentId && claim(tvKey)) {
        if (!connection) throw offlineError()
        await connection.art.selectImage(contentId, categoryId, showsNow)
      }
      onProgress({ tvKey, status: 'done' })
      return sent
    } catch (error) {
      deleteFileQuietly(thumbPath)
      console.error(`[Walls] Showing art on ${tv.ip} failed:`, error)
      return this.reportFailure(tvKey, messageOf(error))
    }
  }

  private reportFailure(tvKey: TvKey, error: string): NotSentToTv {
    this.context.onProgress({ tvKey, status: 'failed', error })
    return { tvKey, success: false, error }
  }
}

/** Writes the file for a TV: the given part of a picture. If that is the whole picture and fits, it is only copied. */
async function writeForPanel(
  images: PictureWork,
  imagePath: string,
  part: Rect,
  panel: Size,
  path: string,
): Promise<void> {
  // The part's size is rounded, so a part that lacks a few rows of pixels still counts as the whole picture.
  const isWhole = part.width > 0.99 * panel.width && part.height > 0.99 * panel.height
  if (isWhole && (await canPanelShowFileAsIs(images, imagePath, panel))) return copyFile(imagePath, path)
  return images.writePartForPanel(imagePath, part, panel, path)
}

/** Divides a picture among the TVs. If `artwork` is given, the mat that its file may contain is left out. */
function splitPictureInFile(
  panels: readonly WallPanel[],
  artwork: Artwork | null,
  size: Size,
  framing: WallSendRequest['framing'],
): Rect[] {
  const { x, y, width, height } = savedPictureAreaInPixels(artwork ?? {}, size)
  return splitImageAcrossWall(panels, width, height, framing).map((box) => ({
    ...box,
    left: box.left + x,
    top: box.top + y,
  }))
}

/**
 * A panel with the TV's current orientation. Its place and its size are placeholders: they make no difference to a
 * picture that fills a single TV, and automations don't know them.
 */
const withCurrentOrientation = (
  { tvKey, orientation }: Pick<WallPanel, 'tvKey' | 'orientation'>,
  tv: TvRecord,
): WallPanel => ({ tvKey, orientation: tv.orientation ?? orientation, x: 0, y: 0, sizeInches: 65 })

/** Marks an artwork that the user hasn't framed, so that it is centred on the TV each time it is sent. */
const withDefaultFramingIfNotFramed = (artwork: Artwork | null): Artwork | null =>
  artwork && !artwork.recipe ? { ...artwork, defaultFraming: true } : artwork
