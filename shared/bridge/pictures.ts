import type { CropPct, Size } from '../frameMatting'

export type {
  ArtworkBackground,
  ArtworkRecipe,
  CropData,
  CropPct,
  FrameRenderOptions,
  MatSettings,
  MatType,
  OrientationMode as Orientation,
  Size,
} from '../frameMatting'
export type { CollageRecipe, CollageRenderOptions, CollageSettings } from '../collageLayouts'

/** A temp file in the size of a TV's panel. */
export interface FramedFile {
  path: string
  /** The part of the picture that the file shows. Null if the host has chosen it. */
  cropPct: CropPct | null
}

/** The size of the picture as it is displayed, after the rotation in its metadata (EXIF). */
export interface PictureSize extends Size {
  /** True if browsers may show this file wrongly or not at all. The page must then show the host's copy instead. */
  needsCopy?: boolean
}
