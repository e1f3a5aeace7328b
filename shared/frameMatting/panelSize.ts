export type OrientationMode = 'landscape' | 'portrait'

export interface Size {
  width: number
  height: number
}

export interface Rect extends Size {
  left: number
  top: number
}

const TARGET_DIMENSIONS = {
  landscape: { width: 3840, height: 2160 },
  portrait: { width: 2160, height: 3840 },
} as const

/** Returns "landscape" for everything except "portrait", because stored records may contain any value. */
export const toOrientationMode = (value: unknown): OrientationMode =>
  value === 'portrait' ? 'portrait' : 'landscape'

/** Returns the size, in pixels, of the pictures that TVs get. */
export const getTargetDimensions = (orientationMode: OrientationMode = 'landscape'): Size => ({
  ...TARGET_DIMENSIONS[toOrientationMode(orientationMode)],
})
