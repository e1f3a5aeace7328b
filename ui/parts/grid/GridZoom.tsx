import { useRef } from 'react'
import { ZoomIn, ZoomOut } from 'lucide-react'
import { joinClassNames } from '../joinClassNames'
import { IconButton } from '../IconButton'
import { useGridPinchZoom } from './useGridPinchZoom'
import styles from './GridZoom.module.css'

interface GridZoomProps {
  onZoomIn(): void
  onZoomOut(): void
  canZoomIn?: boolean
  canZoomOut?: boolean
  /** The number of columns that the user has chosen. If missing, the grid chooses the number itself. */
  columns?: number | null
  minColumns?: number
  maxColumns?: number
  /** Called after a pinch. The two buttons call `onZoomIn` and `onZoomOut` instead. */
  onSetColumns?(columns: number): void
  className?: string
}

/** Two buttons for the size of thumbnails. Pinching anywhere on the same screen changes the size, too. */
export function GridZoom({
  onZoomIn,
  onZoomOut,
  canZoomIn = true,
  canZoomOut = true,
  columns,
  minColumns = 1,
  maxColumns = 8,
  onSetColumns,
  className,
}: GridZoomProps) {
  const group = useRef<HTMLDivElement>(null)
  useGridPinchZoom(group, { columns, minColumns, maxColumns, onSetColumns })
  return (
    <div
      ref={group}
      role="group"
      aria-label="Thumbnail size"
      className={joinClassNames(styles.zoom, className)}
    >
      <IconButton label="Smaller thumbnails" icon={<ZoomOut />} disabled={!canZoomOut} onClick={onZoomOut} />
      <IconButton label="Larger thumbnails" icon={<ZoomIn />} disabled={!canZoomIn} onClick={onZoomIn} />
    </div>
  )
}
