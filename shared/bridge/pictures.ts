import type { ArtworkUrls } from '../artwork'

export type Orientation = 'landscape' | 'portrait'

export interface Size {
  width: number
  height: number
}

/** A crop as fractions (0..1) of the upright picture: it fits any copy of it, at any resolution. */
export interface CropPct {
  xPct: number
  yPct: number
  widthPct: number
  heightPct: number
}

/** A crop in pixels of the upright picture. */
export interface CropData {
  x: number
  y: number
  width: number
  height: number
}

export type MatType = 'bevel' | 'shadowbox'

export interface MatSettings {
  enabled: boolean
  type: MatType
  /** "#" and six lower-case hexadecimal digits. */
  color: string
  /** Borders in per cent of the canvas, 0 to 45. */
  topPct: number
  rightPct: number
  bottomPct: number
  leftPct: number
  /** The four borders are one value, the same distance on every side. */
  linked: boolean
}

/** What surrounds a crop that isn't the screen's shape. */
export type ArtworkBackground = 'black' | 'blur'

/** How a picture was made from its source, so that any device can make it again. */
export interface ArtworkRecipe {
  recipeVersion: 1
  orientationMode: Orientation
  cropPct?: CropPct
  mat?: MatSettings
  background?: ArtworkBackground
}

export interface FrameRenderOptions {
  orientationMode?: Orientation
  cropData?: CropData | null
  mat?: Partial<MatSettings> | null
  background?: ArtworkBackground | null
}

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
  orientationMode?: Orientation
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
  orientationMode: Orientation
  collage: CollageSettings
  /** One entry for each slot of the template, null for an empty one. */
  cells: (CollageRecipeCell | null)[]
}
