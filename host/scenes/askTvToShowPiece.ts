import type { TvArtItem } from '../../shared/bridge/tv'
import { hasCode } from '../../shared/errorCodes'
import { isSamePiece, pieceIdentityOf, type Piece } from '../../shared/samePiece'
import type { TvConnection } from '../tv/connection/tvConnection'
import { offlineError } from './offlineError'

type Connection = Pick<TvConnection, 'art'>

export interface SavedPiece extends Piece {
  contentId: string
  categoryId: string | null
}

/** Looks for the piece in the TV's list. "unknown" means that the list can't be read. */
export async function findPieceOnTv(
  connection: Connection,
  piece: Piece,
): Promise<TvArtItem | 'gone' | 'unknown'> {
  const list = await connection.art
    .getArtListOrThrow({ forceRefresh: true, expectsArt: true })
    .catch(() => null)
  if (!list) return 'unknown'
  return list.find((item) => isSamePiece(pieceIdentityOf(item), piece)) ?? 'gone'
}

interface SelectOptions {
  /** If true, a missing answer is no error. Set this if the TV has just answered another request. */
  mayStaySilent: boolean
  /** True by default. If false, the TV shows the piece only when Art Mode begins. */
  showsNow?: boolean
}

/**
 * Asks a TV to show one of its pieces. Slow TVs may not answer in time, so a missing answer is an error only if the TV
 * hasn't answered the previous request either.
 */
export async function askTvToShowPiece(
  connection: Connection,
  { contentId, categoryId }: SavedPiece,
  { mayStaySilent, showsNow = true }: SelectOptions,
): Promise<void> {
  let answer
  try {
    answer = await connection.art.selectImage(contentId, categoryId, showsNow)
  } catch (error) {
    throw hasCode(error, 'NOT_CONNECTED') ? offlineError() : error
  }
  if (!answer && !mayStaySilent) throw offlineError()
}
