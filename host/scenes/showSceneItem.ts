import { artworkFromRecord } from '../../shared/artwork/artworkRecords'
import type {
  SceneItem,
  SceneItemSource,
  SceneShowProgress,
  SceneShowResult,
} from '../../shared/bridge/scenesAndWalls'
import type { UploadResult } from '../../shared/bridge/sending'
import type { TvRecord } from '../../shared/bridge/tv'
import { hasCode } from '../../shared/errorCodes'
import { messageOf } from '../../shared/messageOf'
import type { TvKey } from '../../shared/tvKeys'
import type { SendOptions } from '../sending/pictureUploads'
import type { ClaimTv } from '../tv/art/artChoices'
import type { TvConnection } from '../tv/connection/tvConnection'
import { OFFLINE, offlineError } from './offlineError'
import { askTvToShowPiece, findPieceOnTv } from './askTvToShowPiece'

const PIECE_LOST = "This piece is no longer on the TV, and where it came from isn't known."

interface ConnectedTv {
  connection: TvConnection
  tv: TvRecord
}

export type PieceProgress = Omit<SceneShowProgress, 'sceneId' | 'tvKey'>

/** The functions with which `showSceneItem` accesses the TVs, the files and the saved scenes. */
export interface SceneDependencies {
  /** Connects a TV, and wakes it if there is a reason. */
  reach(tvKey: TvKey): Promise<unknown>
  getConnection(tvKey: TvKey): ConnectedTv | null
  claim: ClaimTv
  /**
   * Whether the piece may appear at once. False if it must not interrupt the programme that the TV shows. Null if it
   * isn't known whether the TV shows one. In both cases, the piece appears as soon as the TV is in Art Mode.
   */
  mayShowNow(connection: TvConnection): Promise<boolean | null>
  prepareSource(source: SceneItemSource, tv: TvRecord): Promise<string>
  upload(path: string, tv: TvRecord, picture: Pick<SendOptions, 'artwork' | 'source'>): Promise<UploadResult>
  cleanUp(path: string): Promise<unknown>
  /** Stores the id that a piece has got on its TV when it was sent there, or only its date. */
  storePieceId(
    item: SceneItem,
    piece: Partial<Pick<SceneItem, 'contentId' | 'categoryId' | 'version'>>,
  ): Promise<unknown>
  onProgress(tvKey: TvKey, progress: PieceProgress): void
}

/** Shows a scene's piece on its TV. If the TV no longer has the piece, it is sent again. Never throws. */
export async function showSceneItem(
  item: SceneItem,
  dependencies: SceneDependencies,
): Promise<SceneShowResult> {
  const { tvKey } = item
  const tell = (progress: PieceProgress) => dependencies.onProgress(tvKey, progress)
  try {
    let outcome = await showOrSendPiece(item, dependencies)
    // A TV that has just fallen asleep still looks connected for some seconds. The next attempt wakes it.
    if (outcome === 'not-answering') outcome = await showOrSendPiece(item, dependencies)
    if (outcome === 'not-answering') throw new NotShown(OFFLINE, { offline: true })
    if (!outcome.skipped) tell({ status: 'done', ...outcome })
    return { tvKey, success: true, ...outcome }
  } catch (error) {
    const message = messageOf(error)
    tell({ status: 'failed', error: message })
    return { tvKey, success: false, error: message, ...(error instanceof NotShown && error.reason) }
  }
}

class NotShown extends Error {
  constructor(
    message: string,
    readonly reason: Pick<SceneShowResult, 'offline' | 'missing'>,
  ) {
    super(message)
  }
}

/** What has become of a piece if nothing has failed. Empty if its TV has the piece and shows it now. */
type Outcome = Pick<SceneShowResult, 'skipped' | 'reason' | 'reuploaded' | 'firstSend'>

const otherArtChosen: Outcome = { skipped: true }
const selectedPieceOutcome = (mayShowNow: boolean | null): Outcome =>
  mayShowNow === false ? { reason: 'waits-for-art-mode' } : {}

async function showOrSendPiece(
  item: SceneItem,
  dependencies: SceneDependencies,
): Promise<Outcome | 'not-answering'> {
  const { tvKey, contentId, source } = item
  const { reach, getConnection, claim, onProgress } = dependencies
  if (!claim(tvKey)) return otherArtChosen
  onProgress(tvKey, { status: 'showing' })
  await reach(tvKey).catch(() => {})
  if (!claim(tvKey)) return otherArtChosen
  const connected = getConnection(tvKey)
  if (!connected) throw new NotShown(OFFLINE, { offline: true })

  const outcome = await showPieceOfTv(item, connected.connection, dependencies)
  if (outcome !== 'gone') return outcome
  if (!source) {
    throw new NotShown(contentId ? PIECE_LOST : 'This TV has no piece in the scene.', { missing: true })
  }
  const firstSend = !contentId
  onProgress(tvKey, { status: 'uploading', firstSend })
  const sent = await sendAndSelectPiece(item, source, connected.tv, dependencies)
  return sent.skipped ? sent : { ...sent, reuploaded: true, firstSend }
}

/** Shows the item's piece if the TV still has it. Returns "gone" if the piece has to be sent. */
async function showPieceOfTv(
  item: SceneItem,
  connection: TvConnection,
  { claim, mayShowNow, storePieceId }: SceneDependencies,
): Promise<Outcome | 'gone' | 'not-answering'> {
  const { tvKey, contentId, categoryId, version, source } = item
  if (!contentId) return 'gone'
  const piece = { contentId, categoryId, version }
  const listed = await findPieceOnTv(connection, piece)
  const isFree = await mayShowNow(connection)
  if (!claim(tvKey)) return otherArtChosen
  if (listed === 'gone') return 'gone'
  try {
    await askTvToShowPiece(connection, piece, {
      mayStaySilent: listed !== 'unknown',
      showsNow: isFree === true,
    })
    // Scenes of earlier versions have no dates. Without one, a later piece with the same id would be shown next time.
    if (!version && listed !== 'unknown' && listed.image_date)
      await storePieceId(item, { version: listed.image_date }).catch(() => null)
    return selectedPieceOutcome(isFree)
  } catch (error) {
    if (hasCode(error, 'NOT_CONNECTED')) return 'not-answering'
    // If the TV's list couldn't be read, a refusal probably means that the TV no longer has the piece.
    if (listed === 'unknown' && source) return 'gone'
    throw error
  }
}

/** Sends a piece and selects it on the TV, unless other art was chosen for the TV during the upload. */
async function sendAndSelectPiece(
  item: SceneItem,
  source: SceneItemSource,
  tv: TvRecord,
  { getConnection, claim, mayShowNow, prepareSource, upload, cleanUp, storePieceId }: SceneDependencies,
): Promise<Outcome> {
  const { tvKey } = item
  const file = await prepareSource(source, tv)
  try {
    if (!claim(tvKey)) return otherArtChosen
    const picture = source.artwork ? { artwork: artworkFromRecord(source.artwork) } : { source }
    const result = await upload(file, tv, picture)
    const { content_id: contentId, category_id, version } = result
    if (!contentId) throw new Error("The TV didn't confirm the upload.")
    const piece = { contentId, categoryId: category_id || null, version: version ?? null }
    const connection = getConnection(tvKey)?.connection
    const isFree = connection ? await mayShowNow(connection) : null
    const isWanted = claim(tvKey)
    if (isWanted) {
      if (!connection) throw offlineError()
      await askTvToShowPiece(connection, piece, { mayStaySilent: true, showsNow: isFree === true })
    }
    // A failure to store the new id is only logged, because the piece is on the TV already.
    await storePieceId(item, piece).catch((error: unknown) =>
      console.warn("[Scenes] Couldn't note a TV's new piece:", messageOf(error)),
    )
    if (!isWanted) return otherArtChosen
    return selectedPieceOutcome(isFree)
  } finally {
    await cleanUp(file).catch(() => {})
  }
}
