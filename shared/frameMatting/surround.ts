/** What "blur" puts around a picture: the picture itself, filling the panel. In pixels of the panel. */
export const BLURRED_SURROUND = Object.freeze({ blurPx: 60, brightness: 0.55 })
