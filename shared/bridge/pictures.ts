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
