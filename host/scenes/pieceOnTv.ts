import { messageOf } from '../../shared/messageOf'
import { NOT_CONNECTED } from '../../shared/notConnected'
import { isSamePiece, pieceOf, type Piece } from '../tv/art/samePiece'
import type { SimpleTvConnection } from '../tv/link/simpleTvConnection'

type Connection = Pick<SimpleTvConnection, 'getArtList' | 'selectImage'>

export interface SavedPiece extends Piece {
  contentId: string
  categoryId: string | null
}

/** Said of a TV that can't be asked, or that answers nothing. */
export const OFFLINE = 'Not connected'
export const PIECE_LOST = "This piece is no longer on the TV, and where it came from isn't known."

/** Null when the TV's library can't be read, which says nothing of the piece. */
export async function tvHasPiece(connection: Connection, piece: Piece): Promise<boolean | null> {
  const list = await connection.getArtList({ forceRefresh: true, throwOnError: true }).catch(() => null)
  return list && list.some((item) => isSamePiece(pieceOf(item), piece))
}

/** A TV may be slow to confirm. One that hasn't told its library either isn't there. */
export async function selectPiece(
  connection: Connection,
  { contentId, categoryId }: SavedPiece,
  hasAnswered: boolean,
): Promise<void> {
  let answer
  try {
    answer = await connection.selectImage(contentId, categoryId)
  } catch (error) {
    throw messageOf(error) === NOT_CONNECTED ? new Error(OFFLINE) : error
  }
  if (!answer && !hasAnswered) throw new Error(OFFLINE)
}
