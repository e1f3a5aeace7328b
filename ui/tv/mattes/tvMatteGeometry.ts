/**
 * A rectangle on a TV's screen, for example an opening in a mat. `x` and `width` are percentages of the screen's width,
 * `y` and `height` of its height.
 */
export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

export interface Opening extends Rect {
  /** The picture seems to lie on the mat, instead of behind an opening in it. */
  raised?: boolean
  /** Real width divided by real height. The slot's height follows from it. */
  aspectRatio?: number
  /** Shows a crop of its own around the focus point, instead of its part of the shared picture. */
  independentCrop?: boolean
  focusX?: number
  focusY?: number
}

export interface TvMatteGeometry {
  isMatteVisible: boolean
  artworkArea: Rect
  openings: Opening[]
  openingStroke: string
}

export interface PictureSize {
  width: number
  height: number
}

const landscapeAspect = 16 / 9
const usualStroke = 'rgba(34, 36, 40, 0.12)'

export const tvScreenAspect = (portrait: boolean) => (portrait ? 1 / landscapeAspect : landscapeAspect)

const rect = (x: number, y: number, width: number, height: number): Rect => ({ x, y, width, height })

const matte = (artworkRect: Rect, more: Partial<TvMatteGeometry> = {}): TvMatteGeometry => ({
  isMatteVisible: true,
  artworkArea: artworkRect,
  openings: [artworkRect],
  openingStroke: usualStroke,
  ...more,
})

const square = (x: number, focusX: number): Opening => ({
  ...rect(x, 34, 16, 0),
  aspectRatio: 1,
  independentCrop: true,
  focusX,
})

const landscape: Record<string, TvMatteGeometry> = {
  none: matte(rect(0, 0, 100, 100), { isMatteVisible: false }),
  modernthin: matte(rect(4, 4, 92, 92)),
  modern: matte(rect(9, 9, 82, 82)),
  modernwide: matte(rect(15, 15, 70, 70)),
  flexible: matte(rect(12, 18, 76, 64), { openingStroke: 'rgba(76, 67, 56, 0.16)' }),
  shadowbox: matte(rect(10, 8, 80, 80), {
    openings: [{ ...rect(10, 8, 80, 80), raised: true }],
    openingStroke: 'rgba(18, 20, 24, 0.2)',
  }),
  panoramic: matte(rect(8, 36, 84, 28)),
  triptych: matte(rect(18, 18, 64, 64), { openings: [18, 41, 64].map((x) => rect(x, 18, 18, 64)) }),
  mix: matte(rect(14, 18, 72, 58), { openings: [rect(14, 18, 24, 58), rect(42, 18, 44, 58)] }),
  squares: matte(rect(20, 34, 60, 29), { openings: [square(20, 0.2), square(42, 0.5), square(64, 0.8)] }),
}

const upright = ({ x, y, width, height }: Rect): Rect => ({ x: y, y: x, width: height, height: width })

function uprightOpening({ focusX, focusY, ...slot }: Opening): Opening {
  const turned = slot.aspectRatio
    ? {
        ...rect(slot.y, slot.x, (slot.width / slot.aspectRatio) * landscapeAspect, 0),
        aspectRatio: 1 / slot.aspectRatio,
      }
    : upright(slot)
  return {
    ...slot,
    ...turned,
    ...(focusY !== undefined && { focusX: focusY }),
    ...(focusX !== undefined && { focusY: focusX }),
  }
}

const portrait: Record<string, TvMatteGeometry> = Object.fromEntries(
  Object.entries(landscape).map(([type, geometry]) => [
    type,
    { ...geometry, artworkRect: upright(geometry.artworkArea), slots: geometry.openings.map(uprightOpening) },
  ]),
)

export function getTvMatteGeometry(type: unknown, isPortrait = false): TvMatteGeometry {
  const table = isPortrait ? portrait : landscape
  return (typeof type === 'string' && Object.hasOwn(table, type) && table[type]) || table.modern!
}

/**
 * The area of the shared picture. It covers `artworkRect`, and is larger on one axis unless the proportions are equal.
 */
export function sharedPictureArea(
  { artworkArea: artworkRect }: TvMatteGeometry,
  picture: PictureSize | null,
  aspect: number,
): Rect {
  const { x, y, width, height } = artworkRect
  if (!picture?.width || !picture.height || !width || !height) return artworkRect
  const pictureAspect = picture.width / picture.height
  if (pictureAspect > (width * aspect) / height) {
    const covering = (height * pictureAspect) / aspect
    return rect(x + (width - covering) / 2, y, covering, height)
  }
  const covering = (width * aspect) / pictureAspect
  return rect(x, y + (height - covering) / 2, width, covering)
}

export function openingSizeInPercent({ width, height, aspectRatio }: Opening, aspect: number): PictureSize {
  return { width, height: aspectRatio ? (width / aspectRatio) * aspect : height }
}

/** The position of the picture within an opening, in percent of that opening. Null if nothing can be drawn yet. */
export function pictureInOpening(
  slot: Opening,
  area: Rect,
  picture: PictureSize | null,
  aspect: number,
): Rect | null {
  const size = openingSizeInPercent(slot, aspect)
  if (!size.width || !size.height) return null
  if (slot.independentCrop) return picture && ownCrop(slot, size, picture, aspect)
  return rect(
    ((area.x - slot.x) / size.width) * 100,
    ((area.y - slot.y) / size.height) * 100,
    (area.width / size.width) * 100,
    (area.height / size.height) * 100,
  )
}

function ownCrop(slot: Opening, size: PictureSize, picture: PictureSize, aspect: number): Rect | null {
  if (!picture.width || !picture.height) return null
  const opening = { width: size.width * aspect, height: size.height }
  const scale = Math.max(opening.width / picture.width, opening.height / picture.height)
  const offset = (side: 'width' | 'height', focus = 0.5) => {
    const drawn = picture[side] * scale
    const centred = opening[side] / 2 - Math.min(1, Math.max(0, focus)) * drawn
    return (Math.min(0, Math.max(opening[side] - drawn, centred)) / opening[side]) * 100
  }
  return rect(
    offset('width', slot.focusX),
    offset('height', slot.focusY),
    ((picture.width * scale) / opening.width) * 100,
    ((picture.height * scale) / opening.height) * 100,
  )
}
