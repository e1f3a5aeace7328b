/**
 * A rectangle on a TV's screen, for example an opening in a matte. `x` and `width` are percentages of the screen's
 * width, `y` and `height` of its height.
 */
export interface Rect {
  x: number
  y: number
  width: number
  height: number
}

/** An opening in a matte, through which the picture is visible. */
export interface Slot extends Rect {
  /** True if the picture seems to lie on the matte, instead of behind a hole in it. */
  raised?: boolean
  /**
   * Width divided by height, as seen on the screen. If it is given, it determines the slot's height, and `height` is
   * ignored.
   */
  aspectRatio?: number
  /** True if the slot shows its own crop of the picture. Otherwise, all slots together show one large picture. */
  independentCrop?: boolean
  /** The horizontal centre of the slot's own crop, from 0 (the picture's left edge) to 1 (its right edge). */
  focusX?: number
  focusY?: number
}

/** How a TV draws one of its own mattes. */
export interface MatteGeometry {
  matVisible: boolean
  /** The area that the picture has to cover, including parts that the matte hides. */
  artworkRect: Rect
  slots: Slot[]
  openingStroke: string
}

export interface PictureSize {
  width: number
  height: number
}

const landscapeAspect = 16 / 9
const defaultStroke = 'rgba(34, 36, 40, 0.12)'

/** The width of the TV's screen divided by its height. */
export const tvScreenAspect = (portrait: boolean) => (portrait ? 1 / landscapeAspect : landscapeAspect)

const rect = (x: number, y: number, width: number, height: number): Rect => ({ x, y, width, height })

const matte = (artworkRect: Rect, more: Partial<MatteGeometry> = {}): MatteGeometry => ({
  matVisible: true,
  artworkRect,
  slots: [artworkRect],
  openingStroke: defaultStroke,
  ...more,
})

const squareSlot = (x: number, focusX: number): Slot => ({
  ...rect(x, 34, 16, 0),
  aspectRatio: 1,
  independentCrop: true,
  focusX,
})

const landscape: Record<string, MatteGeometry> = {
  none: matte(rect(0, 0, 100, 100), { matVisible: false }),
  modernthin: matte(rect(4, 4, 92, 92)),
  modern: matte(rect(9, 9, 82, 82)),
  modernwide: matte(rect(15, 15, 70, 70)),
  flexible: matte(rect(12, 18, 76, 64), { openingStroke: 'rgba(76, 67, 56, 0.16)' }),
  shadowbox: matte(rect(10, 8, 80, 80), {
    slots: [{ ...rect(10, 8, 80, 80), raised: true }],
    openingStroke: 'rgba(18, 20, 24, 0.2)',
  }),
  panoramic: matte(rect(8, 36, 84, 28)),
  triptych: matte(rect(18, 18, 64, 64), { slots: [18, 41, 64].map((x) => rect(x, 18, 18, 64)) }),
  mix: matte(rect(14, 18, 72, 58), { slots: [rect(14, 18, 24, 58), rect(42, 18, 44, 58)] }),
  squares: matte(rect(20, 34, 60, 29), {
    slots: [squareSlot(20, 0.2), squareSlot(42, 0.5), squareSlot(64, 0.8)],
  }),
}

const swapAxes = ({ x, y, width, height }: Rect): Rect => ({ x: y, y: x, width: height, height: width })

function toPortraitSlot({ focusX, focusY, ...slot }: Slot): Slot {
  const turned = slot.aspectRatio
    ? {
        ...rect(slot.y, slot.x, (slot.width / slot.aspectRatio) * landscapeAspect, 0),
        aspectRatio: 1 / slot.aspectRatio,
      }
    : swapAxes(slot)
  return {
    ...slot,
    ...turned,
    ...(focusY !== undefined && { focusX: focusY }),
    ...(focusX !== undefined && { focusY: focusX }),
  }
}

const toPortraitMatte = (geometry: MatteGeometry): MatteGeometry => ({
  ...geometry,
  artworkRect: swapAxes(geometry.artworkRect),
  slots: geometry.slots.map(toPortraitSlot),
})

const portrait: Record<string, MatteGeometry> = Object.fromEntries(
  Object.entries(landscape).map(([type, geometry]) => [type, toPortraitMatte(geometry)]),
)

/** The geometry of a matte type such as "modernwide". Unknown types look like "modern". */
export function getMatteGeometry(type: unknown, isPortrait = false): MatteGeometry {
  const table = isPortrait ? portrait : landscape
  return (typeof type === 'string' && Object.hasOwn(table, type) && table[type]) || table.modern!
}

/**
 * The area that the picture covers if all slots together show one large picture. It is `artworkRect`, enlarged in one
 * direction if the picture has other proportions than this rectangle.
 */
export function pictureAreaAcrossSlots(
  { artworkRect }: MatteGeometry,
  picture: PictureSize | null,
  screenAspect: number,
): Rect {
  const { x, y, width, height } = artworkRect
  if (!picture?.width || !picture.height || !width || !height) return artworkRect
  const pictureAspect = picture.width / picture.height
  if (pictureAspect > (width * screenAspect) / height) {
    const covering = (height * pictureAspect) / screenAspect
    return rect(x + (width - covering) / 2, y, covering, height)
  }
  const covering = (width * screenAspect) / pictureAspect
  return rect(x, y + (height - covering) / 2, width, covering)
}

export function slotSizeInPercent({ width, height, aspectRatio }: Slot, screenAspect: number): PictureSize {
  return { width, height: aspectRatio ? (width / aspectRatio) * screenAspect : height }
}

/**
 * The position and size of the picture relative to a slot, in percent of the slot's width and height. Null if they
 * depend on the picture's own size, and this isn't known yet.
 */
export function pictureRectInSlotIfSizeKnown(
  slot: Slot,
  pictureArea: Rect,
  picture: PictureSize | null,
  screenAspect: number,
): Rect | null {
  const size = slotSizeInPercent(slot, screenAspect)
  if (!size.width || !size.height) return null
  if (slot.independentCrop) return picture && pictureRectForOwnCrop(slot, size, picture, screenAspect)
  return rect(
    ((pictureArea.x - slot.x) / size.width) * 100,
    ((pictureArea.y - slot.y) / size.height) * 100,
    (pictureArea.width / size.width) * 100,
    (pictureArea.height / size.height) * 100,
  )
}

function pictureRectForOwnCrop(
  slot: Slot,
  size: PictureSize,
  picture: PictureSize,
  screenAspect: number,
): Rect | null {
  if (!picture.width || !picture.height) return null
  // The slot's width and height in the same unit, percent of the screen's height. With different units, the picture
  // would be distorted.
  const box = { width: size.width * screenAspect, height: size.height }
  const scale = Math.max(box.width / picture.width, box.height / picture.height)
  const offset = (side: 'width' | 'height', focus = 0.5) => {
    const drawn = picture[side] * scale
    const centred = box[side] / 2 - Math.min(1, Math.max(0, focus)) * drawn
    return (Math.min(0, Math.max(box[side] - drawn, centred)) / box[side]) * 100
  }
  return rect(
    offset('width', slot.focusX),
    offset('height', slot.focusY),
    ((picture.width * scale) / box.width) * 100,
    ((picture.height * scale) / box.height) * 100,
  )
}
