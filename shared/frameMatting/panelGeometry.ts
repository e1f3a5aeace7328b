import type { OrientationMode, Rect, Size } from './panelSize'
import { getTargetDimensions, toOrientationMode } from './panelSize'
import type { CropData, CropPct } from './crop'
import { resolveCropPctToPixels } from './crop'
import type { Loose, MatBorders, MatSettings } from './mat'
import { normalizeMatSettings } from './mat'
import type { MatDetail, MatShadow } from './matDetail'
import { getMatDetail } from './matDetail'
import type { ArtworkRecipe, FrameRenderOptions } from './artworkRecipe'
import { validBackgroundOrNull } from './artworkRecipe'

/** The position of a picture on the TV's panel, in its mat if it has one. All sizes are in pixels of the panel. */
export interface MatGeometry {
  /** The size of the panel. */
  target: Size
  mat: MatSettings
  /** The area of the panel that the picture fills, in whole pixels. */
  opening: Rect
  /** The mat's shadows and bevel. Missing if the mat is disabled. */
  detail?: MatDetail
}

/**
 * If the aspect ratios of a crop and of the area inside the mat differ by less than this fraction, the crop fills the
 * whole area.
 */
const ARTWORK_FIT_TOLERANCE = 0.02

/**
 * The area inside the mat's borders. Each border takes at most 45 % of the panel's width or height, so this area has at
 * least a tenth of the panel's width and height.
 */
export function getAreaInsideBorders({ width, height }: Size, mat: MatBorders): Rect {
  const top = Math.round((height * mat.topPct) / 100)
  const right = Math.round((width * mat.rightPct) / 100)
  const bottom = Math.round((height * mat.bottomPct) / 100)
  const left = Math.round((width * mat.leftPct) / 100)
  return { left, top, width: width - left - right, height: height - top - bottom }
}

/**
 * The largest rectangle with the source's aspect ratio, centred in the container. If the source's size is 0, this is
 * the whole container.
 */
export function getContainedRect(
  sourceWidth: number,
  sourceHeight: number,
  containerWidth: number,
  containerHeight: number,
): Rect {
  if (!sourceWidth || !sourceHeight || !containerWidth || !containerHeight) {
    return { left: 0, top: 0, width: containerWidth || 0, height: containerHeight || 0 }
  }
  const ratio = sourceWidth / sourceHeight
  if (ratio > containerWidth / containerHeight) {
    const height = containerWidth / ratio
    return { left: 0, top: (containerHeight - height) / 2, width: containerWidth, height }
  }
  const width = containerHeight * ratio
  return { left: (containerWidth - width) / 2, top: 0, width, height: containerHeight }
}

/**
 * The largest rectangle with this aspect ratio, centred in the container. It has whole pixels, and is at least one
 * pixel wide and high.
 */
function getContainedPixels(aspect: number, container: Rect): Rect {
  const contained = getContainedRect(aspect, 1, container.width, container.height)
  return {
    left: Math.round(container.left + contained.left),
    top: Math.round(container.top + contained.top),
    width: Math.max(1, Math.round(contained.width)),
    height: Math.max(1, Math.round(contained.height)),
  }
}

/** Calculates where a picture lies on the panel: surrounded by a mat or a background, or filling the panel. */
export function getFramedPictureGeometry(
  { orientationMode, mat, background }: Pick<FrameRenderOptions, 'orientationMode' | 'mat' | 'background'>,
  /**
   * The aspect ratio of the picture's crop. Null if the host crops the picture automatically. The picture then fills
   * all the space inside the mat, or the whole panel.
   */
  artworkAspect: number | null,
): MatGeometry {
  const geometry = getMatGeometry(toOrientationMode(orientationMode), mat ?? {}, artworkAspect)
  if (geometry.mat.enabled || !artworkAspect || !validBackgroundOrNull(background)) return geometry
  return { ...geometry, opening: getContainedPixels(artworkAspect, geometry.opening) }
}

/**
 * A file that is made with this recipe can contain a mat or a background. Returns the part of the file that shows the
 * picture itself. Null if the picture fills the file.
 */
export function pictureAreaInPanelFile(recipe: ArtworkRecipe, uncroppedSize: Size): CropPct | null {
  const crop = resolveCropPctToPixels(recipe.cropPct, uncroppedSize.width, uncroppedSize.height)
  const { target, opening, detail } = getFramedPictureGeometry(recipe, crop && crop.width / crop.height)
  if (opening.width === target.width && opening.height === target.height) return null
  // The mat's bevel and shadow cover the edges of the picture. The shadow is blurred, so it is wider than its size.
  const edge = 2 * (detail?.innerShadow?.size ?? 0)
  return {
    xPct: (opening.left + edge) / target.width,
    yPct: (opening.top + edge) / target.height,
    widthPct: (opening.width - 2 * edge) / target.width,
    heightPct: (opening.height - 2 * edge) / target.height,
  }
}

/**
 * The part of an artwork's file, in pixels, that shows the picture itself, without the mat with which it was saved.
 */
export function savedPictureAreaInPixels(
  { localPath, pictureArea }: { localPath?: string | null; pictureArea?: CropPct | null },
  fileSize: Size,
): CropData {
  const { width, height } = fileSize
  const part = localPath && pictureArea ? resolveCropPctToPixels(pictureArea, width, height) : null
  return part ?? { x: 0, y: 0, width, height }
}

/** Like `getFramedPictureGeometry`, but ignores backgrounds: a picture without a mat fills the panel. */
export function getMatGeometry(
  orientationMode: OrientationMode = 'landscape',
  settings: Loose<MatSettings> = {},
  artworkAspect: number | null = null,
): MatGeometry {
  const target = getTargetDimensions(orientationMode)
  const mat = normalizeMatSettings(settings)
  if (!mat.enabled) return { target, mat, opening: { left: 0, top: 0, ...target } }

  const room = getAreaInsideBorders(target, mat)
  const takesArtworkShape =
    artworkAspect !== null &&
    Number.isFinite(artworkAspect) &&
    artworkAspect > 0 &&
    Math.abs(artworkAspect / (room.width / room.height) - 1) > ARTWORK_FIT_TOLERANCE
  const opening = takesArtworkShape ? getContainedPixels(artworkAspect, room) : room
  const detail = getMatDetail(
    mat.color,
    mat.type,
    Math.min(opening.width, opening.height),
    Math.min(target.width, target.height),
  )
  return { target, mat, opening, detail }
}

/** The aspect ratio of the area inside the mat's borders. A crop with this aspect ratio fills the area. */
export function getMatOpeningAspectRatio(
  orientationMode: OrientationMode = 'landscape',
  settings: Loose<MatSettings> = {},
): number {
  const { opening } = getMatGeometry(orientationMode, settings)
  return opening.width / opening.height
}

/**
 * Scales the shadows and the bevel of a mat for a preview. The results are at least one pixel wide, so that they are
 * visible in small previews too.
 */
export function scaleMatDetail(detail: MatDetail, scale: number): MatDetail {
  const scaled = (size: number) => Math.max(1, size * scale)
  const shadow = (given: MatShadow | null) => given && { ...given, size: scaled(given.size) }
  return {
    bevel: detail.bevel && { ...detail.bevel, width: scaled(detail.bevel.width) },
    innerShadow: shadow(detail.innerShadow),
    openingShadow: shadow(detail.openingShadow),
    outerShadow: shadow(detail.outerShadow),
  }
}

/** Scales a canvas to the largest size that fits into a container, and centres it in the container. */
export function fitCanvasIntoBox(
  { width, height }: Size,
  containerWidth: number,
  containerHeight: number,
): { scale: number; outer: Rect } {
  const scale = Math.min(containerWidth / width, containerHeight / height)
  const outer = {
    left: (containerWidth - width * scale) / 2,
    top: (containerHeight - height * scale) / 2,
    width: width * scale,
    height: height * scale,
  }
  return { scale, outer }
}
