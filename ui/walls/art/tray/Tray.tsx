import { memo, useRef, type DragEvent, type MouseEvent } from 'react'
import { Check, X } from 'lucide-react'
import type { TvKey } from '../../../../shared/tvKeys'
import { IconButton } from '../../../parts/IconButton'
import { smallCopyAddress } from '../../../parts/loadableAddress'
import { useStableCallbacks } from '../../../parts/hooks/useStableCallbacks'
import { tooltipAttributes, nameTooltipAttributes } from '../../../parts/TooltipLayer'
import { TRAY_PICTURE_WIDTH_PX } from '../ArtPreview'
import { showDragStack } from './showDragStack'
import { useMarquee } from './useMarquee'
import type { ChangeArt } from './wallTray'
import type { WallDrag } from '../useWallDrag'
import type { StagedArt, WallArt } from '../wallArt'
import { selectInTray, withSelection, removeFromTrayAndQueues } from './trayChanges'
import { systemWords } from '../../../../shared/systemWords'
import styles from './ArtPanel.module.css'

interface TrayProps extends Pick<WallArt, 'staged' | 'picked' | 'queues'> {
  isArtChosenPerTv: boolean
  change: ChangeArt
  drag: WallDrag
  nameOf(tvKey: TvKey): string
}

/**
 * The pictures that the user can give to the wall's TVs. They are selected like files in a folder, and dragged onto
 * TVs.
 */
export function Tray({ staged, picked, queues, isArtChosenPerTv, change, drag, nameOf }: TrayProps) {
  const body = useRef<HTMLUListElement>(null)
  const { frame, ...pressing } = useMarquee(body, picked, change)
  const handlers = useStableCallbacks({
    select: ({ id }, { shiftKey, metaKey, ctrlKey }) =>
      change((art) => selectInTray(art, id, { range: shiftKey, add: metaKey || ctrlKey })),
    remove: ({ id }) => change((art) => removeFromTrayAndQueues(art, id)),
    startDrag(piece, event) {
      if (picked.length > 1 && picked.includes(piece.id)) {
        showDragStack(
          event,
          staged.filter(({ id }) => picked.includes(id)),
        )
        drag.start(event, { stagedIds: picked })
      } else {
        change((art) => withSelection(art, [piece.id]))
        drag.start(event, { stagedId: piece.id })
      }
    },
  } satisfies TileHandlers)

  return (
    <>
      {isArtChosenPerTv && (
        <p className={styles.hint}>
          Drag onto any TVs; each TV&apos;s art waits under it until you send. Pick several (
          {systemWords.ctrlKey}-click or drag a box) to drop them together.
        </p>
      )}
      <ul ref={body} className={styles.tray} {...(isArtChosenPerTv && pressing)}>
        {staged.map((piece) => (
          <Tile
            key={piece.id}
            piece={piece}
            isPicked={isArtChosenPerTv && picked.includes(piece.id)}
            isArtChosenPerTv={isArtChosenPerTv}
            tvs={
              isArtChosenPerTv
                ? [...queues]
                    .filter(([, ids]) => ids.includes(piece.id))
                    .map(([tvKey]) => nameOf(tvKey))
                    .join(', ')
                : ''
            }
            handlers={handlers}
          />
        ))}
        {frame && <li aria-hidden className={styles.marquee} style={frame} />}
      </ul>
    </>
  )
}

interface TileHandlers {
  select(piece: StagedArt, event: MouseEvent): void
  startDrag(piece: StagedArt, event: DragEvent): void
  remove(piece: StagedArt): void
}

interface TileProps {
  piece: StagedArt
  isPicked: boolean
  isArtChosenPerTv: boolean
  /** The names of the TVs that will get this picture. */
  tvs: string
  handlers: TileHandlers
}

const Tile = memo(function Tile({ piece, isPicked, isArtChosenPerTv, tvs, handlers }: TileProps) {
  return (
    <li className={styles.tile} data-staged={piece.id} {...tooltipAttributes(piece.name)}>
      <button
        type="button"
        aria-label={piece.name}
        aria-pressed={isPicked}
        disabled={!isArtChosenPerTv}
        draggable={isArtChosenPerTv}
        className={styles.picture}
        onClick={(event) => handlers.select(piece, event)}
        onDragStart={(event) => handlers.startDrag(piece, event)}
      >
        <img
          src={smallCopyAddress(piece.path, TRAY_PICTURE_WIDTH_PX)}
          alt=""
          loading="lazy"
          decoding="async"
          draggable={false}
        />
        {isPicked && <Check aria-hidden className={styles.mark} />}
      </button>
      <IconButton
        small
        label={`Remove ${piece.name}`}
        icon={<X />}
        className={styles.remove}
        onClick={() => handlers.remove(piece)}
      />
      {tvs && (
        <span className={styles.tvs} {...nameTooltipAttributes(tvs)}>
          {tvs}
        </span>
      )}
    </li>
  )
})
