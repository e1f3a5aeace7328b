import type { Size } from '../../../shared/bridge/pictures'
import type { WallPanel } from '../../../shared/bridge/settings'
import { BEZEL_WIDTH_CM, panelRect } from '../../../shared/walls/wallGeometry'

const QUEUE_ROW_PX = 40
const QUEUE_ROW_PORTRAIT_PX = 58
const QUEUE_GAP_PX = 10
const QUEUE_THUMB_GAP_PX = 6
/** The space above a TV for its name. */
const NAME_SPACE_PX = 28
/** The bezels of neighbours touch, and rounded positions can make them overlap by this much. */
const TOUCHING_PX = 1
/** The distance from the edge of a TV's screen to thumbnails that are drawn inside that screen. */
const INSET_PX = 8

export interface QueueLayout {
  /**
   * True if the thumbnails are drawn in the lower part of the TV's screen, because another TV hangs right below.
   * Otherwise, they are drawn below the TV.
   */
  isInside: boolean
  thumbnail: Size
  hasLabel: boolean
}

/** The place and size of the thumbnails that show which pictures a TV will get. */
export function queueLayout(
  panel: WallPanel,
  panels: readonly WallPanel[],
  pictureCount: number,
  pixelsPerCm: number,
): QueueLayout {
  const screen = panelRect(panel)
  const bezel = Math.max(2, BEZEL_WIDTH_CM * pixelsPerCm)
  const outer = (one: WallPanel) => {
    const { x, y, width, height } = panelRect(one)
    return {
      left: x * pixelsPerCm - bezel,
      top: y * pixelsPerCm - bezel,
      right: (x + width) * pixelsPerCm + bezel,
      bottom: (y + height) * pixelsPerCm + bezel,
    }
  }
  const fit = (available: number, rowHeight: number) => {
    const width = Math.round((rowHeight * screen.width) / screen.height)
    const hasLabel = available > 2 * width + 110
    const usable = available - (hasLabel ? 90 : 0) - 30
    const perRow = Math.max(1, Math.floor((usable + QUEUE_THUMB_GAP_PX) / (width + QUEUE_THUMB_GAP_PX)))
    const rows = Math.ceil(pictureCount / perRow)
    return {
      thumbnail: { width, height: rowHeight },
      hasLabel,
      height: rows * rowHeight + (rows - 1) * QUEUE_THUMB_GAP_PX,
    }
  }

  const own = outer(panel)
  const width = own.right - own.left
  const rowHeight = screen.height > screen.width ? QUEUE_ROW_PORTRAIT_PX : QUEUE_ROW_PX
  const below = fit(width, rowHeight)
  const top = own.bottom + QUEUE_GAP_PX
  const isTaken = panels.some((other) => {
    if (other.tvKey === panel.tvKey) return false
    const box = outer(other)
    return (
      box.left < own.right - TOUCHING_PX &&
      box.right > own.left + TOUCHING_PX &&
      box.top - NAME_SPACE_PX < top + below.height &&
      box.bottom > top
    )
  })
  const { thumbnail, hasLabel } = isTaken
    ? fit(
        width - 2 * (bezel + INSET_PX),
        Math.min(rowHeight, Math.max(18, screen.height * pixelsPerCm * 0.22)),
      )
    : below
  return { isInside: isTaken, thumbnail, hasLabel }
}
