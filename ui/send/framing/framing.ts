import type { CropPct, Size } from '../../../shared/bridge/pictures'

/** Where a crop of a given shape sits inside a picture. */
export interface Framing {
  /** 1 is the largest crop of the shape that fits; 2 has half its width. */
  zoom: number
  /** The crop's centre, as fractions of the picture. */
  cx: number
  cy: number
}

export const DEFAULT_FRAMING: Readonly<Framing> = Object.freeze({ zoom: 1, cx: 0.5, cy: 0.5 })
export const MAX_FRAMING_ZOOM = 6
/** Of one press of a button or key. */
export const FRAMING_ZOOM_STEP = 1.25

export const FULL_CROP: Readonly<CropPct> = Object.freeze({ xPct: 0, yPct: 0, widthPct: 1, heightPct: 1 })

export type CropShape = 'fill' | 'whole' | '1:1' | '4:5' | '2:3' | '3:2' | '4:3' | 'custom'

interface ShapeChoice {
  id: CropShape
  label: string
  /** Null where the room, the picture or a drawn crop gives the shape. */
  aspect: number | null
  hint: string
}

/** In the order of their buttons. A stored crop is recognised in the same order. */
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

/** A picture, and what is asked of it. Its size is 0 or missing until it has been measured. */
interface ShapeQuestion extends Partial<Size> {
  /** Width by height of the part of the screen that the art fills. */
  roomAspect: number
  customPct?: CropPct | null
}

export interface CropRect extends Size {
  x: number
  y: number
}

const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))
const clampZoom = (zoom: unknown) => clamp(Number(zoom) || 1, 1, MAX_FRAMING_ZOOM)
const centreOr = (value: unknown) => (Number.isFinite(Number(value)) ? Number(value) : 0.5)
const isNear = (a: number, b: number) => Math.abs(a / b - 1) < 0.01

const fixedAspect = (shape: CropShape) => CROP_SHAPES.find(({ id }) => id === shape)?.aspect ?? null

/** Shapes whose crop can be moved and enlarged inside the picture. */
export const isMovable = (shape: CropShape) => shape === 'fill' || fixedAspect(shape) !== null

export function shapeAspect(
  shape: CropShape,
  { width, height, roomAspect, customPct }: ShapeQuestion,
): number {
  if (shape === 'whole' && width && height) return width / height
  if (shape === 'custom' && customPct && width && height)
    return (customPct.widthPct * width) / (customPct.heightPct * height)
  return fixedAspect(shape) ?? roomAspect
}

/** The width of the largest rectangle of a shape inside the picture. */
const widestCrop = (width: number, height: number, aspect: number) =>
  width / height > aspect ? height * aspect : width

/** The crop in pixels of the picture, fractions included; null while a size is missing. */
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
    x: clamp(centreOr(framing.cx) * pictureWidth - width / 2, 0, pictureWidth - width),
    y: clamp(centreOr(framing.cy) * pictureHeight - height / 2, 0, pictureHeight - height),
    width,
    height,
  }
}

/** The framing whose crop lies inside the picture. Every move goes through it. */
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

/** The crop that a choice stands for; null while the picture's size isn't known. */
export function cropPctForShape(
  shape: CropShape,
  { framing, ...question }: ShapeQuestion & { framing?: Framing },
): CropPct | null {
  const { width, height, customPct } = question
  if (!width || !height) return null
  if (shape === 'whole') return FULL_CROP
  if (shape === 'custom') return customPct ?? FULL_CROP
  return rectToCropPct(framingRect(width, height, shapeAspect(shape, question), framing), width, height)
}

/** The choice that makes a stored crop again; null while the picture's size isn't known. */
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

const coversPicture = ({ xPct, yPct, widthPct, heightPct }: CropPct) =>
  xPct < 0.002 && yPct < 0.002 && widthPct > 0.998 && heightPct > 0.998

/** The middle of a picture in a given shape, exactly: nearly equal shapes are cut too. */
export function centredCoverCrop(width: number, height: number, aspect: number): CropPct {
  if (!width || !height || !aspect) return FULL_CROP
  const ratio = width / height
  if (ratio > aspect) {
    const widthPct = aspect / ratio
    return { xPct: (1 - widthPct) / 2, yPct: 0, widthPct, heightPct: 1 }
  }
  const heightPct = ratio / aspect
  return { xPct: 0, yPct: (1 - heightPct) / 2, widthPct: 1, heightPct }
}
