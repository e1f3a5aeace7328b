import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSamplesPage } from '../../../bench/samplesPage'

let page: Page
let showTile: (id: string) => Promise<void>
let close: () => Promise<void>

beforeAll(async () => {
  ;({ page, showTile, close } = await openSamplesPage({ tiles: 5000 }))
})
afterAll(() => close())

const tile = '[data-id="tile-90"]'

const columns = () =>
  page
    .locator('[data-zoom-grid]')
    .evaluate((grid) => getComputedStyle(grid).gridTemplateColumns.split(' ').length)

/** Where the picture is, and how the grid is drawn. */
const look = () =>
  page.evaluate((selector) => {
    const { top, height, left, width } = document.querySelector(selector)!.getBoundingClientRect()
    return {
      x: left + width / 2,
      y: top + height / 2,
      drawn: document.querySelector<HTMLElement>('[data-zoom-grid]')!.style.transform,
    }
  }, tile)

const settled = () =>
  page.waitForFunction(() => {
    const grid = document.querySelector<HTMLElement>('[data-zoom-grid]')!
    return !grid.style.transform && grid.getAnimations({ subtree: true }).length === 0
  })

/** As a trackpad sends it: a wheel with the control key. */
const pinch = (target: string, deltaY: number, { x, y }: { x: number; y: number }) =>
  page.evaluate(
    ([target, deltaY, clientX, clientY]) => {
      const event = new WheelEvent('wheel', {
        deltaY,
        clientX,
        clientY,
        ctrlKey: true,
        bubbles: true,
        cancelable: true,
      })
      document.querySelector(target)!.dispatchEvent(event)
      return event.defaultPrevented
    },
    [target, deltaY, x, y] as const,
  )

test('a pinch settles on whole columns and keeps the picture under the fingers', async () => {
  await showTile('tile-90')
  const before = await look()
  expect(await columns()).toBe(5)
  expect(await pinch(tile, -14, before)).toBe(true)
  expect((await look()).drawn).toMatch(/^scale\(1\.15/)
  await settled()
  expect(await columns()).toBe(4)
  expect(Math.abs((await look()).y - before.y)).toBeLessThan(2)
})

test('a small pinch changes nothing', async () => {
  const before = await look()
  await pinch(tile, -3, before)
  await settled()
  expect(await look()).toEqual(before)
  expect(await columns()).toBe(4)
})

test('a pinch over a dialog leaves the grid alone', async () => {
  await page
    .locator('[data-zoom-item]', { has: page.locator(tile) })
    .getByLabel('Preview')
    .click()
  expect(await pinch('[role="dialog"]', -30, { x: 500, y: 300 })).toBe(false)
  expect((await look()).drawn).toBe('')
  await page.keyboard.press('Escape')
})
