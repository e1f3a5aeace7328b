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

/** The size in which the picture is displayed, after its own rotation was applied. */
export interface PictureSize extends Size {
  /** True if browsers show this file differently than the host does. The page then shows the host's copy instead. */
  needsCopy?: boolean
}
