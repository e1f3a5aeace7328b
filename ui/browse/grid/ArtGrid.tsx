import { useLayoutEffect, useMemo, useRef, useSyncExternalStore, type MouseEvent } from 'react'
import type { Artwork } from '../../../shared/artwork'
import { countColumns, gridMarks, gridSelector, itemSelector } from '../../parts/grid/grids'
import { idOf } from '../../parts/grid/selection'
import { useGridRelayoutAnimation } from '../../parts/grid/useGridRelayoutAnimation'
import { useSendTo } from '../../send/sendTo/useSendTo'
import { autoColumnsFor, effectiveColumns } from './gridColumns'
import { gridColumnStore } from './gridColumnStore'
import { ImageWithLoader } from './ImageWithLoader'
import { sizeOf } from './pictureSize'
import styles from './ArtGrid.module.css'

type ForOne = (image: Artwork) => void
type ForMany = (images: Artwork[]) => void

/** An action without a callback is offered nowhere, neither on a tile nor in the menu. */
export interface ArtGridProps {
  images: readonly Artwork[]
  /** The address of a tile's picture; a thumbnail will do. */
  getImageUrl(image: Artwork): string | null | undefined
  isSelected?(image: Artwork): boolean
  /** A click on a tile. Shift, Cmd and Ctrl select more than one. */
  onSelect?(event: MouseEvent, image: Artwork): void
  onPreview?: ForOne
  onDownload?: ForOne
  onBatchDownload?: ForMany
  /** Called when the TV has been chosen. */
  onSendToTV?: ForOne
  onBatchSendToTV?: ForMany
  onAddToCollection?: ForOne
  onBatchAddToCollection?: ForMany
  /** A single picture becomes a polyptych. */
  onBatchCreateCollage?: ForMany
  onEditCollage?: ForOne
  onRemove?: ForOne
  onBatchRemove?: ForMany
  removeLabel?: string
  /** Ids that a drag has reached, and those that it has left again. */
  onDragSelect?(added: string[], removed: string[], images: readonly Artwork[]): void
  onResetSelection?(): void
  /** Marks what the user has already. */
  showCollectionStatus?: boolean
  /** For choosing only: no menu, and no selecting by a drag. */
  pickOnly?: boolean
  /** A short text on a tile. */
  getNote?(image: Artwork): string | null | undefined
}

/** A list of artworks as pictures in columns. */
export function ArtGrid({ images, getImageUrl, isSelected, getNote, ...actions }: ArtGridProps) {
  const container = useRef<HTMLDivElement>(null)
  const chosen = useSyncExternalStore(gridColumnStore.subscribe, gridColumnStore.getColumns)
  const layout = useSyncExternalStore(gridColumnStore.subscribe, gridColumnStore.getLayout)
  const columns = effectiveColumns(chosen, layout) ?? 1
  const { chooseAndSend } = useSendTo()

  useLayoutEffect(() => {
    const element = container.current
    if (!element) return
    const measure = () => {
      const width = element.clientWidth || window.innerWidth
      gridColumnStore.reportLayout(autoColumnsFor(width), width)
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [])

  const capture = useGridRelayoutAnimation(container, columns, {
    gridSelector,
    itemSelector,
    keyAttribute: 'data-id',
    readColumns: countColumns,
  })
  useLayoutEffect(() => gridColumnStore.onBeforeChange(capture), [capture])

  const laidOut = useMemo(
    () =>
      Array.from({ length: columns }, (_, column) => images.filter((_, place) => place % columns === column)),
    [images, columns],
  )
  const { onSelect, onPreview, onDownload, onSendToTV, onAddToCollection, onResetSelection } = actions
  return (
    <div ref={container}>
      <div
        className={styles.grid}
        {...gridMarks.grid}
        onClick={(event) => event.target === event.currentTarget && onResetSelection?.()}
      >
        {laidOut.map((column, index) => (
          <div key={index} className={styles.column} {...gridMarks.column}>
            {column.map((image) => (
              <div key={idOf(image)} {...gridMarks.item}>
                <ImageWithLoader
                  imageId={idOf(image)}
                  src={getImageUrl(image)}
                  alt={image.username || image.title || 'Art'}
                  size={sizeOf(image)}
                  selected={isSelected?.(image)}
                  note={getNote?.(image)}
                  onClick={(event) => onSelect?.(event, image)}
                  onPreview={onPreview && (() => onPreview(image))}
                  onDownload={onDownload && (() => onDownload(image))}
                  onAddToCollection={onAddToCollection && (() => onAddToCollection(image))}
                  onSendToTV={
                    onSendToTV && (() => void chooseAndSend([image], { onSendToTv: () => onSendToTV(image) }))
                  }
                />
              </div>
            ))}
          </div>
        ))}
      </div>
    </div>
  )
}
