import { memo, useMemo, useRef, useState, type MouseEvent } from 'react'
import { classes } from '../parts/classes'
import { countColumns, gridMarks, gridSelector, itemSelector } from '../parts/grid/grids'
import { GridZoom } from '../parts/grid/GridZoom'
import { useGridRelayoutAnimation } from '../parts/grid/useGridRelayoutAnimation'
import { useImageSelection } from '../parts/grid/useImageSelection'
import { HeaderActionMenu } from '../parts/HeaderActionMenu'
import { Picture } from '../parts/Picture'
import type { SamplePicture } from './Samples'
import styles from './SampleGrid.module.css'

interface Tile extends SamplePicture {
  id: string
}

/** A grid as the art screens have it: columns of pictures in their own shapes, zoomed and selected. */
export function SampleGrid({ pictures, size }: { pictures: SamplePicture[]; size: number }) {
  const [columns, setColumns] = useState(5)
  const container = useRef<HTMLDivElement>(null)
  const selection = useImageSelection<Tile>()
  const capture = useGridRelayoutAnimation(container, columns, {
    gridSelector,
    itemSelector,
    keyAttribute: 'data-id',
    readColumns: countColumns,
  })
  const tiles = useMemo(
    () =>
      Array.from({ length: pictures.length && size }, (_, index) => ({
        ...pictures[index % pictures.length]!,
        id: `tile-${index}`,
      })),
    [pictures, size],
  )
  const laidOut = useMemo(() => layOut(tiles, columns), [tiles, columns])
  const { toggleSelection, selectRange, selectSingle } = selection
  const choose = useMemo(
    () => (tile: Tile, event: MouseEvent) => {
      if (event.shiftKey) selectRange(tile, tiles)
      else if (event.metaKey || event.ctrlKey) toggleSelection(tile, tiles)
      else selectSingle(tile, tiles)
    },
    [tiles, toggleSelection, selectRange, selectSingle],
  )
  const change = (count: number) => {
    capture()
    setColumns(count)
  }

  return (
    <div ref={container}>
      <div className={styles.header}>
        <GridZoom
          columns={columns}
          canZoomIn={columns > 1}
          canZoomOut={columns < 8}
          onZoomIn={() => change(columns - 1)}
          onZoomOut={() => change(columns + 1)}
          onSetColumns={change}
        />
        {selection.selectedCount > 0 && (
          <HeaderActionMenu
            triggerMode="selection"
            count={selection.selectedCount}
            items={[{ key: 'none', label: 'Select None', onClick: selection.resetSelection }]}
          />
        )}
      </div>
      <div className={styles.grid} {...gridMarks.grid}>
        {laidOut.map((column, index) => (
          <div key={index} className={styles.column} {...gridMarks.column}>
            {column.map((tile) => (
              <SampleTile
                key={tile.id}
                tile={tile}
                isSelected={selection.isSelected(tile)}
                onChoose={choose}
              />
            ))}
          </div>
        ))}
      </div>
    </div>
  )
}

const SampleTile = memo(function SampleTile({
  tile,
  isSelected,
  onChoose,
}: {
  tile: Tile
  isSelected: boolean
  onChoose(tile: Tile, event: MouseEvent): void
}) {
  return (
    <div {...gridMarks.item}>
      <button
        type="button"
        data-id={tile.id}
        aria-pressed={isSelected}
        aria-label={tile.title}
        className={classes(styles.tile, isSelected && styles.selected)}
        onClick={(event) => onChoose(tile, event)}
      >
        <Picture src={tile.src} alt="" aspect={tile.aspect} />
      </button>
    </div>
  )
})

/** Each picture goes to the column that is shortest so far. */
function layOut(tiles: Tile[], count: number): Tile[][] {
  const columns = Array.from({ length: count }, () => ({ tiles: [] as Tile[], height: 0 }))
  for (const tile of tiles) {
    const shortest = columns.reduce((least, column) => (column.height < least.height ? column : least))
    shortest.tiles.push(tile)
    shortest.height += 1 / tile.aspect
  }
  return columns.map((column) => column.tiles)
}
