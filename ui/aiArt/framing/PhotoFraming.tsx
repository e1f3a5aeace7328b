/*
 * Turns drags, wheel and pinch gestures, keys and double clicks on a photo into changes of its
 * framing. The parent owns the framing: a gesture hands a function to `onFraming`, and the next
 * render computes the visible part from the new `photo.framing`. Pans are measured in fractions of
 * the slot, so they don't depend on its size on the screen.
 */
import { useRef, type KeyboardEvent, type PointerEvent, type ReactNode } from 'react'
import type { Orientation } from '../../../shared/bridge/pictures'
import { smallCopyAddress } from '../../parts/loadableAddress'
import { useTakeFocusOfReplacedElement } from '../../parts/hooks/useTakeFocusOfReplacedElement'
import { DEFAULT_FRAMING, FRAMING_ZOOM_STEP, framingRect, type Framing } from '../../send/framing/cropShapes'
import { placePictureBehindCrop } from '../../send/framing/cssPlacement'
import { useWheelAndPinchZoom } from '../../send/framing/useWheelAndPinchZoom'
import { ZoomControl } from '../../send/framing/ZoomControl'
import { TvShapedStage } from '../studio/TvShapedStage'
import { panFraming, tvAspectRatio, zoomFramingAt } from './framingGeometry'
import type { LocalPhoto } from './pickLocalImage'
import styles from './PhotoFraming.module.css'

export interface FramedPhoto extends LocalPhoto {
  framing: Framing
}

interface PhotoFramingProps {
  photo: FramedPhoto
  orientation: Orientation
  /**
   * Takes a function instead of a finished framing, so that the parent can apply quick successive
   * gestures on top of each other.
   */
  onFraming(change: (framing: Framing) => Framing): void
  /** Buttons drawn on top of the photo. */
  children?: ReactNode
}

/**
 * The width of the reduced copy that is shown instead of the photo. It is large enough for a sharp preview. Drawing the
 * whole photo would take seconds.
 */
const COPY_WIDTH_PX = 1600
export const photoPreviewAddress = (photo: LocalPhoto): string =>
  smallCopyAddress(photo.localPath, COPY_WIDTH_PX)

/**
 * A fraction of the slot: in a slot 800 pixels wide, one key press moves the photo by 32 pixels.
 */
const panStep = 0.04
/**
 * The signs describe the movement of the photo, not of the view. ArrowLeft pushes the photo to the
 * right, which reveals more of its left side.
 */
const keyPans: Record<string, [dx: number, dy: number]> = {
  ArrowLeft: [panStep, 0],
  ArrowRight: [-panStep, 0],
  ArrowUp: [0, panStep],
  ArrowDown: [0, -panStep],
}
/**
 * "=" allows zooming in without Shift on keyboards where it shares a key with "+". The reciprocal
 * makes "-" undo one step of "+", unless a zoom limit was reached.
 */
const keyZooms: Record<string, number> = {
  '+': FRAMING_ZOOM_STEP,
  '=': FRAMING_ZOOM_STEP,
  '-': 1 / FRAMING_ZOOM_STEP,
}

/**
 * Lets the user pan and zoom their photo behind a slot in the TV's shape. Only the part in the slot will be painted.
 */
export function PhotoFraming({ photo, orientation, onFraming, children }: PhotoFramingProps) {
  const slot = useRef<HTMLDivElement>(null)
  // The pointer's last position during a drag, or null when there is none. As a ref, it changes
  // without a render.
  const last = useRef<{ x: number; y: number } | null>(null)
  useTakeFocusOfReplacedElement(slot)
  const aspectRatio = tvAspectRatio(orientation)
  const { zoom } = photo.framing
  const rect = framingRect(photo.width, photo.height, aspectRatio, photo.framing)

  const pan = (dx: number, dy: number) =>
    onFraming((framing) => panFraming(photo, aspectRatio, framing, dx, dy))
  const zoomBy = (factor: number, point?: { x: number; y: number }) =>
    onFraming((framing) => zoomFramingAt(photo, aspectRatio, framing, factor, point))
  // This hook has to stay above the early return, because React needs the same hooks in each
  // render. The second argument tells it whether there is a picture to zoom.
  useWheelAndPinchZoom(slot, rect !== null, zoomBy)
  if (!rect) return null

  const release = () => (last.current = null)
  const onPointerDown = (event: PointerEvent) => {
    if (event.button !== 0) return
    // With the capture, moves and the release still arrive here when the pointer leaves the slot,
    // so a drag can't get stuck.
    event.currentTarget.setPointerCapture(event.pointerId)
    last.current = { x: event.clientX, y: event.clientY }
  }
  const onPointerMove = ({ clientX: x, clientY: y, currentTarget }: PointerEvent) => {
    if (!last.current) return
    const { width, height } = currentTarget.getBoundingClientRect()
    const [dx, dy] = [(x - last.current.x) / width, (y - last.current.y) / height]
    // Each move counts only the distance since the previous one. In a slot 800 pixels wide, 40
    // pixels to the right give a `dx` of 0.05.
    last.current = { x, y }
    pan(dx, dy)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const [dx, dy] = keyPans[event.key] ?? []
    const factor = keyZooms[event.key]
    // Combinations with Cmd or Ctrl keep their usual effect. `dx` is compared with `undefined`
    // because it is 0 for ArrowUp and ArrowDown, which must still pan.
    if (event.metaKey || event.ctrlKey || (dx === undefined && !factor)) return
    event.preventDefault()
    if (factor) zoomBy(factor)
    else pan(dx!, dy!)
  }

  return (
    <TvShapedStage
      orientation={orientation}
      foot={
        <div className={styles.foot}>
          <ZoomControl zoom={zoom} onZoom={zoomBy} />
          <p>Drag the photo to choose what&apos;s painted</p>
        </div>
      }
    >
      <div
        ref={slot}
        role="group"
        tabIndex={0}
        aria-label="Your photo. Drag to choose the part to paint; scroll to zoom."
        className={styles.slot}
        onPointerDown={onPointerDown}
        onPointerMove={onPointerMove}
        onPointerUp={release}
        onPointerCancel={release}
        onKeyDown={onKeyDown}
        onDoubleClick={() => onFraming(() => DEFAULT_FRAMING)}
      >
        <img
          src={photoPreviewAddress(photo)}
          alt="Your photo"
          draggable={false}
          style={placePictureBehindCrop(rect, photo)}
        />
      </div>
      {/* These buttons are outside the slot. A pressed slot captures the pointer, so buttons inside it would get no
          clicks. */}
      <div className={styles.over}>{children}</div>
    </TvShapedStage>
  )
}
