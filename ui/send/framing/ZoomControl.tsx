import { Minus, Plus } from 'lucide-react'
import { IconButton } from '../../parts/IconButton'
import { Slider } from '../../parts/Slider'
import { FRAMING_ZOOM_STEP, MAX_FRAMING_ZOOM } from './cropShapes'
import styles from './ZoomControl.module.css'

interface ZoomControlProps {
  zoom: number
  disabled?: boolean
  /** Called with the factor by which the zoom changes. A factor below 1 zooms out. */
  onZoom(factor: number): void
}

/** A slider and two buttons that zoom a picture in its frame. */
export function ZoomControl({ zoom, disabled = false, onZoom }: ZoomControlProps) {
  return (
    <div className={styles.control}>
      <IconButton
        small
        label="Zoom out"
        icon={<Minus />}
        disabled={disabled || zoom <= 1}
        onClick={() => onZoom(1 / FRAMING_ZOOM_STEP)}
      />
      <Slider
        label="Zoom"
        min={1}
        max={MAX_FRAMING_ZOOM}
        step={0.01}
        value={zoom}
        disabled={disabled}
        onChange={(value) => onZoom(value / zoom)}
      />
      <IconButton
        small
        label="Zoom in"
        icon={<Plus />}
        disabled={disabled || zoom >= MAX_FRAMING_ZOOM}
        onClick={() => onZoom(FRAMING_ZOOM_STEP)}
      />
    </div>
  )
}
