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
export type {
  CollageImageSnapshot,
  CollageRecipe,
  CollageRecipeCell,
  CollageRenderOptions,
  CollageSettings,
} from '../collageLayouts'

/** As displayed, upright. */
export interface PictureSize extends Size {
  /** A browser shows this file in another way than it is saved: show the host's copy instead. */
  needsCopy?: boolean
}
