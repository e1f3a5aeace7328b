import type { CSSProperties } from 'react'
import { Minus, Plus, RotateCcw } from 'lucide-react'
import { Button } from '../../parts/Button'
import { IconButton } from '../../parts/IconButton'
import { Slider } from '../../parts/Slider'
import { ART_ZOOM_MAX, ART_ZOOM_STEP } from './framedArt'
import styles from './WallArt.module.css'

interface WallCropBarProps {
  name: string
  zoom: number
  isReframed: boolean
  onZoom(zoom: number): void
  onReset(): void
  onDone?(): void
  placement: 'below' | 'above'
  /** The point on the wall above or below which the bar is placed, in centimetres. */
  at: { x: number; y: number }
}

/** The controls that zoom the art on the wall. */
export function WallCropBar({
  name,
  zoom,
  isReframed,
  onZoom,
  onReset,
  onDone,
  placement,
  at,
}: WallCropBarProps) {
  return (
    <div
      role="group"
      aria-label={`Art on ${name}`}
      className={styles.cropBar}
      data-placement={placement}
      style={{ '--x': at.x, '--y': at.y } as CSSProperties}
    >
      <span className={styles.cropName}>{name}</span>
      <IconButton
        small
        label="Smaller"
        icon={<Minus />}
        disabled={zoom <= 1}
        onClick={() => onZoom(zoom - ART_ZOOM_STEP)}
      />
      <Slider label="Art size" value={zoom} min={1} max={ART_ZOOM_MAX} step={0.05} onChange={onZoom} />
      <IconButton
        small
        label="Larger"
        icon={<Plus />}
        disabled={zoom >= ART_ZOOM_MAX}
        onClick={() => onZoom(zoom + ART_ZOOM_STEP)}
      />
      <output>{Math.round(zoom * 100)}%</output>
      {isReframed && (
        <IconButton
          small
          label="Reset"
          aria-label="Reset art size and position"
          icon={<RotateCcw />}
          onClick={onReset}
        />
      )}
      {onDone && (
        <Button small onClick={onDone}>
          Done
        </Button>
      )}
    </div>
  )
}
