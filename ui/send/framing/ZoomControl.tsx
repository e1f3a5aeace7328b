import { Minus, Plus } from 'lucide-react'
import { IconButton } from '../../parts/IconButton'
import { Slider } from '../../parts/Slider'
import { FRAMING_ZOOM_STEP, MAX_FRAMING_ZOOM } from './framing'
import styles from './ZoomControl.module.css'

interface ZoomControlProps {
  zoom: number
  disabled?: boolean
  /** By how much nearer, or farther below 1. */
  onZoom(factor: number): void
}

/** Brings a picture nearer within its frame. */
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
