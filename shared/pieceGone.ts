/**
 * The message for the user if another piece has taken over a piece's id. The window recognises the case by this text.
 */
export const PIECE_GONE = 'That piece is no longer on the TV.'
