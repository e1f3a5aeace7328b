export interface Point {
  x: number
  y: number
}

export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

const area = ({ left, top, right, bottom }: Box) => Math.max(0, right - left) * Math.max(0, bottom - top)

const overlap = (a: Box, b: Box): Box => ({
  left: Math.max(a.left, b.left),
  top: Math.max(a.top, b.top),
  right: Math.min(a.right, b.right),
  bottom: Math.min(a.bottom, b.bottom),
})

export const intersects = (a: Box, b: Box) => area(overlap(a, b)) > 0

/** How much of a box's area lies inside the bounds, from 0 to 1. */
export const visibleFraction = (box: Box, bounds: Box) => area(overlap(box, bounds)) / area(box) || 0

export const scaleAround = ({ x, y }: Point, scale: number, box: Box): Box => ({
  left: x + (box.left - x) * scale,
  top: y + (box.top - y) * scale,
  right: x + (box.right - x) * scale,
  bottom: y + (box.bottom - y) * scale,
})

export function distanceFromBox(box: Box, { x, y }: Point): number {
  return Math.hypot(Math.max(box.left - x, 0, x - box.right), Math.max(box.top - y, 0, y - box.bottom))
}

export function findAncestor(
  element: Element | null,
  accepts: (ancestor: HTMLElement) => boolean,
): HTMLElement | null {
  let ancestor = element?.parentElement ?? null
  while (ancestor && !accepts(ancestor)) ancestor = ancestor.parentElement
  return ancestor
}

/** Whether the element's style lets it scroll vertically, even if all of its content fits in at the moment. */
export const isVerticalScrollContainer = (element: Element) =>
  /^(auto|scroll)$/.test(getComputedStyle(element).overflowY)

/**
 * The part of the window in which an element can be visible: the box of its scrolling ancestor, or the whole window.
 */
export function visibleBoxOfScrollingAncestor(element: Element): Box {
  const inWindow = { left: 0, top: 0, right: window.innerWidth, bottom: window.innerHeight }
  const scroller = findAncestor(element, isVerticalScrollContainer)
  return scroller ? overlap(scroller.getBoundingClientRect(), inWindow) : inWindow
}
