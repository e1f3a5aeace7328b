import { readFileSync, writeFileSync } from 'node:fs'
import type { WindowOptions } from '../../desktop'
import type { Bounds } from '../browser/browserProcess'

export interface Size {
  width: number
  height: number
}

/**
 * The size with which the last window was opened, and its screen. They are saved so that the next start can centre its
 * window before a page can report the size of the screen. The size that a user gives a window is only kept in memory.
 */
export interface LastWindow {
  /** The part of the screen that windows can use, which excludes taskbars. */
  screen: Bounds
  size: Size
}

/** Reads and writes a file with a `LastWindow`. */
export const lastWindowStore = (path: string) => ({
  read(): LastWindow | null {
    try {
      return JSON.parse(readFileSync(path, 'utf8')) as LastWindow
    } catch {
      return null
    }
  },
  write: (last: LastWindow) => writeFileSync(path, JSON.stringify(last)),
})

const TITLE_BAR = 40

/**
 * Returns the size that is nearest to `wanted` and allowed by the window's options. On a screen that is smaller than
 * the window's minimum size, the window can be as small as the screen, so that its lower end is visible. On Linux, the
 * title bar may need room in addition to the window's height.
 */
export function allowedSize(
  options: Pick<WindowOptions, 'width' | 'height' | 'minWidth' | 'minHeight' | 'resizable'>,
  wanted: Size,
  screen: Size,
): Size {
  if (!options.resizable) return { width: options.width, height: options.height }
  return {
    width: Math.max(wanted.width, Math.min(options.minWidth ?? 0, screen.width)),
    height: Math.max(wanted.height, Math.min(options.minHeight ?? 0, screen.height - TITLE_BAR)),
  }
}

const ENOUGH_TO_DRAG = 100

/**
 * Whether enough of a window's title bar is on the screen, so that the user can move the window. False if the window
 * was on a screen that was unplugged since.
 */
export function isTitleBarOnScreen({ left, top, width }: Bounds, screen: Bounds): boolean {
  const right = Math.min(left + width, screen.left + screen.width)
  const isOnScreen = top > screen.top - TITLE_BAR && top < screen.top + screen.height - TITLE_BAR
  return isOnScreen && right - Math.max(left, screen.left) >= ENOUGH_TO_DRAG
}

/** Moves a window as little as necessary, so that all of it is on the screen. Shrinks it only if it is too large. */
export function movedInside(bounds: Bounds, screen: Bounds): Bounds {
  const isTooLarge = bounds.width > screen.width || bounds.height > screen.height
  const { width, height } = isTooLarge ? centredBounds(bounds, screen) : bounds
  const left = Math.min(bounds.left, screen.left + screen.width - width)
  const top = Math.min(bounds.top, screen.top + screen.height - height)
  return { left: Math.max(left, screen.left), top: Math.max(top, screen.top), width, height }
}

/**
 * Centres a window on the screen. A window that is too large gets the size of the screen, but leaves room for a title
 * bar. Without this room, Linux desktops would hide the title bar or the window's lower end.
 */
export function centredBounds({ width, height }: Size, screen: Bounds): Bounds {
  const size = { width: Math.min(width, screen.width), height: Math.min(height, screen.height - TITLE_BAR) }
  return {
    left: screen.left + Math.round((screen.width - size.width) / 2),
    top: screen.top + Math.round((screen.height - size.height) / 2),
    ...size,
  }
}
