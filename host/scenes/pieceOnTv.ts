import { codedError, hasCode } from '../../shared/errorCodes'
import { isSamePiece, pieceOf, type Piece } from '../tv/art/samePiece'
import type { SimpleTvConnection } from '../tv/connection/simpleTvConnection'

type Connection = Pick<SimpleTvConnection, 'getArtList' | 'selectImage'>

export interface SavedPiece extends Piece {
  contentId: string
  categoryId: string | null
}

/** The error for a TV that isn't connected or doesn't answer. */
export const OFFLINE = 'Not connected'
export const offlineError = () => codedError('NOT_CONNECTED', OFFLINE)
export const PIECE_LOST = "This piece is no longer on the TV, and where it came from isn't known."

/** Whether the TV still has the piece. Null if the TV's list of pieces can't be read. */
export async function tvHasPiece(connection: Connection, piece: Piece): Promise<boolean | null> {
  const list = await connection.getArtList({ forceRefresh: true, throwOnError: true }).catch(() => null)
  return list && list.some((item) => isSamePiece(pieceOf(item), piece))
}

/**
 * Shows a piece on its TV. If `show` is false, the TV shows it only when Art Mode begins. Slow TVs may not confirm this in
 * time. `hasAnswered` says whether the TV has answered the request before this one. If it has answered neither, it counts
 * as offline, and this throws.
 */
export async function selectPiece(
  connection: Connection,
  { contentId, categoryId }: SavedPiece,
  hasAnswered: boolean,
  show = true,
): Promise<void> {
  let answer
  try {
    answer = await connection.selectImage(contentId, categoryId, show)
  } catch (error) {
    throw hasCode(error, 'NOT_CONNECTED') ? offlineError() : error
  }
  if (!answer && !hasAnswered) throw offlineError()
}
