import { memo, type KeyboardEvent } from 'react'
import { Eye } from 'lucide-react'
import type { Rect } from '../../../shared/frameMatting'
import type { Wall, WallPanel } from '../../../shared/bridge/settings'
import { splitImageAcrossWall } from '../../../shared/walls/wallGeometry'
import type { TvLiveState } from '../../tv/connection/useTvLiveStates'
import { wallTvLabel, type WindowTv } from '../../window/savedTvs'
import { WallTv } from '../canvas/WallTv'
import { labelSideOf } from '../canvas/wallView'
import canvas from '../canvas/WallCanvas.module.css'
import { ArtPreview } from './ArtPreview'
import { queueLayout } from './queueLayout'
import { QueueStrip, type HoveredPiece } from './QueueStrip'
import { SendBadge } from './SendBadge'
import type { ArtGestures } from './useArtFraming'
import type { ChangeArt } from './tray/wallTray'
import type { WallDrag } from './useWallDrag'
import type { SendStatus } from './wallSendProgress'
import type { QueueHighlight } from './wallDrag'
import { findStagedArt, type Framing, type StagedArt } from './wallArt'
import { addToQueue } from './queueChanges'
import styles from './WallArt.module.css'

/**
 * What all TVs of a wall have in common. Must stay the same object while nothing in it changes, because a new object
 * renders all TVs again.
 */
export interface WallOfTvs {
  wall: Wall
  /**
   * What a click on the TV does. "open": opens the TV's page. "each": selects the TV to frame its art. "whole":
   * nothing, because all TVs get the same picture or a part of it.
   */
  mode: 'open' | 'each' | 'whole'
  staged: readonly StagedArt[]
  gestures: ArtGestures
  drag: WallDrag
  change: ChangeArt
  onOpen(tv: WindowTv): void
  onHover(piece: HoveredPiece | null): void
}

interface TvWithArtProps {
  common: WallOfTvs
  panel: WallPanel
  tv: WindowTv | undefined
  live: TvLiveState | undefined
  /** Pixels per centimetre. */
  scale: number
  /** The ids of the pictures that the TV will get. */
  queue: readonly string[] | undefined
  /** The art to draw instead of what the TV shows now. */
  piece: StagedArt | null
  /** How the user has moved and zoomed `piece` on this TV. Null without a piece, or if one picture is for all TVs. */
  framing: Framing | null
  /** The part of the picture that this TV gets if one picture spans the wall. */
  box: Rect | undefined
  isPreview: boolean
  isCropTarget: boolean
  /** True while the art of another TV is being framed. */
  isFaded: boolean
  status: SendStatus | undefined
  hint: string | null
  mark: QueueHighlight | null
}

/** A TV on the wall, with what it shows now or will show after the next send. */
export const TvWithArt = memo(function TvWithArt(props: TvWithArtProps) {
  const { common, panel, tv, scale, queue, piece, framing, box, isCropTarget, status, hint } = props
  const { wall, mode, staged, gestures, drag, change } = common
  const { tvKey } = panel
  const name = wallTvLabel(tv)
  // A TV that the user has removed from Orvella can't get art.
  const takesArt = mode === 'each' && tv !== undefined
  const pieces = queue?.map((id) => findStagedArt({ staged }, id)).filter((one) => one !== null)
  const cut = piece && framing ? splitImageAcrossWall([panel], piece.width, piece.height, framing)[0] : box

  const freeSide = labelSideOf(panel, wall.panels, scale)
  // The place below the TV is taken by the thumbnails of the pictures that it will get, or by the controls of a picture
  // that spans the wall.
  const labelSide = (pieces?.length || box) && freeSide === 'below' ? 'none' : freeSide

  const click = () => {
    if (mode === 'open') return tv && common.onOpen(tv)
    if (mode === 'each' && !gestures.endsDrag() && queue) {
      change((art) => ({ ...art, selected: art.selected === tvKey ? null : tvKey }))
    }
  }
  // Moves the art with the arrow keys. Enter gives the TV the pictures that are selected in the tray, for users who
  // can't drag them.
  const pressKey = (event: KeyboardEvent) => {
    gestures.nudge(panel, event)
    if (event.key !== 'Enter' || !takesArt) return
    change((art) => {
      const given = addToQueue(art, tvKey, art.picked)
      if (given === art) return art
      // Prevents the browser from also clicking the TV, which would open its art for cropping.
      event.preventDefault()
      return { ...given, picked: [] }
    })
  }
  const label =
    mode === 'open'
      ? tv && `Open ${name}`
      : isCropTarget
        ? 'Drag to move the art · pinch to size it'
        : mode === 'each' && queue
          ? 'Crop'
          : undefined

  return (
    <WallTv
      panel={panel}
      tv={tv}
      live={props.live}
      gapCm={wall.gapCm}
      labelSide={labelSide}
      isSelected={isCropTarget}
      withoutLabel={isCropTarget}
      isFaded={props.isFaded}
      preview={piece && <ArtPreview piece={piece} visiblePart={cut} />}
      badge={
        (hint && <span className={styles.hint}>{hint}</span>) ||
        (status && (
          <span className={canvas.badge} role="status" data-status={status.status}>
            <SendBadge {...status} />
          </span>
        )) ||
        (props.isPreview && (
          <span className={canvas.badge}>
            <Eye aria-hidden /> <span>Preview</span>
          </span>
        )) ||
        undefined
      }
      data-tv-key={tvKey}
      data-target={hint ? '' : undefined}
      data-art={mode === 'whole' || isCropTarget ? 'movable' : undefined}
      aria-label={mode === 'open' && tv ? `Open ${name}` : name}
      aria-pressed={mode === 'each' && queue ? isCropTarget : undefined}
      draggable={mode === 'each' && Boolean(queue) && !isCropTarget}
      onDragStart={(event) => drag.start(event, { fromTvKey: tvKey })}
      {...(takesArt && drag.zone({ tvKey, place: 'tv' }))}
      onPointerDown={(event) => gestures.press(panel, event)}
      onPointerMove={gestures.move}
      onPointerUp={gestures.release}
      onPointerCancel={gestures.release}
      onKeyDown={pressKey}
      onClick={click}
      hint={label}
    >
      {mode === 'each' && pieces && pieces.length > 0 && (
        <QueueStrip
          {...queueLayout(panel, wall.panels, pieces.length, scale)}
          tvKey={tvKey}
          tvName={name}
          pieces={pieces}
          activeId={isCropTarget && piece ? piece.id : null}
          mark={props.mark}
          change={change}
          drag={drag}
          onHover={common.onHover}
        />
      )}
    </WallTv>
  )
})
