/*
 * Checks the arithmetic that places and sizes windows, using plain numbers, so no browser has to
 * run. Screens whose left or top isn't zero reveal results that ignore the screen's offset. The
 * cases share no state.
 */
import { describe, expect, it } from 'vitest'
import { allowedSize, centredBounds, isTitleBarOnScreen, movedInside } from './windowBounds'

describe('a window', () => {
  it('opens in the middle of the free part of the screen', () => {
    const screen = { left: 100, top: 20, width: 1000, height: 800 }
    expect(centredBounds({ width: 600, height: 400 }, screen)).toEqual({
      left: 300,
      top: 220,
      width: 600,
      height: 400,
    })
    // The height is capped at 800 - 40 = 760, and half of the remaining 40 moves the top from 20
    // to 40.
    expect(centredBounds({ width: 1400, height: 900 }, screen)).toEqual({
      left: 100,
      top: 40,
      width: 1000,
      height: 760,
    })
  })

  // At -500, 900 pixels of the title bar remain, and 100 are enough. The top must lie between -40
  // and 1040, both excluded.
  it.each([
    ['partly beside the screen', -500, 100, true],
    ['against the top of the screen', 0, -8, true],
    ['with its title bar above the screen', 0, -300, false],
    ['below the screen', 0, 1060, false],
    ['on a screen that was on the left', -1920, 100, false],
  ])('%s: whether the user can move it', (_place, left, top, expected) => {
    const screen = { left: 0, top: 0, width: 1920, height: 1080 }
    expect(isTitleBarOnScreen({ left, top, width: 1400, height: 900 }, screen)).toBe(expected)
  })

  it('stays near its place when the screen gets smaller, for example because the Dock grows', () => {
    const screen = { left: 0, top: 25, width: 1440, height: 790 }
    // The arrays below depend on the property order of the object that `movedInside` returns.
    const move = (left: number, top: number, width: number, height: number) =>
      Object.values(movedInside({ left, top, width, height }, screen))
    expect(move(0, 25, 700, 780)).toEqual([0, 25, 700, 780])
    // 800 exceeds 790, so the height becomes 790 - 40 = 750, but the top stays at 25 instead of
    // the centred 45.
    expect(move(0, 25, 700, 800)).toEqual([0, 25, 700, 750])
    expect(move(580, 270, 1000, 600)).toEqual([440, 215, 1000, 600])
  })

  it('can’t get smaller than its minimum size, except on a smaller screen, or change a fixed size', () => {
    const options = { width: 1400, height: 900, minWidth: 1000, minHeight: 600 }
    const wanted = { width: 500, height: 500 }
    const large = { width: 1920, height: 1080 }
    const low = { width: 1093, height: 569 }
    expect(allowedSize({ ...options, resizable: true }, wanted, large)).toEqual({ width: 1000, height: 600 })
    // The minimum height shrinks to 569 - 40 = 529, which still exceeds the wanted 500.
    expect(allowedSize({ ...options, resizable: true }, wanted, low)).toEqual({ width: 1000, height: 529 })
    expect(allowedSize({ ...options, resizable: false }, wanted, large)).toEqual({ width: 1400, height: 900 })
  })
})
