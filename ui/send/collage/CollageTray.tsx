import { memo, useMemo, useRef, useState } from 'react'
import { useDraggable } from '@dnd-kit/core'
import { Check, ImagePlus } from 'lucide-react'
import type { Artwork } from '../../../shared/artwork'
import { Button } from '../../parts/Button'
import { joinClassNames } from '../../parts/joinClassNames'
import { IconButton } from '../../parts/IconButton'
import { Picture } from '../../parts/Picture'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { useElementSize } from '../../parts/hooks/useElementSize'
import type { Collage } from './state/collage'
import { collageImageKey, collageThumbUrl } from './state/collagePictures'
import type { DraggedPhoto } from './state/collageDuringDrag'
import type { CollageActions } from './state/useCollageActions'
import { systemWords } from '../../../shared/systemWords'
import styles from './CollageTray.module.css'

interface CollageTrayProps extends Pick<Collage, 'tray' | 'slots'> {
  isSpread: boolean
  /** The number of slots in the template. */
  slotCount: number
  disabled: boolean
  actions: CollageActions
  className?: string
}

/**
 * The smallest width of a photo in the tray, in pixels. Like `rowHeight`, this width includes the gap between two
 * photos.
 */
const leastTileWidth = 92
const rowHeight = 76

/**
 * The list of photos for the collage. It only renders the photos near the visible part, because there can be thousands.
 */
export const CollageTray = memo(function CollageTray({
  tray,
  slots,
  isSpread,
  slotCount,
  disabled,
  actions,
  className,
}: CollageTrayProps) {
  const area = useRef<HTMLDivElement>(null)
  const box = useElementSize(area)
  const [firstRow, setFirstRow] = useState(0)
  const placed = useMemo(() => {
    const images = new Set(slots.map((slot) => slot?.image))
    return new Set(tray.flatMap((photo, index) => (images.has(photo) ? collageImageKey(photo, index) : [])))
  }, [tray, slots])

  const columns = box ? Math.max(1, Math.floor(box.width / leastTileWidth)) : 1
  const first = Math.max(0, firstRow - 1) * columns
  const end = (firstRow + Math.ceil((box?.height ?? 0) / rowHeight) + 2) * columns
  const count = isSpread ? 1 : slots.filter(Boolean).length
  return (
    <section className={joinClassNames(styles.tray, className)} aria-label="Photos">
      <header>
        <h2>Photos</h2>
        <span
          className={styles.count}
          {...tooltipAttributes(
            isSpread
              ? 'Click a photo, or drag it onto the collage, to spread it across every slot.'
              : 'Click a photo to add it to the selected slot, or click it again to take it out. Drag photos onto slots to place them.',
          )}
        >
          {isSpread ? count : `${count}/${slotCount}`}
        </span>
        <IconButton
          small
          label={`Add photos from your ${systemWords.computer}`}
          icon={<ImagePlus />}
          disabled={disabled}
          onClick={() => void actions.addFromDisk()}
        />
      </header>
      {tray.length === 0 && (
        <div className={styles.nothing}>
          <p>Add photos to fill the openings.</p>
          <Button icon={<ImagePlus />} disabled={disabled} onClick={() => void actions.addFromDisk()}>
            Add Photos
          </Button>
        </div>
      )}
      <div
        ref={area}
        className={styles.photos}
        onScroll={({ currentTarget }) => setFirstRow(Math.floor(currentTarget.scrollTop / rowHeight))}
      >
        <ul
          style={{
            height: Math.ceil(tray.length / columns) * rowHeight,
            paddingTop: (first / columns) * rowHeight,
            gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
            gridAutoRows: rowHeight,
          }}
        >
          {box &&
            tray
              .slice(first, end)
              .map((photo, index) => (
                <CollageTrayItem
                  key={first + index}
                  id={`photo-${first + index}`}
                  number={first + index + 1}
                  photo={photo}
                  isPlaced={placed.has(collageImageKey(photo, first + index))}
                  {...{ disabled, actions }}
                />
              ))}
        </ul>
      </div>
    </section>
  )
})

interface CollageTrayItemProps {
  id: string
  /** The photo's position in the tray, starting at 1. The label of a photo without a title contains this number. */
  number: number
  photo: Artwork
  isPlaced: boolean
  disabled: boolean
  actions: CollageActions
}

const CollageTrayItem = memo(function CollageTrayItem({
  id,
  number,
  photo,
  isPlaced,
  disabled,
  actions,
}: CollageTrayItemProps) {
  const { setNodeRef, listeners, isDragging } = useDraggable({
    id,
    disabled,
    data: { photo } satisfies DraggedPhoto,
  })
  const title = photo.title || photo.description
  return (
    <li>
      <button
        ref={setNodeRef}
        type="button"
        className={joinClassNames(styles.photo, isDragging && styles.dragged)}
        aria-label={title || `Photo ${number}`}
        aria-pressed={isPlaced}
        disabled={disabled}
        {...tooltipAttributes(title || 'Place in collage')}
        {...listeners}
        onClick={() => actions.togglePhoto(photo)}
      >
        <Picture src={collageThumbUrl(photo)} alt="" />
        {isPlaced && <Check className={styles.tick} />}
      </button>
    </li>
  )
})
