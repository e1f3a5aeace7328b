import type { Artwork } from '../../shared/artwork'
import type {
  Scene,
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
import type { SimpleTvConnection } from '../tv/link/simpleTvConnection'
import { OFFLINE, offlineError, PIECE_LOST, selectPiece, tvHasPiece } from './pieceOnTv'

interface ConnectedTv {
  connection: SimpleTvConnection
  tv: TvRecord
}

export type PieceProgress = Omit<SceneShowProgress, 'sceneId' | 'tvKey'>

/** The functions with which `showScene` accesses the TVs, the files and the saved scenes. */
export interface SceneDependencies {
  getConnection(tvKey: TvKey): ConnectedTv | null
  /** Whether somebody is watching something on the TV, which must not be interrupted. */
  isBusy?(connection: SimpleTvConnection): Promise<boolean>
  prepareSource(source: SceneItemSource, tv: TvRecord): Promise<string>
  upload(path: string, tv: TvRecord, artwork: Artwork | null): Promise<UploadResult>
  cleanUp(path: string): Promise<unknown>
  /** Called with the id that a piece has on its TV after it was sent there. */
  updateItem(tvKey: TvKey, piece: Pick<SceneItem, 'contentId' | 'categoryId' | 'version'>): Promise<unknown>
  onProgress(tvKey: TvKey, progress: PieceProgress): void
}

/** Shows a scene on all its TVs at the same time. A failure on one TV only affects that TV's result. */
export const showScene = (
  { items }: Pick<Scene, 'items'>,
  dependencies: SceneDependencies,
): Promise<SceneShowResult[]> => Promise.all(items.map((item) => showSceneItem(item, dependencies)))

async function showSceneItem(item: SceneItem, dependencies: SceneDependencies): Promise<SceneShowResult> {
  const { tvKey, contentId, categoryId, version, source } = item
  const tell = (progress: PieceProgress) => dependencies.onProgress(tvKey, progress)
  const fail = (error: string, rest: Partial<SceneShowResult> = {}): SceneShowResult => {
    tell({ status: 'failed', error })
    return { tvKey, success: false, error, ...rest }
  }

  const connected = dependencies.getConnection(tvKey)
  if (!connected) return fail(OFFLINE, { offline: true })
  const { connection } = connected
  if (await dependencies.isBusy?.(connection)) {
    return { tvKey, success: true, skipped: true, reason: 'not-in-art-mode' }
  }
  tell({ status: 'showing' })
  if (contentId) {
    const piece = { contentId, categoryId, version }
    const hasPiece = await tvHasPiece(connection, piece)
    if (hasPiece !== false) {
      try {
        await selectPiece(connection, piece, hasPiece !== null)
        tell({ status: 'done' })
        return { tvKey, success: true }
      } catch (error) {
        if (hasCode(error, 'NOT_CONNECTED')) return fail(OFFLINE, { offline: true })
        // If the TV's list couldn't be read, a refusal probably means that the piece is missing, so it is sent again.
        if (hasPiece || !source) return fail(messageOf(error))
      }
    }
  }
  if (!source) return fail(contentId ? PIECE_LOST : 'This TV has no piece in the scene.', { missing: true })

  const firstSend = !contentId
  tell({ status: 'uploading', firstSend })
  try {
    await sendAnew(tvKey, source, connected.tv, dependencies)
    tell({ status: 'done', reuploaded: true, firstSend })
    return { tvKey, success: true, reuploaded: true, firstSend }
  } catch (error) {
    return fail(messageOf(error))
  }
}

async function sendAnew(
  tvKey: TvKey,
  source: SceneItemSource,
  tv: TvRecord,
  { getConnection, prepareSource, upload, cleanUp, updateItem }: SceneDependencies,
): Promise<void> {
  const file = await prepareSource(source, tv)
  try {
    const result = await upload(file, tv, source.artwork ?? null)
    const { content_id: contentId, category_id, version } = result
    if (!contentId) throw new Error("The TV didn't confirm the upload.")
    const piece = { contentId, categoryId: category_id || null, version: version ?? null }
    const connected = getConnection(tvKey)
    if (!connected) throw offlineError()
    await selectPiece(connected.connection, piece, true)
    // A failure to store the new id is only logged, because the TV shows the piece already.
    await updateItem(tvKey, piece).catch((error: unknown) =>
      console.warn("[Scenes] Couldn't note a TV's new piece:", messageOf(error)),
    )
  } finally {
    await cleanUp(file).catch(() => {})
  }
}
