import type { CropPct, Size } from '../../../shared/bridge/pictures'

/** What a cropper shows, in pixels of the picture. */
export interface CropperState {
  imageSize?: Size | null
  /** The part of the picture in sight; the whole picture where there is none. */
  visibleArea?: (Size & { left: number; top: number }) | null
  /** The box as it is drawn now. */
  coordinates?: Size | null
}

/** The largest box of a shape. */
export function fitCropBox({ visibleArea, imageSize }: CropperState, aspect?: number | null): Size | null {
  const area = visibleArea ?? imageSize
  if (!area || !aspect) return null
  return area.width / area.height < aspect
    ? { width: area.width, height: area.width / aspect }
    : { width: area.height * aspect, height: area.height }
}

export function centreCropBox({ visibleArea, imageSize, coordinates }: CropperState) {
  const area = visibleArea ?? imageSize
  if (!area || !coordinates) return null
  return {
    left: (visibleArea?.left ?? 0) + (area.width - coordinates.width) / 2,
    top: (visibleArea?.top ?? 0) + (area.height - coordinates.height) / 2,
  }
}

/** The box of an earlier crop, in the shape that it is wanted in now and never larger than the picture. */
export function cropBoxFromPct(
  state: CropperState,
  crop: CropPct | null | undefined,
  aspect?: number | null,
): Size | null {
  const { imageSize } = state
  if (!crop || !imageSize) return fitCropBox(state, aspect)
  let width = imageSize.width * crop.widthPct
  let height = aspect ? width / aspect : imageSize.height * crop.heightPct
  if (height > imageSize.height) {
    height = imageSize.height
    if (aspect) width = height * aspect
  }
  if (width > imageSize.width) {
    width = imageSize.width
    if (aspect) height = width / aspect
  }
  return { width, height }
}
