import { memo, useMemo, useRef, useState, type KeyboardEvent, type PointerEvent } from 'react'
import type { Wall, WallPanel } from '../../../shared/bridge/settings'
import type { TvKey } from '../../../shared/tvKeys'
import { snapPanel } from '../../../shared/walls/snapPanel'
import { panelRect } from '../../../shared/walls/wallGeometry'
import { useTvLiveStates, type TvLiveState } from '../../tv/connection/useTvLiveStates'
import { tvsByKey, type WindowTv } from '../../window/savedTvs'
import { useStoreState } from '../../appStore'
import { dragThresholdPx } from '../../parts/dragThresholdPx'
import { useStableCallbacks } from '../../parts/hooks/useStableCallbacks'
import { WallCanvas } from '../canvas/WallCanvas'
import styles from '../canvas/WallCanvas.module.css'
import { WallTv } from '../canvas/WallTv'
import { labelSideOf, type LabelSide } from '../canvas/wallView'
import { systemWords } from '../../../shared/systemWords'

interface ArrangeTvsProps {
  wall: Wall
  isChangingGap: boolean
  selected: TvKey | null
  onSelect(tvKey: TvKey | null): void
  /** Called once at the end of each move, by pointer or by arrow keys. */
  onMove(panel: WallPanel): void
}

/** The TV that the user is moving. */
interface MovingTv {
  panel: WallPanel
  /**
   * The TVs as they were before this move, by pointer or by arrow keys. The view is fitted to these positions, so it
   * stays still until the move ends.
   */
  among: readonly WallPanel[]
}

interface Drag {
  panel: WallPanel
  fromX: number
  fromY: number
  /** Pixels per centimetre when the drag began. */
  scale: number
  hasMoved: boolean
}

const arrows: Record<string, [x: number, y: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/** A wall whose TVs can be moved. During a drag, only the dragged TV is rendered again, and the view doesn't move. */
export function ArrangeTvs({ wall, isChangingGap, selected, onSelect, onMove }: ArrangeTvsProps) {
  const { panels, gapCm, bezel } = wall
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const byKey = useMemo(() => tvsByKey(tvs), [tvs])
  const live = useTvLiveStates()
  const [moving, setMoving] = useState<MovingTv | null>(null)
  /** The same value as `moving`. When a drag ends, the state may still lack the last movement. */
  const latest = useRef<MovingTv | null>(null)
  const drag = useRef<Drag | null>(null)
  const showMoving = (panel: WallPanel | null) => {
    latest.current = panel && { panel, among: latest.current?.among ?? panels }
    setMoving(latest.current)
  }

  const move = ({ clientX, clientY, altKey }: PointerEvent) => {
    const current = drag.current
    if (!current) return
    const { panel, fromX, fromY, scale } = current
    const [dx, dy] = [clientX - fromX, clientY - fromY]
    current.hasMoved ||= Math.hypot(dx, dy) >= dragThresholdPx
    if (!current.hasMoved) return
    const free = { ...panel, x: panel.x + dx / scale, y: panel.y + dy / scale }
    const others = panels.filter(({ tvKey }) => tvKey !== panel.tvKey)
    showMoving(altKey ? free : snapPanel(free, others, gapCm))
  }
  const finishMove = () => {
    const moved = latest.current?.panel
    if (!moved) return
    showMoving(null)
    onMove(moved)
  }
  const release = () => {
    drag.current = null
    finishMove()
  }
  /**
   * Ends a move by arrow keys when the key is released or the focus is lost. A drag by pointer goes on, even if a key
   * is released meanwhile.
   */
  const finishMoveByKeys = () => {
    if (!drag.current?.hasMoved) finishMove()
  }
  const tvHandlers = useStableCallbacks({
    onPointerDown(panel, event) {
      if (event.button !== 0) return
      onSelect(panel.tvKey)
      event.currentTarget.setPointerCapture(event.pointerId)
      const { width } = event.currentTarget.parentElement!.getBoundingClientRect()
      const { clientX: fromX, clientY: fromY } = event
      drag.current = { panel, fromX, fromY, scale: width / panelRect(panel).width, hasMoved: false }
    },
    onKeyDown(panel, event) {
      const step = arrows[event.key]
      if (!step) return
      event.preventDefault()
      onSelect(panel.tvKey)
      const cm = event.shiftKey ? 10 : 1
      showMoving({ ...panel, x: panel.x + step[0] * cm, y: panel.y + step[1] * cm })
    },
    onChoose: onSelect,
  } satisfies TvHandlers)

  return (
    <div
      className={styles.stage}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={release}
      onKeyUp={finishMoveByKeys}
      onBlur={finishMoveByKeys}
    >
      <WallCanvas
        panels={moving?.among ?? panels}
        bezel={bezel}
        isChangingGap={isChangingGap}
        onPressWall={() => onSelect(null)}
      >
        {({ scale }) =>
          panels.map((panel) => (
            <MovableTv
              key={panel.tvKey}
              panel={moving?.panel.tvKey === panel.tvKey ? moving.panel : panel}
              isMoving={moving?.panel.tvKey === panel.tvKey}
              tv={byKey.get(panel.tvKey)}
              live={live[panel.tvKey]}
              gapCm={gapCm}
              labelSide={labelSideOf(panel, panels, scale)}
              isSelected={selected === panel.tvKey}
              {...tvHandlers}
            />
          ))
        }
      </WallCanvas>
      {panels.length === 0 && (
        <p className={styles.nothing}>
          Pick the TVs on this wall from the list on the right, then drag them into place.
        </p>
      )}
    </div>
  )
}

interface TvHandlers {
  onPointerDown(panel: WallPanel, event: PointerEvent<HTMLElement>): void
  onKeyDown(panel: WallPanel, event: KeyboardEvent): void
  onChoose(tvKey: TvKey): void
}

interface MovableTvProps extends TvHandlers {
  panel: WallPanel
  isMoving: boolean
  tv: WindowTv | undefined
  live: TvLiveState | undefined
  gapCm: number
  labelSide: LabelSide
  isSelected: boolean
}

const MovableTv = memo(function MovableTv({
  isMoving,
  onPointerDown,
  onKeyDown,
  onChoose,
  ...shown
}: MovableTvProps) {
  const { panel } = shown
  return (
    <WallTv
      {...shown}
      withSize
      aria-pressed={shown.isSelected}
      data-held={isMoving || undefined}
      onPointerDown={(event) => onPointerDown(panel, event)}
      onKeyDown={(event) => onKeyDown(panel, event)}
      onClick={() => onChoose(panel.tvKey)}
      hint={`Drag to move · hold ${systemWords.altKey} to place freely`}
    />
  )
})
