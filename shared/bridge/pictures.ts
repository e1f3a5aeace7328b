import type { ArtworkUrls } from '../artwork'
import type { CropData, CropPct, MatSettings, OrientationMode, Size } from '../frameMatting'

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

export interface CollageSettings {
  templateId: string
  /** Gap between pictures, in per cent of the canvas's short side. */
  gutterPct: number
  mat: MatSettings
  /** Shares of the splits that were moved, by split id. */
  splits?: Record<string, number[]>
  /** A grid that is split in its other direction first. */
  flow?: 'alt'
  cornerPct?: number
  /** One photo spread over every slot. */
  span?: { cropPct: CropPct }
}

export interface CollageRenderOptions {
  orientationMode?: OrientationMode
  collage?: Partial<CollageSettings> | null
  /** One entry for each slot; the render owns the files and deletes them. */
  cells?: ({ imagePath: string; cropData?: CropData | null } | null)[]
}

/** What a collage keeps of a photo, to show and render its slot later without looking anything up. */
export interface CollageImageSnapshot {
  id?: string | number | null
  image_id?: string | number | null
  assetId?: string | null
  source?: string | null
  source_name?: string | null
  image_source?: string | null
  title?: string | null
  isLocal?: boolean
  isManagedLocalAsset?: boolean
  localPath?: string | null
  localUrl?: string | null
  thumbnail?: string | null
  thumb_url?: string | null
  regular_url?: string | null
  full_url?: string | null
  url?: string | null
  username?: string | null
  profile_image?: string | null
  urls?: ArtworkUrls
}

export interface CollageRecipeCell {
  source: string
  id: string | null
  cropPct?: CropPct
  imageSize?: Size
  image: CollageImageSnapshot
}

export interface CollageRecipe {
  recipeVersion: 1
  kind: 'collage'
  orientationMode: OrientationMode
  collage: CollageSettings
  /** One entry for each slot of the template, null for an empty one. */
  cells: (CollageRecipeCell | null)[]
}
