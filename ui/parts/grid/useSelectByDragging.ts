import { useEffect, useRef, type RefObject } from 'react'
import { dragThresholdPx } from '../dragThresholdPx'
import type { Box } from './geometry'

interface DragSelection {
  /** The element that scrolls when the pointer comes near its edge. */
  scroller: RefObject<HTMLElement | null>
  /** Only a drag that starts inside this element selects tiles. */
  grid: RefObject<HTMLElement | null>
  /** The rectangle that is shown during the drag. */
  frame: RefObject<HTMLElement | null>
  /** Returns the keys of all tiles in an area of the grid, including tiles that aren't rendered. */
  keysInArea(area: Box): string[]
  /** Returns the keys of the selected tiles. They stay selected during a drag with Shift. */
  selectedKeys(): string[]
  change(added: string[], removed: string[]): void
  /** Called when a drag without Shift begins. */
  clearSelection(): void
  /** If true, and the view has scrolled during a drag, tiles stay selected even if the rectangle leaves them. */
  keepsAfterScroll?: boolean
  isOff?: boolean
}

const edge = 50
const fastestScroll = 20
const scrollEveryMs = 16
const clickFollowsWithinMs = 100

/** The pixels to scroll in one step: negative near the upper edge, positive near the lower one, otherwise 0. */
export function edgeScrollStep(pointer: number, top: number, bottom: number): number {
  const speed = (depth: number) => Math.min(fastestScroll, (depth / edge) * fastestScroll)
  if (pointer < top + edge) return -speed(top + edge - pointer)
  if (pointer > bottom - edge) return speed(pointer - bottom + edge)
  return 0
}

/** Lets the user select tiles by drawing a rectangle with the mouse. */
export function useSelectByDragging(options: DragSelection): void {
  const current = useRef(options)
  useEffect(() => {
    current.current = options
  })

  useEffect(() => {
    let drag: Drag | null = null

    const onDown = (event: PointerEvent) => {
      const grid = current.current.grid.current
      if (event.button !== 0 || event.pointerType === 'touch' || !grid || current.current.isOff) return
      if (event.target instanceof Node && grid.contains(event.target)) drag = new Drag(event, grid, current)
    }
    const onMove = (event: PointerEvent) => drag?.moveTo(event)
    const onEnd = () => {
      if (drag?.end()) ignoreNextClick()
      drag = null
    }

    window.addEventListener('pointerdown', onDown)
    window.addEventListener('pointermove', onMove)
    window.addEventListener('pointerup', onEnd)
    window.addEventListener('pointercancel', onEnd)
    return () => {
      window.removeEventListener('pointerdown', onDown)
      window.removeEventListener('pointermove', onMove)
      window.removeEventListener('pointerup', onEnd)
      window.removeEventListener('pointercancel', onEnd)
      drag?.stop()
    }
  }, [])
}

/** Ignores the click that the browser sends after a drag, so that it doesn't activate the element under the pointer. */
function ignoreNextClick(): void {
  const ignore = (event: MouseEvent) => event.stopPropagation()
  window.addEventListener('click', ignore, { capture: true, once: true })
  window.setTimeout(() => window.removeEventListener('click', ignore, true), clickFollowsWithinMs)
}

class Drag {
  /** Where the drag began, relative to the grid. Relative to the window, this point would be wrong after scrolling. */
  private readonly start: { x: number; y: number }
  private readonly kept: Set<string>
  private touched: string[] = []
  private pointer: { clientX: number; clientY: number }
  private scrolling: number | undefined
  private hasScrolled = false

  constructor(
    private readonly begun: PointerEvent,
    private readonly grid: HTMLElement,
    private readonly options: RefObject<DragSelection>,
  ) {
    this.pointer = begun
    this.start = this.relativeToGrid(begun)
    this.kept = new Set(begun.shiftKey ? options.current.selectedKeys() : [])
  }

  moveTo(event: PointerEvent): void {
    const { begun } = this
    const way = Math.hypot(event.clientX - begun.clientX, event.clientY - begun.clientY)
    if (this.scrolling === undefined) {
      if (way < dragThresholdPx) return
      if (!this.begun.shiftKey) this.options.current.clearSelection()
      this.scrolling = window.setInterval(() => this.scrollNearEdge(), scrollEveryMs)
    }
    this.pointer = event
    this.drawFrameAndSelect()
  }

  /** Ends the drag. Returns false if the pointer has hardly moved, because this was a click. */
  end(): boolean {
    if (this.scrolling === undefined) return false
    this.stop()
    return true
  }

  stop(): void {
    window.clearInterval(this.scrolling)
    const frame = this.options.current.frame.current
    if (frame) frame.hidden = true
  }

  private relativeToGrid({ clientX, clientY }: { clientX: number; clientY: number }) {
    const { left, top } = this.grid.getBoundingClientRect()
    return { x: clientX - left, y: clientY - top }
  }

  private scrollNearEdge(): void {
    const scroller = this.options.current.scroller.current
    if (!scroller) return
    const { top, bottom } = scroller.getBoundingClientRect()
    const before = scroller.scrollTop
    scroller.scrollTop += edgeScrollStep(this.pointer.clientY, top, bottom)
    if (scroller.scrollTop === before) return
    this.hasScrolled = true
    this.drawFrameAndSelect()
  }

  private drawFrameAndSelect(): void {
    const { keysInArea, change, frame, keepsAfterScroll } = this.options.current
    const { x, y } = this.relativeToGrid(this.pointer)
    const area = {
      left: Math.min(x, this.start.x),
      top: Math.min(y, this.start.y),
      right: Math.max(x, this.start.x),
      bottom: Math.max(y, this.start.y),
    }
    this.showFrame(area, frame.current)

    const touched = keysInArea(area).filter((key) => !this.kept.has(key))
    const isTouched = new Set(touched)
    const wasTouched = new Set(this.touched)
    const added = touched.filter((key) => !wasTouched.has(key))
    const staysSelected = keepsAfterScroll && this.hasScrolled
    const removed = staysSelected ? [] : this.touched.filter((key) => !isTouched.has(key))
    this.touched = staysSelected ? [...this.touched, ...added] : touched
    if (added.length || removed.length) change(added, removed)
  }

  private showFrame({ left, top, right, bottom }: Box, frame: HTMLElement | null): void {
    if (!frame) return
    frame.hidden = false
    Object.assign(frame.style, {
      translate: `${left}px ${top}px`,
      width: `${right - left}px`,
      height: `${bottom - top}px`,
    })
  }
}
