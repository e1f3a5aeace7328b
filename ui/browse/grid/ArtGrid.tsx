import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { Artwork } from '../../../shared/artwork'
import type { TvPresence } from '../../../shared/bridge/sending'
import type { Modifiers } from '../../parts/grid/useImageSelection'
import { SelectionRectangle } from '../../parts/grid/SelectionRectangle'
import { countColumns, gridMarks, gridSelector, itemSelector } from '../../parts/grid/gridMarks'
import { pendingZoomAnchor } from '../../parts/grid/zoomAnchor'
import { selectionKeyOf } from '../../parts/grid/selection'
import { useSelectByDragging } from '../../parts/grid/useSelectByDragging'
import { useGridRelayoutAnimation } from '../../parts/grid/useGridRelayoutAnimation'
import { useSelectAllAndClearShortcuts } from '../../parts/grid/useSelectAllAndClearShortcuts'
import { ArtTile } from './tile/ArtTile'
import { pictureIndexesInArea } from './layout/columnLayout'
import { gridColumnStore } from './layout/gridColumnStore'
import { TvTrackingModal } from './tile/badges/TvTrackingModal'
import { useColumnLayout } from './layout/useColumnLayout'
import { useGridWidthAndColumns } from './layout/useGridWidthAndColumns'
import { usePicturesToRender } from './layout/usePicturesToRender'
import { useMeasuredPictureShapes } from './layout/useMeasuredPictureShapes'
import { tileIndexOf, useTileFocus } from './useTileFocus'
import { useTileActions } from './useTileActions'
import { useGetTileMarks } from './tile/useGetTileMarks'
import styles from './ArtGrid.module.css'

type ForOne = (image: Artwork) => void
type ForMany = (images: Artwork[]) => void

/** The tiles and the menu only offer the actions whose callbacks are given. "Show in Folder" needs no callback. */
export interface ArtGridProps {
  images: readonly Artwork[]
  /** Returns the address of the picture for a tile, usually of a thumbnail. Wide tiles may show a larger size. */
  getImageUrl(image: Artwork): string | null | undefined
  isSelected?(image: Artwork): boolean
  /** Called after a click on a tile, and after a right click on a tile that isn't selected. */
  onSelect?(event: Modifiers, image: Artwork): void
  onPreview?: ForOne
  onDownload?: ForOne
  onBatchDownload?: ForMany
  onSendToTV?: ForOne
  onBatchSendToTV?: ForMany
  onAddToCollection?: ForOne
  onBatchAddToCollection?: ForMany
  /** Makes a collage of several pictures, or a polyptych (one picture across several panels). */
  onBatchCreateCollage?: ForMany
  onEditCollage?: ForOne
  onRemove?: ForOne
  onBatchRemove?: ForMany
  removeLabel?: string
  /**
   * Called while the user drags a selection frame, and when they select all pictures with Ctrl+A. `added` are the
   * selection keys of the pictures to select, `removed` those of the pictures to deselect.
   */
  onDragSelect?(added: string[], removed: string[], images: readonly Artwork[]): void
  onResetSelection?(): void
  /** Whether tiles show that the user already has the picture in a collection or has downloaded it. */
  showCollectionStatus?: boolean
  /** For choosing pictures in a dialog: no menu, no selection by dragging, and no badges for TVs. */
  pickOnly?: boolean
  /** Shows as many columns as fit, and ignores the number that the user has chosen for other grids. */
  hasSmallTiles?: boolean
  /** Returns a short text that the tile shows on the picture. */
  getNote?(image: Artwork): string | null | undefined
  /** Called after each rendering with the pictures in or near the visible area. */
  onRendered?(images: Artwork[]): void
}

/** Tiles wider than this (in pixels) show the picture in a larger size than the thumbnail, if possible. */
const widestThumbnail = 400

/** Makes the keys unique, because a list may have the same picture twice. */
function uniqueKeys(keys: readonly string[]): string[] {
  const counts = new Map<string, number>()
  return keys.map((key) => {
    const count = (counts.get(key) ?? 0) + 1
    counts.set(key, count)
    return count === 1 ? key : `${key} (${count})`
  })
}

/**
 * The CSS grid lines at which a column starts and ends. Without the end, an absolutely positioned picture would reach
 * to the right edge of the grid.
 */
const columnLines = (column: number) => `${column + 1} / ${column + 2}`

/** Shows artworks as pictures in columns. Renders those in or near the visible area, and the one with the focus. */
export function ArtGrid(props: ArtGridProps) {
  const { images, getImageUrl, isSelected, getNote, onResetSelection, pickOnly = false } = props
  const container = useRef<HTMLDivElement>(null)
  const grid = useRef<HTMLDivElement>(null)
  const frame = useRef<HTMLDivElement>(null)

  const { width, columns, maxColumns } = useGridWidthAndColumns(container, props.hasSmallTiles)
  const selectionKeys = useMemo(() => images.map(selectionKeyOf), [images])
  const keys = useMemo(() => uniqueKeys(selectionKeys), [selectionKeys])
  const { shapes, onLoad } = useMeasuredPictureShapes(images, getImageUrl)
  const layout = useColumnLayout(width, columns, keys, shapes)
  // Renders pictures far above and below the visible area, because a pinch can shrink the grid a lot before new
  // pictures are rendered.
  const screensAround = Math.max(1, maxColumns / columns - 1)
  const { scroller, places, keepPictureAt } = usePicturesToRender(container, layout, keys, screensAround)
  useEffect(() => props.onRendered?.(places.map((place) => images[place]!)))

  const capture = useGridRelayoutAnimation(container, columns, {
    gridSelector,
    itemSelector,
    keyAttribute: 'data-id',
    readColumns: countColumns,
  })
  useLayoutEffect(
    () =>
      gridColumnStore.onBeforeChange(() => {
        keepPictureAt(pendingZoomAnchor())
        capture()
      }),
    [keepPictureAt, capture],
  )

  const isSelectionOff = pickOnly || !props.onDragSelect
  useSelectAllAndClearShortcuts({
    isOff: isSelectionOff,
    selectAll() {
      // First deselects everything, also pictures that this grid doesn't show, such as results of another art source.
      onResetSelection?.()
      props.onDragSelect?.(selectionKeys, [], images)
    },
    clearSelection: () => onResetSelection?.(),
  })
  useSelectByDragging({
    scroller,
    grid,
    frame,
    isOff: isSelectionOff,
    keepsAfterScroll: true,
    keysInArea: (area) => pictureIndexesInArea(layout, area).map((place) => selectionKeys[place]!),
    selectedKeys: () => selectionKeys.filter((_, place) => isSelected?.(images[place]!)),
    change: (added, removed) => props.onDragSelect?.(added, removed, images),
    clearSelection: () => onResetSelection?.(),
  })

  const marksOf = useGetTileMarks(props)
  const [tvList, setTvList] = useState({ title: 'On Your TVs', tvs: [] as readonly TvPresence[] })
  const actions = useTileActions(props, (tvs, title) => setTvList({ tvs, title }))
  const focus = useTileFocus(grid, keys, layout)
  const isLarge = layout.tileWidth > widestThumbnail
  return (
    <div ref={container} className={styles.holder}>
      <div
        ref={grid}
        {...gridMarks.grid}
        className={styles.grid}
        style={{ height: layout.height, gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
        onClick={(event) => event.target === event.currentTarget && onResetSelection?.()}
        onLoadCapture={(event) => onLoad(images[tileIndexOf(event.target)], event)}
        {...focus.handlers}
      >
        {focus.withFocused(places).map((place) => {
          const image = images[place]!
          return (
            <div
              key={keys[place]}
              {...gridMarks.item}
              data-place={place}
              className={styles.place}
              style={{ gridColumn: columnLines(layout.columnOf[place]!), top: layout.tops[place] }}
            >
              <ArtTile
                image={image}
                id={String(image.id)}
                url={getImageUrl(image)}
                aspect={shapes[place]!}
                isLarge={isLarge}
                selected={isSelected?.(image) ?? false}
                note={getNote?.(image)}
                actions={actions}
                {...marksOf(image)}
              />
            </div>
          )
        })}
        <SelectionRectangle ref={frame} />
      </div>
      <TvTrackingModal
        isOpen={tvList.tvs.length > 0}
        tvTargets={tvList.tvs}
        title={tvList.title}
        onClose={() => setTvList(({ title }) => ({ title, tvs: [] }))}
      />
    </div>
  )
}
