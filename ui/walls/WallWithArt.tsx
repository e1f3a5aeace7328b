import { useCallback, useMemo, useState, type CSSProperties } from 'react'
import { useNavigate } from 'react-router'
import { Eye } from 'lucide-react'
import type { Wall, WallPanel } from '../../shared/bridge/settings'
import { panelRect, splitImageAcrossWall, wallBounds, type WallRect } from '../../shared/walls/wallGeometry'
import { Button } from '../parts/Button'
import { EmptyState } from '../parts/EmptyState'
import { joinClassNames } from '../parts/joinClassNames'
import { Segments } from '../parts/Segments'
import { useTvLiveStates } from '../tv/connection/useTvLiveStates'
import { tvScreenPath, wallTvLabel, type WindowTv } from '../window/savedTvs'
import { PictureOverThumbnail } from './art/ArtPreview'
import { wholePictureRect, framingAtZoom, type FramedArt } from './art/framedArt'
import { TvWithArt, type WallOfTvs } from './art/TvWithArt'
import type { HoveredPiece } from './art/QueueStrip'
import { useArtFraming } from './art/useArtFraming'
import type { ChangeArt } from './art/tray/wallTray'
import type { useWallDrag } from './art/useWallDrag'
import type { SendStatuses } from './art/wallSendProgress'
import {
  pieceBeingFramedOrFirst,
  tvBeingFramed,
  framingOf,
  isArtChosenPerTv,
  isReframed,
  findStagedArt,
  pictureForAllTvs,
  versionForTv,
  type WallArt,
} from './art/wallArt'
import { dropHint, queueHighlight } from './art/wallDrag'
import { WallCropBar } from './art/WallCropBar'
import { WallCanvas } from './canvas/WallCanvas'
import canvas from './canvas/WallCanvas.module.css'
import styles from './art/WallArt.module.css'

interface WallWithArtProps {
  wall: Wall
  /** The TVs that can get art: all of the wall's TVs, except those that the user has removed from Orvella. */
  artPanels: readonly WallPanel[]
  tvs: ReadonlyMap<string, WindowTv>
  art: WallArt
  change: ChangeArt
  dragging: ReturnType<typeof useWallDrag>
  statuses: SendStatuses
  /** True if the wall has never got any art, so that its user may not know how to send some. */
  isNew: boolean
  onSetUp(): void
}

type View = 'now' | 'after'

/** The height that the bar for a picture across the wall needs in addition to the usual margin below the TVs. */
const CROP_BAR_SPACE_PX = 60

/** The drawing of a wall, with what each TV shows now or will show after the next send. */
export function WallWithArt(props: WallWithArtProps) {
  const { wall, artPanels, tvs, art, change, dragging, statuses, isNew, onSetUp } = props
  const { panels, bezel } = wall
  const { payload, target, drag } = dragging
  const live = useTvLiveStates()
  const navigate = useNavigate()
  const [view, setView] = useState<View>('now')
  const [hovered, hover] = useState<HoveredPiece | null>(null)
  const { framed, gestures } = useArtFraming(art, artPanels, change)

  const whole = pictureForAllTvs(art)
  const isEach = isArtChosenPerTv(art)
  const cropTarget = tvBeingFramed(art)
  const boxes = useMemo(
    () => (whole && framed ? splitImageAcrossWall(artPanels, whole.width, whole.height, framed.framing) : []),
    [whole, framed, artPanels],
  )
  const mark = useMemo(() => target && queueHighlight(payload, target), [payload, target])
  const open = useCallback((tv: WindowTv) => void navigate(tvScreenPath(tv)), [navigate])
  const common = useMemo<WallOfTvs>(
    () => ({
      wall,
      mode: whole ? 'whole' : isEach ? 'each' : 'open',
      staged: art.staged,
      gestures,
      drag,
      change,
      onOpen: open,
      onHover: hover,
    }),
    [wall, whole, isEach, art.staged, gestures, drag, change, open],
  )
  const isSentToAll = artPanels.every(({ tvKey }) => statuses[tvKey]?.status === 'done')
  const deselect = () => change((art) => (art.selected === null ? art : { ...art, selected: null }))

  /** The art that is drawn on a TV instead of what the TV shows now. Null if there is none. */
  const pieceOn = ({ tvKey }: WallPanel) => {
    if (!isEach) return tvs.has(tvKey) ? whole : null
    if (tvKey === cropTarget) return pieceBeingFramedOrFirst(art, tvKey)
    if (hovered?.tvKey === tvKey && !payload) return findStagedArt(art, hovered.id)
    return view === 'after' ? findStagedArt(art, art.queues.get(tvKey)?.[0]) : null
  }

  return (
    <div className={canvas.stage} onDragOver={drag.pass}>
      <WallCanvas
        panels={panels}
        bezel={bezel}
        freeHeight={framed && !isEach ? CROP_BAR_SPACE_PX : 0}
        onPressWall={deselect}
        onPinch={(over, factor) =>
          gestures.pinch(over.closest<HTMLElement>('[data-tv-key]')?.dataset.tvKey, factor)
        }
      >
        {({ scale }) => (
          <>
            {framed && <WholePicture framed={framed} isOverOthers={isEach} />}
            {panels.map((panel) => {
              const { tvKey } = panel
              const chosen = pieceOn(panel)
              const box = boxes.find((box) => box.tvKey === tvKey)
              // If a picture spans the wall, all TVs show parts of the same file.
              const piece = chosen && (box ? chosen : versionForTv(chosen, panel))
              const isCropTarget = tvKey === cropTarget
              return (
                <TvWithArt
                  key={tvKey}
                  common={common}
                  panel={panel}
                  tv={tvs.get(tvKey)}
                  live={live[tvKey]}
                  scale={scale}
                  queue={isEach ? art.queues.get(tvKey) : undefined}
                  piece={piece}
                  framing={isEach && piece ? framingOf(art, tvKey, piece.id) : null}
                  box={box}
                  isPreview={isEach && !isCropTarget && !payload && hovered?.tvKey === tvKey}
                  isCropTarget={isCropTarget}
                  isFaded={cropTarget !== null && !isCropTarget && !payload}
                  status={statuses[tvKey]}
                  hint={
                    target?.tvKey === tvKey && target.place === 'tv' ? dropHint(art, tvKey, payload) : null
                  }
                  mark={target?.tvKey === tvKey ? mark : null}
                />
              )
            })}
            {framed && (
              <WallCropBar
                name={isEach ? wallTvLabel(tvs.get(framed.panels[0]!.tvKey)) : 'Across the wall'}
                zoom={framed.framing.zoom}
                isReframed={isReframed(framed.framing)}
                onZoom={(zoom) => change((art) => framed.withFraming(art, framingAtZoom(framed, zoom)))}
                onReset={() => change((art) => framed.withFraming(art, null))}
                onDone={isEach ? deselect : undefined}
                {...(isEach
                  ? { placement: 'above', at: middleOfTopOrBottom(panelRect(framed.panels[0]!), 0) }
                  : { placement: 'below', at: middleOfTopOrBottom(wallBounds(artPanels), 1) })}
              />
            )}
          </>
        )}
      </WallCanvas>
      {artPanels.length === 0 && (
        <div className={canvas.nothing}>
          <EmptyState
            title={
              panels.length === 0 ? 'This wall has no TVs yet.' : "This wall's TVs were removed from Orvella."
            }
            action={
              <Button variant="primary" onClick={onSetUp}>
                Set up wall
              </Button>
            }
          />
        </div>
      )}
      {isEach && cropTarget === null && art.queues.size > 0 && (
        <div className={styles.above}>
          <Segments<View>
            label="Show the TVs"
            value={view}
            options={[
              { value: 'now', label: 'Now on TVs' },
              { value: 'after', label: 'After sending' },
            ]}
            onChange={setView}
          />
        </div>
      )}
      {isNew && artPanels.length > 0 && (
        <p className={joinClassNames(styles.banner, styles.howToSend)}>
          To hang art here, click “Send to…” on a picture and choose this wall.
        </p>
      )}
      {whole && artPanels.length > 0 && !isSentToAll && (
        <div className={styles.above}>
          <p role="status" className={styles.banner}>
            <Eye aria-hidden /> Preview — not on your TVs yet
          </p>
        </div>
      )}
    </div>
  )
}

const middleOfTopOrBottom = ({ x, y, width, height }: WallRect, down: 0 | 1) => ({
  x: x + width / 2,
  y: y + height * down,
})

/** The whole picture, drawn faintly behind the TVs that will get it, so that the user sees which parts are cut off. */
function WholePicture({ framed, isOverOthers }: { framed: FramedArt; isOverOthers: boolean }) {
  const { x, y, width, height } = wholePictureRect(framed)
  const style = { '--x': x, '--y': y, '--w': width, '--h': height } as CSSProperties
  return (
    <div className={styles.around} data-over={isOverOthers || undefined} style={style}>
      <PictureOverThumbnail piece={framed.piece} />
    </div>
  )
}
