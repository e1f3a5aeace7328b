import { useMemo, useRef, type ReactNode } from 'react'
import type { Wall } from '../../../shared/bridge/settings'
import { BEZEL_COLORS, DEFAULT_BEZEL } from '../../../shared/walls/wallGeometry'
import { nameTooltipAttributes } from '../../parts/TooltipLayer'
import { useElementSize } from '../../parts/hooks/useElementSize'
import { useStoreState } from '../../appStore'
import type { SceneTv } from './sceneBlocks'
import { gapToNeighbour, layoutSceneScreens } from './sceneLayout'
import styles from './LargeSceneDrawing.module.css'

interface LargeSceneDrawingProps<Tv extends SceneTv> {
  tvs: readonly Tv[]
  wallLabel(wall: Wall): ReactNode
  tvLabel(tv: Tv): ReactNode
  /** The content of the TV's screen. */
  screen(tv: Tv): ReactNode
}

const LABEL_GAP_PX = 10
/** The distance between a wall's name and its TVs. The names of the TVs are in between. */
const WALL_LABEL_PX = 38

/**
 * The text in a TV's screen if there is no thumbnail. Hidden if the TV is drawn so small that the text wouldn't fit.
 */
export const NoPreview = () => <span className={styles.nothing}>No preview</span>

/**
 * A large drawing of a scene's TVs, or of all TVs. If all TVs of a wall are in the drawing, they are arranged as they
 * hang.
 */
export function LargeSceneDrawing<Tv extends SceneTv>({
  tvs,
  wallLabel,
  tvLabel,
  screen,
}: LargeSceneDrawingProps<Tv>) {
  const box = useRef<HTMLDivElement>(null)
  const size = useElementSize(box)
  const walls = useStoreState((state) => state.walls.items)
  const layout = useMemo(() => size && layoutSceneScreens(tvs, size, { walls }), [tvs, size, walls])
  return (
    <div ref={box} className={styles.canvas}>
      {layout &&
        walls.map((wall) => {
          const rect = layout.walls.get(wall.id)
          if (!rect) return null
          const middle = rect.left + rect.width / 2
          const bottom = rect.top - layout.bezel - WALL_LABEL_PX
          const room = rect.width + gapToNeighbour(rect, layout.rects.values())
          return (
            <div
              key={wall.id}
              className={styles.wall}
              {...nameTooltipAttributes(wall.name)}
              style={{
                left: middle,
                top: bottom,
                maxWidth: Math.min(room, 2 * middle, 2 * (size!.width - middle)),
              }}
            >
              {wallLabel(wall)}
            </div>
          )
        })}
      {layout &&
        tvs.map((tv) => {
          const rect = layout.rects.get(tv.tvKey)
          if (!rect) return null
          const { left, top, width } = rect
          const bottom = top - layout.bezel - LABEL_GAP_PX
          const room = Math.min(40, gapToNeighbour(rect, layout.rects.values()))
          return (
            <div key={tv.tvKey}>
              <div
                className={styles.label}
                style={{ left: left + width / 2, top: bottom, maxWidth: width + room }}
              >
                {tvLabel(tv)}
              </div>
              <div
                className={styles.frame}
                style={{
                  ...rect,
                  outlineWidth: layout.bezel,
                  outlineColor: BEZEL_COLORS[DEFAULT_BEZEL],
                }}
              >
                {screen(tv)}
              </div>
            </div>
          )
        })}
    </div>
  )
}
