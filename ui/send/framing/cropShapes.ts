import type { CropPct, Size } from '../../../shared/bridge/pictures'
import { clamp } from '../../../shared/clamp'

/** The size and position of a crop inside a picture. The crop's shape is stored separately. */
export interface Framing {
  /** 1 stands for the largest crop that fits into the picture, 2 for a crop with half that width. */
  zoom: number
  /** The crop's centre, as fractions of the picture. */
  cx: number
  cy: number
}

export const DEFAULT_FRAMING: Readonly<Framing> = Object.freeze({ zoom: 1, cx: 0.5, cy: 0.5 })
export const MAX_FRAMING_ZOOM = 6
/** The factor by which one click on a zoom button changes the zoom. */
export const FRAMING_ZOOM_STEP = 1.25

export const FULL_CROP: Readonly<CropPct> = Object.freeze({ xPct: 0, yPct: 0, widthPct: 1, heightPct: 1 })

export type CropShape = 'fill' | 'whole' | '1:1' | '4:5' | '2:3' | '3:2' | '4:3' | 'custom'

interface ShapeChoice {
  id: CropShape
  label: string
  /** The fixed aspect ratio of the shape. Null for shapes that depend on the screen, the picture or a drawn crop. */
  aspect: number | null
  hint: string
}

/** The shapes in the order of their buttons. If several shapes match a stored crop, the first one is chosen. */
export const CROP_SHAPES: readonly ShapeChoice[] = [
  { id: 'fill', label: 'Fill', aspect: null, hint: 'Covers the whole screen' },
  { id: 'whole', label: 'Whole', aspect: null, hint: 'The whole artwork, nothing cut off' },
  { id: '1:1', label: 'Square', aspect: 1, hint: 'A square crop' },
  { id: '4:5', label: '4:5', aspect: 4 / 5, hint: 'A 4:5 portrait crop' },
  { id: '2:3', label: '2:3', aspect: 2 / 3, hint: "A 2:3 portrait crop, a camera's own shape" },
  { id: '3:2', label: '3:2', aspect: 3 / 2, hint: "A 3:2 landscape crop, a camera's own shape" },
  { id: '4:3', label: '4:3', aspect: 4 / 3, hint: 'A 4:3 landscape crop' },
  { id: 'custom', label: 'Custom', aspect: null, hint: 'Draw your own crop' },
]

/** The sizes from which a crop is computed. The picture's width and height are 0 or undefined until they are known. */
interface ShapeContext extends Partial<Size> {
  /** The aspect ratio of the space for the art: the whole screen, or the opening of the mat. */
  roomAspect: number
  customPct?: CropPct | null
}

export interface CropRect extends Size {
  x: number
  y: number
}

const clampZoom = (zoom: unknown) => clamp(Number(zoom) || 1, 1, MAX_FRAMING_ZOOM)
const numberOrMiddle = (value: unknown) => (Number.isFinite(Number(value)) ? Number(value) : 0.5)
const isNear = (a: number, b: number) => Math.abs(a / b - 1) < 0.01

const fixedAspect = (shape: CropShape) => CROP_SHAPES.find(({ id }) => id === shape)?.aspect ?? null

/** Whether the user can move and zoom the crop of this shape. */
export const isMovable = (shape: CropShape) => shape === 'fill' || fixedAspect(shape) !== null

/** The aspect ratio of a crop with this shape. Until it is known, returns `roomAspect`. */
export function shapeAspect(
  shape: CropShape,
  { width, height, roomAspect, customPct }: ShapeContext,
): number {
  if (shape === 'whole' && width && height) return width / height
  if (shape === 'custom' && customPct && width && height)
    return (customPct.widthPct * width) / (customPct.heightPct * height)
  return fixedAspect(shape) ?? roomAspect
}

/** The width of the largest crop with this aspect ratio that fits into the picture. */
const widestCrop = (width: number, height: number, aspect: number) =>
  width / height > aspect ? height * aspect : width

/** The crop in pixels of the picture, not rounded. Null if a size or the aspect ratio is missing. */
export function framingRect(
  pictureWidth: number | undefined,
  pictureHeight: number | undefined,
  aspect: number | undefined,
  framing: Partial<Framing> = DEFAULT_FRAMING,
): CropRect | null {
  if (!pictureWidth || !pictureHeight || !aspect) return null
  const width = widestCrop(pictureWidth, pictureHeight, aspect) / clampZoom(framing.zoom)
  const height = width / aspect
  return {
    x: clamp(numberOrMiddle(framing.cx) * pictureWidth - width / 2, 0, pictureWidth - width),
    y: clamp(numberOrMiddle(framing.cy) * pictureHeight - height / 2, 0, pictureHeight - height),
    width,
    height,
  }
}

/** Corrects a framing so that its crop lies inside the picture. Changes nothing if a size is missing. */
export function constrainFraming(
  pictureWidth: number | undefined,
  pictureHeight: number | undefined,
  aspect: number | undefined,
  framing: Framing,
): Framing {
  const rect = framingRect(pictureWidth, pictureHeight, aspect, framing)
  if (!rect || !pictureWidth || !pictureHeight) return framing
  return {
    zoom: clampZoom(framing.zoom),
    cx: (rect.x + rect.width / 2) / pictureWidth,
    cy: (rect.y + rect.height / 2) / pictureHeight,
  }
}

function rectToCropPct(rect: CropRect | null, width: number, height: number): CropPct | null {
  return (
    rect && {
      xPct: rect.x / width,
      yPct: rect.y / height,
      widthPct: rect.width / width,
      heightPct: rect.height / height,
    }
  )
}

export const cropPctToRect = (crop: CropPct, { width, height }: Size): CropRect => ({
  x: crop.xPct * width,
  y: crop.yPct * height,
  width: crop.widthPct * width,
  height: crop.heightPct * height,
})

/** The crop for the chosen shape and framing. Null until the picture's size is known. */
export function cropPctForShape(
  shape: CropShape,
  { framing, ...context }: ShapeContext & { framing?: Framing },
): CropPct | null {
  const { width, height, customPct } = context
  if (!width || !height) return null
  if (shape === 'whole') return FULL_CROP
  if (shape === 'custom') return customPct ?? FULL_CROP
  return rectToCropPct(framingRect(width, height, shapeAspect(shape, context), framing), width, height)
}

/**
 * Finds the shape and the framing that result in a stored crop. A missing crop stands for the whole picture. Returns
 * null until the picture's size is known.
 */
export function inferShapeFromCrop(
  crop: CropPct | null | undefined,
  { width, height, roomAspect }: Partial<Size> & { roomAspect?: number | null },
): { shape: CropShape; framing: Framing; customPct: CropPct | null } | null {
  if (!width || !height) return null
  if (!crop || coversPicture(crop)) {
    const fills = roomAspect && isNear(width / height, roomAspect)
    return { shape: fills ? 'fill' : 'whole', framing: DEFAULT_FRAMING, customPct: null }
  }

  const cropWidth = crop.widthPct * width
  const cropAspect = cropWidth / (crop.heightPct * height)
  const found = CROP_SHAPES.map(({ id, aspect }) => ({
    id,
    aspect: id === 'fill' ? roomAspect : aspect,
  })).find(({ aspect }) => aspect && isNear(cropAspect, aspect))
  if (!found?.aspect) return { shape: 'custom', framing: DEFAULT_FRAMING, customPct: { ...crop } }
  return {
    shape: found.id,
    framing: {
      zoom: clamp(widestCrop(width, height, found.aspect) / cropWidth, 1, MAX_FRAMING_ZOOM),
      cx: crop.xPct + crop.widthPct / 2,
      cy: crop.yPct + crop.heightPct / 2,
    },
    customPct: null,
  }
}

export const coversPicture = ({ xPct, yPct, widthPct, heightPct }: CropPct) =>
  xPct < 0.002 && yPct < 0.002 && widthPct > 0.998 && heightPct > 0.998

/**
 * The largest centred crop with exactly this aspect ratio. Unlike `computeCoverCropPct`, it also crops a picture with
 * nearly the same aspect ratio. Returns the whole picture if a size is missing.
 */
export function exactCoverCrop(width: number, height: number, aspect: number): CropPct {
  if (!width || !height || !aspect) return FULL_CROP
  const ratio = width / height
  if (ratio > aspect) {
    const widthPct = aspect / ratio
    return { xPct: (1 - widthPct) / 2, yPct: 0, widthPct, heightPct: 1 }
  }
  const heightPct = ratio / aspect
  return { xPct: 0, yPct: (1 - heightPct) / 2, widthPct: 1, heightPct }
}
