import { useRef } from 'react'
import { layOutColumns, leftEdgeOfPicture } from './layout/columnLayout'
import { useGridWidthAndColumns } from './layout/useGridWidthAndColumns'
import styles from './MediaGridSkeleton.module.css'

/** Different shapes (width divided by height), so that the placeholders look like a grid of real pictures. */
const shapes = [1.5, 0.8, 1.33, 1.78, 1, 0.75, 1.4]

/** Placeholders for the pictures of a grid that are still loading. */
export function MediaGridSkeleton({ count = 12 }: { count?: number }) {
  const container = useRef<HTMLDivElement>(null)
  const { width, columns } = useGridWidthAndColumns(container)
  const places = Array.from({ length: count }, (_, place) => place)
  const layout = layOutColumns(
    width,
    columns,
    places.map((place) => shapes[place % shapes.length]!),
  )
  return (
    <div ref={container} aria-hidden className={styles.grid} style={{ height: layout.height }}>
      {places.map((place) => (
        <div
          key={place}
          style={{
            translate: `${leftEdgeOfPicture(layout, place)}px ${layout.tops[place]}px`,
            width: layout.tileWidth,
            height: layout.bottoms[place]! - layout.tops[place]!,
          }}
        />
      ))}
    </div>
  )
}
