import { useMemo, useRef, type ReactNode } from 'react'
import { TriangleAlert } from 'lucide-react'
import type { Scene, SceneItem } from '../../../shared/bridge/scenesAndWalls'
import type { Wall } from '../../../shared/bridge/settings'
import { Picture } from '../../parts/Picture'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { useElementSize } from '../../parts/hooks/useElementSize'
import { tvOrientationOr } from '../../tv/tvOrientation'
import type { TvLiveStates } from '../../tv/connection/useTvLiveStates'
import { useStoreState } from '../../appStore'
import { layoutSceneScreens, layoutWallScreens, type SceneLayout, type ScreenRect } from './sceneLayout'
import { tvNameInScene, noSourceText, sceneThumbUrl, type TvsByKey } from '../sceneItems'
import { isTvShowing, type TvProgress } from '../sceneTvStatus'
import type { Showing } from '../useShowScene'
import styles from '../SceneCard.module.css'

interface SmallSceneDrawingProps {
  scene: Scene
  tvsByKey: TvsByKey
  /** The progress on each TV while the TVs are switching to the scene. */
  progress?: Showing['byTv'] | null
  /** What the TVs show now. If given, the drawing marks TVs that are offline or show something else. */
  live?: TvLiveStates | null
  /** Elements that lie on top of the TVs, such as a button. */
  children?: ReactNode
}

const MARGIN_PX = 14

/** A small drawing of a scene's TVs with their pieces. */
export function SmallSceneDrawing({ scene, tvsByKey, progress, live, children }: SmallSceneDrawingProps) {
  const box = useRef<HTMLDivElement>(null)
  const size = useElementSize(box)
  const walls = useStoreState((state) => state.walls.items)
  const layout = useMemo(
    () => size && layoutScene(scene, size, walls, tvsByKey),
    [scene, size, walls, tvsByKey],
  )
  return (
    <div ref={box} className={styles.miniature}>
      {layout &&
        scene.items.map((item) => {
          const rect = layout.rects.get(item.tvKey)
          return (
            rect && (
              <TvScreenInSmallDrawing
                key={item.tvKey}
                item={item}
                rect={rect}
                bezel={layout.bezel}
                label={tvNameInScene(item, tvsByKey)}
                progress={progress?.[item.tvKey]}
                absence={live ? absenceOf(item, live) : null}
              />
            )
          )
        })}
      {children}
    </div>
  )
}

/** If all TVs of a scene hang on its wall, they are arranged as they hang, even if the wall has other TVs, too. */
function layoutScene(
  { wallId, items }: Scene,
  size: { width: number; height: number },
  walls: readonly Wall[],
  tvs: TvsByKey,
): Omit<SceneLayout, 'walls'> | null {
  const wall = walls.find(({ id }) => id === wallId)
  if (wall && items.every((item) => wall.panels.some(({ tvKey }) => tvKey === item.tvKey))) {
    return layoutWallScreens(wall.panels, size, { marginPx: MARGIN_PX })
  }
  const placed = items.map(({ tvKey }) => ({
    tvKey,
    orientation: tvOrientationOr(tvs.get(tvKey), 'landscape'),
  }))
  return layoutSceneScreens(placed, size, { labelPx: 0, marginPx: MARGIN_PX, walls })
}

type Absence = 'offline' | 'not in art mode' | 'elsewhere' | null

/** Why a TV doesn't show its piece of the scene at the moment. Null if it does. */
function absenceOf(item: SceneItem, live: TvLiveStates): Absence {
  const state = live[item.tvKey]
  if (state?.state !== 'authorized') return 'offline'
  if (state.artMode === 'off') return 'not in art mode'
  return isTvShowing(item, state) ? null : 'elsewhere'
}

const absenceTexts = {
  offline: ': offline',
  'not in art mode': ': art mode off',
  elsewhere: ': showing something else now',
}

interface TvScreenInSmallDrawingProps {
  item: SceneItem
  rect: ScreenRect
  bezel: number
  label: string
  progress: TvProgress | undefined
  absence: Absence
}

function TvScreenInSmallDrawing({
  item,
  rect,
  bezel,
  label,
  progress,
  absence,
}: TvScreenInSmallDrawingProps) {
  return (
    <div
      className={styles.screen}
      style={{ ...rect, outlineWidth: Math.max(1.5, bezel) }}
      data-away={absence ?? undefined}
      data-progress={progress?.status}
      {...tooltipAttributes(label + (absence ? absenceTexts[absence] : ''))}
    >
      <Picture src={sceneThumbUrl(item)} alt="" />
      {progress?.status === 'uploading' && (
        <span className={styles.note}>{progress.firstSend ? 'Sending…' : 'Sending again…'}</span>
      )}
      {!item.source && !progress && (
        <span className={styles.warning} {...tooltipAttributes(noSourceText)}>
          <TriangleAlert role="img" aria-label={noSourceText} />
        </span>
      )}
    </div>
  )
}
