import { useCallback, useLayoutEffect, useReducer, useRef, type RefObject } from 'react'
import { findAncestor, isVerticalScrollContainer, type Point } from '../../../parts/grid/geometry'
import { leftEdgeOfPicture, pictureIndexesInArea, type ColumnLayout } from './columnLayout'

/** The part of the grid that can be seen, in pixels from the grid's top. */
interface View {
  top: number
  height: number
}

/** A picture that keeps its place in the visible area when the layout of the grid changes. */
interface Anchor {
  id: string
  /** How far down in the picture the point is that stays in place, from 0 (top) to 1 (bottom). */
  part: number
  /** The distance in pixels from the top of the visible area to the point that stays in place. */
  y: number
}

interface Seen {
  layout: ColumnLayout
  ids: readonly string[]
  view: View
  /** The picture under a pinch gesture, until the grid has its new number of columns. */
  pinched: Anchor | null
  drawn: { top: number; bottom: number }
}

/**
 * Returns the indexes of the pictures to render: the visible ones, and `screensAround` screens above and below them.
 * When the layout changes, this scrolls so that the same pictures stay visible. `scroller` is the element that scrolls
 * the grid.
 */
export function usePicturesToRender(
  container: RefObject<HTMLElement | null>,
  layout: ColumnLayout,
  ids: readonly string[],
  screensAround: number,
) {
  const scroller = useRef<HTMLElement>(null)
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const { current: seen } = useRef<Seen>({
    layout,
    ids,
    view: { top: 0, height: 0 },
    pinched: null,
    drawn: { top: 0, bottom: 0 },
  })
  const top = seen.layout === layout ? seen.view.top : viewTopAfterRelayout(seen, layout, ids)
  const margin = screensAround * seen.view.height
  const drawn = { top: top - margin, bottom: top + seen.view.height + margin }

  useLayoutEffect(() => {
    const hasMoved = Math.abs(top - seen.view.top) >= 0.5
    Object.assign(seen, { layout, ids, drawn, pinched: null })
    const area = scroller.current
    if (!hasMoved || !area || !container.current) return
    // Measures the position again, because the browser may have scrolled by itself when the grid became shorter.
    const distance = container.current.getBoundingClientRect().top - area.getBoundingClientRect().top
    area.scrollTop += distance + top
    seen.view.top = top
  })

  useLayoutEffect(() => {
    const element = container.current
    if (!element) return
    const area = findAncestor(element, isVerticalScrollContainer)
    scroller.current = area
    const look = () => {
      const own = element.getBoundingClientRect()
      const bounds = area?.getBoundingClientRect() ?? { top: 0, height: window.innerHeight }
      const view = { top: bounds.top - own.top, height: bounds.height }
      const { drawn } = seen
      const hasGrown = view.height !== seen.view.height
      seen.view = view
      // Renders again when less than half a screen of rendered pictures is left above or below the visible area.
      const reserve = view.height / 2
      const isShort = drawn.top > 0 && view.top - reserve < drawn.top
      const end = seen.layout.height
      if (hasGrown || isShort || (drawn.bottom < end && view.top + view.height + reserve > drawn.bottom))
        redraw()
    }
    look()
    const observer = new ResizeObserver(look)
    observer.observe(area ?? document.documentElement)
    const target = area ?? window
    target.addEventListener('scroll', look, { passive: true })
    return () => {
      observer.disconnect()
      target.removeEventListener('scroll', look)
    }
  }, [container, seen])

  /** While the number of columns changes, keeps the picture at `point` (a position in the window) in place. */
  const keepPictureAt = useCallback(
    (point: Point | null) => {
      const box = container.current?.getBoundingClientRect()
      seen.pinched =
        point && box ? anchorNearPoint(seen, { x: point.x - box.left, y: point.y - box.top }) : null
    },
    [container, seen],
  )

  return { scroller, places: pictureIndexesInArea(layout, drawn), keepPictureAt }
}

function viewTopAfterRelayout(seen: Seen, layout: ColumnLayout, ids: readonly string[]): number {
  const { view, pinched } = seen
  const isZoomed = layout.tileWidth !== seen.layout.tileWidth
  // Without a pinch, a grid that is scrolled to its top stays at its top.
  const anchor =
    pinched ??
    (view.top <= 0 ? null : isZoomed ? anchorInMiddleOfView(seen) : anchorAtFirstVisiblePicture(seen))
  if (!anchor) return view.top
  const place = ids.indexOf(anchor.id)
  if (place < 0) return view.top
  const top = layout.tops[place]!
  const wanted = top + anchor.part * (layout.bottoms[place]! - top) - anchor.y
  return pinched && wanted < 0 ? Math.min(view.top, 0) : wanted
}

const boundsOf = ({ top, height }: View) => ({ top, bottom: top + height })

function anchorAtFirstVisiblePicture({ layout, ids, view }: Seen): Anchor | null {
  const inSight = pictureIndexesInArea(layout, boundsOf(view))
  const place = inSight.find((one) => (layout.tops[one]! + layout.bottoms[one]!) / 2 > view.top) ?? inSight[0]
  return place === undefined ? null : { id: ids[place]!, part: 0, y: layout.tops[place]! - view.top }
}

const anchorInMiddleOfView = (seen: Seen) => {
  const { layout, view } = seen
  return anchorNearPoint(seen, { x: layout.width / 2, y: view.top + view.height / 2 })
}

function anchorNearPoint({ layout, ids, view }: Seen, { x, y }: Point): Anchor | null {
  const { tops, bottoms, tileWidth } = layout
  const distance = (place: number) => {
    const left = leftEdgeOfPicture(layout, place)
    return Math.hypot(
      Math.max(left - x, 0, x - left - tileWidth),
      Math.max(tops[place]! - y, 0, y - bottoms[place]!),
    )
  }
  const [place] = pictureIndexesInArea(layout, boundsOf(view)).sort(
    (one, other) => distance(one) - distance(other),
  )
  if (place === undefined) return null
  const part = (y - tops[place]!) / (bottoms[place]! - tops[place]!)
  return { id: ids[place]!, part: Math.min(1, Math.max(0, part)), y: y - view.top }
}
