import { memo, type CSSProperties } from 'react'
import { X } from 'lucide-react'
import type { TvKey } from '../../../shared/tvKeys'
import { IconButton } from '../../parts/IconButton'
import { smallCopyAddress } from '../../parts/loadableAddress'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { TRAY_PICTURE_WIDTH_PX } from './ArtPreview'
import type { QueueLayout } from './queueLayout'
import type { ChangeArt } from './tray/wallTray'
import type { WallDrag } from './useWallDrag'
import type { QueueHighlight } from './wallDrag'
import type { StagedArt } from './wallArt'
import { withoutQueueOfTv, removeFromQueue } from './queueChanges'
import styles from './WallArt.module.css'

export interface HoveredPiece {
  tvKey: TvKey
  id: string
}

interface QueueStripProps extends QueueLayout {
  tvKey: TvKey
  tvName: string
  pieces: readonly StagedArt[]
  /** The id of the picture that is being framed. */
  activeId: string | null
  mark: QueueHighlight | null
  change: ChangeArt
  drag: WallDrag
  onHover(piece: HoveredPiece | null): void
}

/** The pictures that a TV will get, in order. The TV will show the first one. */
export const QueueStrip = memo(function QueueStrip(props: QueueStripProps) {
  const { tvKey, tvName, pieces, activeId, mark, change, drag, onHover } = props
  const { isInside, thumbnail, hasLabel } = props
  const frameOnTv = (id: string) =>
    change((art) => ({ ...art, selected: tvKey, active: new Map(art.active).set(tvKey, id) }))
  return (
    <div
      role="group"
      aria-label={`Art for ${tvName}`}
      className={isInside ? styles.queueInside : styles.queue}
      data-target={mark === 'queue' || undefined}
      style={{ '--thumb-w': `${thumbnail.width}px`, '--thumb-h': `${thumbnail.height}px` } as CSSProperties}
      {...drag.zone({ tvKey, place: 'queue' })}
    >
      <ol>
        {pieces.map((piece, index) => (
          <li
            key={piece.id}
            data-first={index === 0 || undefined}
            data-active={piece.id === activeId || undefined}
            data-target={mark !== 'queue' && mark?.piece === index ? mark.side : undefined}
            onPointerEnter={(event) => event.buttons === 0 && onHover({ tvKey, id: piece.id })}
            onPointerLeave={() => onHover(null)}
            {...drag.zone({ tvKey, place: index })}
          >
            <button
              type="button"
              draggable
              aria-label={piece.name}
              onClick={() => frameOnTv(piece.id)}
              onDragStart={(event) => {
                onHover(null)
                drag.start(event, { stagedId: piece.id, fromQueue: tvKey, stackIndex: index })
              }}
              {...tooltipAttributes(
                index === 0
                  ? 'On screen after sending · click to crop'
                  : "Into the TV's library · click to crop",
              )}
            >
              <img src={smallCopyAddress(piece.path, TRAY_PICTURE_WIDTH_PX)} alt="" draggable={false} />
            </button>
            <button
              type="button"
              aria-label={`Take ${piece.name} off ${tvName}`}
              className={styles.takeOff}
              onClick={() => {
                onHover(null)
                change((art) => removeFromQueue(art, tvKey, piece.id))
              }}
            >
              <X aria-hidden />
            </button>
          </li>
        ))}
      </ol>
      {hasLabel && <span className={styles.count}>{pieces.length} to send</span>}
      <IconButton
        small
        label="Keep this TV's art"
        aria-label={`Keep ${tvName}'s art`}
        icon={<X />}
        className={styles.clear}
        onClick={() => {
          onHover(null)
          change((art) => withoutQueueOfTv(art, tvKey))
        }}
      />
    </div>
  )
})
