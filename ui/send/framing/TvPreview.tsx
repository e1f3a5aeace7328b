import {
  useMemo,
  useRef,
  type CSSProperties,
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
} from 'react'
import {
  BLURRED_SURROUND,
  getContainedRect,
  getMatGeometry,
  getTargetDimensions,
  scaleMatDetail,
  type MatDetail,
  type Rect,
} from '../../../shared/frameMatting'
import type { ArtworkBackground, MatSettings, Orientation, Size } from '../../../shared/bridge/pictures'
import { joinClassNames } from '../../parts/joinClassNames'
import { Picture } from '../../parts/Picture'
import type { CropRect } from './cropShapes'
import { matDepthCss, outerBoxShadow, innerBoxShadow } from './mat/matDepthCss'
import { toPercentages, placePictureBehindCrop } from './cssPlacement'
import { useElementSize } from '../../parts/hooks/useElementSize'
import { useWheelAndPinchZoom } from './useWheelAndPinchZoom'
import styles from './TvPreview.module.css'

interface TvPreviewProps {
  orientationMode: Orientation
  matSettings?: MatSettings | null
  /**
   * True if the picture fills all the space that it has: the opening of its mat, or the whole panel if there is no mat.
   */
  fills: boolean
  /** The crop's width divided by its height. Only used if `fills` is false. */
  artAspect?: number | null
  imageSrc?: string | null
  /**
   * The address of a small copy, which is shown until `imageSrc` has loaded. The blurred background is made from this
   * copy.
   */
  previewSrc?: string | null
  imageSize?: Size | null
  /** The visible part of the picture, in pixels of the picture. */
  crop?: CropRect | null
  background?: ArtworkBackground
  /** Whether the user can move and zoom the crop. The caller stores the changes from `onPan` and `onZoom`. */
  interactive?: boolean
  /** The height in pixels that is kept free for the footer below the drawn TV screen. */
  bottomInset?: number
  footer?: ReactNode
  /** The margin around the drawn TV screen, in pixels. */
  inset?: number
  /** "tile" makes the drawn TV screen fill the whole element. */
  variant?: 'tile'
  /**
   * Called when a drag or an arrow key moves the crop. The distances are fractions of the picture's width and height.
   */
  onPan?(dx: number, dy: number): void
  onZoom?(factor: number): void
}

const footerGap = 18
const tileSettlesMs = 150
/** How far an arrow key moves the crop, as a fraction of the crop's size. */
const keyStep = 0.05

/** Draws a picture as the TV will show it: filling the panel, in a mat, or on a black or blurred background. */
export function TvPreview({
  orientationMode,
  matSettings,
  fills,
  artAspect,
  imageSrc,
  previewSrc,
  imageSize,
  crop,
  background = 'black',
  interactive = false,
  bottomInset = 0,
  footer,
  inset = 16,
  variant,
  onPan,
  onZoom,
}: TvPreviewProps) {
  const stage = useRef<HTMLDivElement>(null)
  const opening = useRef<HTMLDivElement>(null)
  const box = useElementSize(stage, variant === 'tile' ? tileSettlesMs : 0)
  const panel = getTargetDimensions(orientationMode)
  const model = useMemo(
    () => layOutPanel(orientationMode, matSettings, fills ? null : artAspect),
    [orientationMode, matSettings, fills, artAspect],
  )
  const screen = useMemo(
    () => box && placeScreen(box, getTargetDimensions(orientationMode), variant, inset, bottomInset),
    [box, orientationMode, variant, inset, bottomInset],
  )
  useWheelAndPinchZoom(opening, interactive && screen !== null, onZoom)

  const scale = screen ? screen.width / panel.width : 0
  const detail = model.detail && scaleMatDetail(model.detail, scale)
  const drag = usePan(onPan, crop, imageSize, model.opening.width * scale)
  const isMovable = interactive && Boolean(crop)
  const hasMat = Boolean(matSettings?.enabled)
  const placement = crop && imageSize && placePictureBehindCrop(crop, imageSize)

  return (
    <div ref={stage} className={styles.stage}>
      {screen && (
        <div
          className={joinClassNames(styles.screen, variant === 'tile' && styles.tile)}
          style={{
            ...(variant !== 'tile' && screen),
            background: hasMat ? model.matColor : fills ? 'none' : 'black',
          }}
        >
          {!hasMat && background === 'blur' && crop && imageSize && (
            <div className={styles.surround} style={surroundStyle(scale)}>
              <Picture
                eager
                src={previewSrc || imageSrc}
                alt=""
                className={styles.picture}
                style={surroundPlacement(crop, imageSize, panel)}
              />
            </div>
          )}
          <div
            ref={opening}
            className={joinClassNames(styles.opening, isMovable && styles.movable)}
            style={{
              ...toPercentages(model.opening, panel),
              boxShadow: outerBoxShadow(detail?.openingShadow),
            }}
            {...(isMovable && {
              tabIndex: 0,
              role: 'group',
              'aria-label': 'Picture, move it with the arrow keys',
            })}
            {...(isMovable && drag)}
          >
            {placement && (
              <Picture
                eager
                src={imageSrc || previewSrc}
                preview={previewSrc}
                alt=""
                className={styles.picture}
                style={placement}
              />
            )}
            {detail && <div className={styles.depth} style={matDepthCss(detail)} />}
          </div>
          {detail?.outerShadow && (
            <div className={styles.depth} style={{ boxShadow: innerBoxShadow(detail.outerShadow, 0.5) }} />
          )}
        </div>
      )}
      {screen && footer && (
        <div className={styles.footer} style={{ top: screen.top + screen.height + footerGap }}>
          {footer}
        </div>
      )}
    </div>
  )
}

interface PanelModel {
  matColor: string
  /** The area of the panel that shows the picture, in pixels of the panel. */
  opening: Rect
  detail?: MatDetail
}

function layOutPanel(
  orientationMode: Orientation,
  matSettings: MatSettings | null | undefined,
  aspect: number | null | undefined,
): PanelModel {
  const { target, mat, opening, detail } = getMatGeometry(orientationMode, matSettings, aspect ?? null)
  if (mat.enabled || !aspect) return { matColor: mat.color, opening, detail }
  return { matColor: mat.color, opening: getContainedRect(aspect, 1, target.width, target.height) }
}

function placeScreen(
  box: Size,
  panel: Size,
  variant: 'tile' | undefined,
  inset: number,
  bottomInset: number,
): Rect | null {
  if (variant === 'tile') return { left: 0, top: 0, ...box }
  const room = { width: box.width - 2 * inset, height: box.height - bottomInset - 2 * inset }
  if (room.width <= 0 || room.height <= 0) return null
  const { left, top, width, height } = getContainedRect(panel.width, panel.height, room.width, room.height)
  return { left: left + inset, top: top + inset, width, height }
}

/** Positions the copy of the picture that forms the blurred background, so that the crop covers the whole panel. */
function surroundPlacement({ x, y, width, height }: CropRect, picture: Size, panel: Size) {
  const cover = Math.max(panel.width / width, panel.height / height)
  return toPercentages(
    {
      left: (panel.width - width * cover) / 2 - x * cover,
      top: (panel.height - height * cover) / 2 - y * cover,
      width: picture.width * cover,
      height: picture.height * cover,
    },
    panel,
  )
}

const surroundStyle = (scale: number) =>
  ({
    '--surround-filter': `blur(${BLURRED_SURROUND.blurPx * scale}px) brightness(${BLURRED_SURROUND.brightness})`,
  }) as CSSProperties

/** The event handlers that move the crop. Dragging the picture to the right moves the crop to the left. */
function usePan(
  onPan: TvPreviewProps['onPan'],
  crop: CropRect | null | undefined,
  imageSize: Size | null | undefined,
  openingWidth: number,
) {
  const last = useRef<{ x: number; y: number } | null>(null)
  if (!crop || !imageSize) return null
  const screenPixels = openingWidth / crop.width
  const release = () => (last.current = null)
  return {
    onPointerDown(event: PointerEvent) {
      if (event.button !== 0) return
      event.currentTarget.setPointerCapture(event.pointerId)
      last.current = { x: event.clientX, y: event.clientY }
    },
    onPointerMove({ clientX: x, clientY: y }: PointerEvent) {
      if (!last.current) return
      const step = { x: x - last.current.x, y: y - last.current.y }
      last.current = { x, y }
      onPan?.(-step.x / screenPixels / imageSize.width, -step.y / screenPixels / imageSize.height)
    },
    onPointerUp: release,
    onPointerCancel: release,
    onKeyDown(event: KeyboardEvent) {
      const [x, y] =
        { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1] }[event.key] ?? []
      if (x === undefined || y === undefined) return
      event.preventDefault()
      onPan?.((x * keyStep * crop.width) / imageSize.width, (y * keyStep * crop.height) / imageSize.height)
    },
  }
}
