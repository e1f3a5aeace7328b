import { memo, useRef, type PointerEvent, type SyntheticEvent } from 'react'
import { useDraggable, useDroppable } from '@dnd-kit/core'
import { ArrowLeftRight, Crop, Plus, X } from 'lucide-react'
import type { MatDetail, Rect } from '../../../shared/frameMatting'
import { joinClassNames } from '../../parts/joinClassNames'
import { IconButton } from '../../parts/IconButton'
import { Picture } from '../../parts/Picture'
import { placePictureBehindCrop } from '../framing/cssPlacement'
import { cropPctToRect } from '../framing/cropShapes'
import { matDepthCss, outerBoxShadow } from '../framing/mat/matDepthCss'
import { collageCellImageUrl, collageThumbUrl } from './state/collagePictures'
import type { CollageSlot } from './state/collageSlots'
import type { DraggedPhoto } from './state/collageDuringDrag'
import type { CollageActions } from './state/useCollageActions'
import styles from './CollageSlotView.module.css'

interface CollageSlotViewProps {
  slotIndex: number
  slot: CollageSlot | null
  area: Rect
  cornerRadius: number
  detail: MatDetail
  /** True if one photo is spread over all slots. */
  isSpread: boolean
  isSelected: boolean
  /**
   * The index of the slot whose swap button the user has clicked. The next clicked slot swaps photos with that slot.
   * Null if no swap has begun.
   */
  swapping: number | null
  isTarget: boolean
  isDragged: boolean
  /** False during a drag, which hides the buttons for the photo. */
  hasTools: boolean
  disabled: boolean
  actions: CollageActions
  onCrop(slotIndex: number): void
}

/** Crops are given as fractions of the photo's size, so the whole photo is 1 wide and 1 high. */
const unit = { width: 1, height: 1 }

const stopPropagation = (event: SyntheticEvent) => event.stopPropagation()

/** One slot of the collage: an opening of the mat with its photo. */
export const CollageSlotView = memo(function CollageSlotView({
  slotIndex,
  slot,
  area,
  cornerRadius,
  detail,
  isSpread,
  isSelected,
  swapping,
  isTarget,
  isDragged,
  hasTools,
  disabled,
  actions,
  onCrop,
}: CollageSlotViewProps) {
  const photo = slot?.image
  const target = useDroppable({ id: `slot-${slotIndex}`, data: { slotIndex } })
  const source = useDraggable({
    id: `photo-of-slot-${slotIndex}`,
    disabled: disabled || isSpread || !photo,
    data: photo && ({ photo, from: slotIndex } satisfies DraggedPhoto),
  })
  const choose = useRef<HTMLButtonElement>(null)
  const isSource = swapping === slotIndex
  return (
    <div
      ref={(element) => {
        target.setNodeRef(element)
        source.setNodeRef(element)
      }}
      className={joinClassNames(
        styles.slot,
        isSelected && !isSpread && styles.selected,
        (isTarget || isSource) && styles.target,
        isDragged && styles.dragged,
        swapping !== null && !isSource && styles.invites,
      )}
      style={{ ...area, borderRadius: cornerRadius }}
      data-slot={slotIndex}
      {...source.listeners}
      // Stops the event, so that dragging a photo doesn't also move the zoomed preview.
      onPointerDown={(event: PointerEvent) => {
        event.stopPropagation()
        source.listeners?.onPointerDown?.(event)
      }}
      onDoubleClick={stopPropagation}
    >
      <div
        className={styles.photo}
        style={{ borderRadius: cornerRadius, boxShadow: photo && outerBoxShadow(detail.openingShadow) }}
      >
        {photo ? (
          <Picture
            eager
            src={collageCellImageUrl(photo)}
            preview={collageThumbUrl(photo)}
            alt=""
            className={styles.picture}
            style={slot.cropPct ? placePictureBehindCrop(cropPctToRect(slot.cropPct, unit), unit) : undefined}
          />
        ) : (
          <div className={styles.empty}>
            {isSelected && !isSpread && <span>Choose a photo</span>}
            <Plus />
          </div>
        )}
        <div className={styles.depth} style={{ ...matDepthCss(detail), borderRadius: cornerRadius }} />
      </div>
      <button
        ref={choose}
        type="button"
        className={styles.choose}
        style={{ borderRadius: cornerRadius }}
        aria-label={`Slot ${slotIndex + 1}${photo ? '' : ' (empty)'}`}
        aria-pressed={isSelected && !isSpread}
        disabled={disabled}
        onClick={() => actions.clickSlot(slotIndex)}
        onDoubleClick={() => photo && onCrop(slotIndex)}
      />
      {photo && hasTools && !disabled && (
        <div className={styles.tools} onPointerDown={stopPropagation}>
          <IconButton
            small
            label={isSpread ? 'Adjust the whole picture' : 'Adjust crop'}
            icon={<Crop />}
            onClick={() => onCrop(slotIndex)}
          />
          {!isSpread && (
            <>
              <IconButton
                small
                label={isSource ? 'Cancel swap' : 'Swap with another slot'}
                icon={<ArrowLeftRight />}
                pressed={isSource}
                onClick={() => actions.beginOrCancelSwap(slotIndex)}
              />
              <IconButton
                small
                label="Remove from collage"
                icon={<X />}
                onClick={() => {
                  // The remove button disappears together with the photo, so the focus moves to the slot.
                  choose.current?.focus()
                  actions.clearSlot(slotIndex)
                }}
              />
            </>
          )}
        </div>
      )}
    </div>
  )
})
