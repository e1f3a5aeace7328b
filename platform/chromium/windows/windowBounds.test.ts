import { describe, expect, it } from 'vitest'
import { allowedSize, centredBounds } from './windowBounds'

describe('a window', () => {
  it('opens in the middle of the free part of the screen', () => {
    const screen = { left: 100, top: 20, width: 1000, height: 800 }
    expect(centredBounds({ width: 600, height: 400 }, screen)).toEqual({
      left: 300,
      top: 220,
      width: 600,
      height: 400,
    })
    expect(centredBounds({ width: 1400, height: 900 }, screen)).toEqual(screen)
  })

  it('can’t get smaller than its minimum size, or change a fixed size', () => {
    const options = { width: 1400, height: 900, minWidth: 1000, minHeight: 600 }
    const wanted = { width: 500, height: 700 }
    expect(allowedSize({ ...options, resizable: true }, wanted)).toEqual({ width: 1000, height: 700 })
    expect(allowedSize({ ...options, resizable: false }, wanted)).toEqual({ width: 1400, height: 900 })
  })
})
