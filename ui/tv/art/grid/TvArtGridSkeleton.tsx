import { TV_GRID_GAP } from './tvGridColumns'
import { tvScreenAspect } from '../../mattes/matteGeometry'
import styles from './TvArtGridSkeleton.module.css'

interface TvArtGridSkeletonProps {
  count?: number
  /** The number of columns. Pass the same number as to the grid, so that nothing moves when the art appears. */
  columns?: number
  portrait?: boolean
}

export function TvArtGridSkeleton({ count = 12, columns = 3, portrait = false }: TvArtGridSkeletonProps) {
  return (
    <div
      aria-hidden
      className={styles.skeleton}
      style={{ gap: TV_GRID_GAP, gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
    >
      {Array.from({ length: count }, (_, index) => (
        <div key={index} style={{ aspectRatio: tvScreenAspect(portrait) }} />
      ))}
    </div>
  )
}
