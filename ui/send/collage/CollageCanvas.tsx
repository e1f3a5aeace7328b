import { useMemo, useRef, type CSSProperties } from 'react'
import type { Orientation } from '../../../shared/bridge/pictures'
import { getCollagePreviewLayout } from '../../../shared/collageLayouts'
import { innerBoxShadow } from '../framing/mat/matDepthCss'
import { useElementSize } from '../../parts/hooks/useElementSize'
import { hasSpreadPhoto, type Collage } from './state/collage'
import { CollageDividerHandle } from './CollageDividerHandle'
import { CollageSlotView } from './CollageSlotView'
import { dividerKey } from './state/collageWithMovedDivider'
import type { Drag } from './state/collageDuringDrag'
import type { CollageActions } from './state/useCollageActions'
import styles from './CollageCanvas.module.css'

interface CollageCanvasProps {
  /** The collage that is drawn. During a drag, it shows the photos as they would be after the drop. */
  collage: Collage
  orientation: Orientation
  drag: Drag | null
  disabled: boolean
  actions: CollageActions
  onCrop(slotIndex: number): void
}

/**
 * Draws the collage as the TV will show it. The host computes the positions in the final file with the same functions.
 */
export function CollageCanvas({ collage, orientation, drag, disabled, actions, onCrop }: CollageCanvasProps) {
  const wall = useRef<HTMLDivElement>(null)
  const box = useElementSize(wall)
  const { settings, slots, selected, swapping } = collage
  const layout = useMemo(
    () => box && getCollagePreviewLayout(box.width, box.height, orientation, settings),
    [box, orientation, settings],
  )
  return (
    <div className={styles.wall}>
      <div ref={wall} className={styles.room}>
        {layout && (
          <div
            className={styles.canvas}
            style={{ ...layout.outer, background: layout.color, '--mat': layout.color } as CSSProperties}
          >
            {layout.cells.map(({ index, left, top, width, height }) => (
              <CollageSlotView
                key={index}
                slotIndex={index}
                slot={slots[index] ?? null}
                area={{ left: left - layout.outer.left, top: top - layout.outer.top, width, height }}
                cornerRadius={layout.cornerRadius}
                detail={layout.detail}
                isSpread={hasSpreadPhoto(collage)}
                isSelected={index === selected && !drag}
                swapping={swapping}
                isTarget={drag?.over === index}
                isDragged={drag?.dragged.from === index}
                hasTools={!drag}
                {...{ disabled, actions, onCrop }}
              />
            ))}
            {layout.detail.outerShadow && (
              <div
                className={styles.frameShadow}
                style={{ boxShadow: innerBoxShadow(layout.detail.outerShadow, 0.5) }}
              />
            )}
            {!drag &&
              swapping === null &&
              layout.dividers.map((grip) => (
                <CollageDividerHandle
                  key={dividerKey(grip)}
                  grip={{ ...grip, x: grip.x - layout.outer.left, y: grip.y - layout.outer.top }}
                  canvasWidth={layout.outer.width}
                  {...{ disabled, actions }}
                />
              ))}
          </div>
        )}
      </div>
    </div>
  )
}
