import { useRef } from 'react'
import type { Size } from '../../../shared/bridge/pictures'
import type { SceneOrRecentSend } from '../../../shared/bridge/scenesAndWalls'
import type { WallPanel } from '../../../shared/bridge/settings'
import { panelRect, wallBounds } from '../../../shared/walls/wallGeometry'
import { Picture } from '../../parts/Picture'
import { sceneThumbUrl } from '../../scenes/sceneItems'
import { useElementSize } from '../../parts/hooks/useElementSize'
import styles from './WallSaved.module.css'

/** The free space at each side of the drawing, as a fraction of the preview's width or height. */
const MARGIN_ACROSS = 0.08
const MARGIN_DOWN = 0.1

/** A small drawing of a scene or recent send on its wall. TVs without a piece are empty outlines. */
export function WallPreview({ panels, entry }: { panels: readonly WallPanel[]; entry: SceneOrRecentSend }) {
  const box = useRef<HTMLDivElement>(null)
  const size = useElementSize(box)
  const place = size && panels.length > 0 && fitPanelsInto(panels, size)
  return (
    <div ref={box} className={styles.preview} aria-hidden>
      {place &&
        panels.map((panel) => {
          const piece = entry.tvs.find(({ tvKey }) => tvKey === panel.tvKey)
          return (
            <div key={panel.tvKey} className={piece ? styles.screen : styles.outline} style={place(panel)}>
              {piece && <Picture src={sceneThumbUrl(piece)} alt="" />}
            </div>
          )
        })}
    </div>
  )
}

function fitPanelsInto(panels: readonly WallPanel[], { width, height }: Size) {
  const bounds = wallBounds(panels)
  const usable = { width: width * (1 - 2 * MARGIN_ACROSS), height: height * (1 - 2 * MARGIN_DOWN) }
  const scale = Math.min(usable.width / (bounds.width || 1), usable.height / (bounds.height || 1))
  const left = (width - bounds.width * scale) / 2
  const top = height * MARGIN_DOWN + (usable.height - bounds.height * scale) / 2
  return (panel: WallPanel) => {
    const rect = panelRect(panel)
    return {
      left: left + (rect.x - bounds.x) * scale,
      top: top + (rect.y - bounds.y) * scale,
      width: rect.width * scale,
      height: rect.height * scale,
    }
  }
}
