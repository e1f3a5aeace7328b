import type { Size } from '../frameMatting'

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

/** The size in which the picture is displayed, after the rotation in its metadata (EXIF) was applied. */
export interface PictureSize extends Size {
  /** True if browsers may show this file wrongly or not at all. The page must then show the host's copy instead. */
  needsCopy?: boolean
}
