/** The "blur" background: the picture itself, enlarged to the whole panel, blurred (in panel pixels) and darkened. */
export const BLURRED_SURROUND = Object.freeze({ blurPx: 60, brightness: 0.55 })
