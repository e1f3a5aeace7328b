/**
 * The look of the "blur" background, which is the picture itself, enlarged to fill the panel, blurred and darkened.
 * `blurPx` is in pixels of the panel.
 */
export const BLURRED_SURROUND = Object.freeze({ blurPx: 60, brightness: 0.55 })
