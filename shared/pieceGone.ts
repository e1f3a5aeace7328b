/** What a user reads about a piece whose id stands for another one by now, and how the window knows that case. */
export const PIECE_GONE = 'That piece is no longer on the TV.'
