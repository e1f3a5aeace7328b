import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSamplesPage } from '../../../bench/samplesPage'
import { eventually } from '../../../script/eventually'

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

/** Returns the middle of the picture `tile`, as a point in the window. */
const middleOfPicture = () =>
  page.evaluate((selector) => {
    const { top, height, left, width } = document.querySelector(selector)!.getBoundingClientRect()
    return { x: left + width / 2, y: top + height / 2 }
  }, tile)

const waitUntilSettled = () =>
  page.waitForFunction(() => {
    const grid = document.querySelector<HTMLElement>('[data-zoom-grid]')!
    return !grid.style.transform && grid.getAnimations({ subtree: true }).length === 0
  })

/**
 * Sends a pinch as a trackpad does: as a wheel event with the control key. Also returns how the grid is drawn during the
 * pinch, because a pinch ends after 140 ms, and a busy machine may need longer for a second call.
 */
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
      const { transform } = document.querySelector<HTMLElement>('[data-zoom-grid]')!.style
      const ends = [...document.querySelectorAll('[data-zoom-item]')].map(
        (item) => item.getBoundingClientRect().bottom,
      )
      return { isUsed: event.defaultPrevented, transform, lowestEnd: Math.max(...ends) }
    },
    [target, deltaY, x, y] as const,
  )

test('a pinch ends with a whole number of columns, and the picture under the fingers keeps its place', async () => {
  await showTile('tile-90')
  const before = await middleOfPicture()
  expect(await columns()).toBe(5)
  expect(await pinch(tile, -14, before)).toMatchObject({
    isUsed: true,
    transform: expect.stringMatching(/^scale\(1\.15/),
  })
  await waitUntilSettled()
  expect(await columns()).toBe(4)
  expect(Math.abs((await middleOfPicture()).y - before.y)).toBeLessThan(2)
})

test('a small pinch changes nothing', async () => {
  const before = await middleOfPicture()
  await pinch(tile, -3, before)
  await waitUntilSettled()
  expect(await middleOfPicture()).toEqual(before)
  expect(await columns()).toBe(4)
})

const scrolledTo = () => page.evaluate(() => document.querySelector('.main-content')!.scrollTop)

test('after a change of columns, the picture in the middle stays visible, even deep in a long list', async () => {
  await showTile('tile-1000')
  /** The distance of each picture from the middle of the window. */
  const distances = () =>
    page.evaluate(() => {
      const x = innerWidth / 2
      const y = innerHeight / 2
      return [...document.querySelectorAll<HTMLElement>('[data-zoom-grid] [data-id]')].map((tile) => {
        const { left, right, top, bottom } = tile.getBoundingClientRect()
        const way = Math.hypot(Math.max(left - x, 0, x - right), Math.max(top - y, 0, y - bottom))
        return { id: tile.dataset.id, way: Math.round(way) }
      })
    })
  for (const size of ['Smaller', 'Larger', 'Larger', 'Smaller']) {
    const [nearest] = (await distances()).sort((one, other) => one.way - other.way)
    const before = await columns()
    await page.getByLabel(`${size} thumbnails`).evaluate((button: HTMLElement) => button.click())
    await waitUntilSettled()
    expect(await columns()).not.toBe(before)
    expect((await distances()).find(({ id }) => id === nearest!.id)?.way).toBeLessThan(450)
  }
})

test('a pinch from two columns to many leaves no empty area while it lasts', async () => {
  await showTile('tile-200')
  while ((await columns()) > 2) {
    await page.getByLabel('Larger thumbnails').evaluate((button: HTMLElement) => button.click())
    await waitUntilSettled()
  }
  const top = { x: 700, y: 20 }
  const { transform, lowestEnd } = await pinch('[data-zoom-grid]', 90, top)
  expect(transform).toMatch(/^scale\(0\.4/)
  expect(lowestEnd).toBeGreaterThan(900)
  await waitUntilSettled()
  expect(await columns()).toBe(5)
})

test('a drag over three screens selects all pictures that it touches, also those that are scrolled away', async () => {
  await showTile('tile-40')
  const { left, top, right } = await page.locator('[data-id="tile-40"]').evaluate((element) => {
    const { left, top, right } = element.getBoundingClientRect()
    return { left, top, right }
  })
  const isSelected = (id: string) => page.locator(`[data-id="${id}"]`).getAttribute('aria-pressed')
  const start = await scrolledTo()
  await page.mouse.move(left + 5, top + 5)
  await page.mouse.down()
  await page.mouse.move(right, 899, { steps: 5 })
  await page.waitForFunction((end) => document.querySelector('.main-content')!.scrollTop > end, start + 2700)
  await page.mouse.move(right, 200)
  await page.mouse.up()

  const step = await columns()
  const inColumn = await page.evaluate(() =>
    [...document.querySelectorAll<HTMLElement>('[aria-pressed="true"][data-id]')].map(({ dataset }) =>
      Number(dataset.id!.slice('tile-'.length)),
    ),
  )
  const last = Math.max(...inColumn)
  const length = (last - 40) / step + 1
  expect(length).toBeGreaterThan(8)
  await page.getByText(`${length} Selected`).waitFor()
  await showTile('tile-40')
  expect(await isSelected('tile-40')).toBe('true')
  expect(await isSelected('tile-41')).toBe('false')
})

test('a drag with Shift adds to the selection', async () => {
  await showTile('tile-90')
  const one = page.locator('[data-id="tile-90"]')
  const other = page.locator('[data-id="tile-91"]')
  const expectSelected = async (...expected: [string, string]) => {
    // Waits a moment, because the page could still clear the selection by mistake, and there is no event to wait for.
    await page.waitForTimeout(100)
    await eventually(async () =>
      expect([await one.getAttribute('aria-pressed'), await other.getAttribute('aria-pressed')]).toEqual(
        expected,
      ),
    )
  }
  const { x, y, width, height } = (await one.boundingBox())!
  const [middle, top, below] = [x + width / 2, y + 20, y + height + 10]
  const drag = async (toX: number, toY: number, fromY = top) => {
    await page.mouse.move(middle, fromY)
    await page.mouse.down()
    await page.mouse.move(toX, toY, { steps: 3 })
    await page.mouse.up()
  }
  await one.click({ position: { x: 10, y: 10 } })
  await page.keyboard.down('Shift')
  await drag(middle + 50, below, below)
  await page.keyboard.up('Shift')
  await expectSelected('true', 'false')

  await drag(middle + width, top + 5)
  await expectSelected('true', 'true')
  await one.click({ modifiers: ['Control'], position: { x: 10, y: 10 } })
  await expectSelected('false', 'true')

  await page.keyboard.down('Shift')
  await drag(middle, top + 10)
  await expectSelected('true', 'true')
  await drag(middle, below)
  await page.keyboard.up('Shift')
  await expectSelected('true', 'true')
})

test('a click during which the pointer moves a little is no drag, so other pictures stay selected', async () => {
  await showTile('tile-90')
  const [one, other] = ['90', '91'].map((id) => page.locator(`[data-id="tile-${id}"]`)) as [Locator, Locator]
  await one.click({ position: { x: 10, y: 10 } })
  const { x, y } = (await other.boundingBox())!
  await page.keyboard.down('Control')
  await page.mouse.move(x + 20, y + 20)
  await page.mouse.down()
  await page.mouse.move(x + 26, y + 24, { steps: 3 })
  await page.mouse.up()
  await page.keyboard.up('Control')
  await eventually(async () => expect(await other.getAttribute('aria-pressed')).toBe('true'))
  expect(await one.getAttribute('aria-pressed')).toBe('true')
})

test('the Tab key follows the order of the list, and visits the actions of each picture', async () => {
  await showTile('tile-0')
  await page.locator('[data-id="tile-0"]').focus()
  const next = async (key: string) => {
    await page.keyboard.press(key)
    return page.evaluate(() => {
      const { dataset, ariaLabel } = document.activeElement as HTMLElement
      return dataset.id ?? ariaLabel
    })
  }
  expect([await next('Tab'), await next('Tab'), await next('Tab')]).toEqual(['Preview', 'tile-1', 'Preview'])
  expect(await next('ArrowDown')).toBe(`tile-${1 + (await columns())}`)
  expect(await next('End')).toBe('tile-4999')
  expect(await next('ArrowLeft')).toBe('tile-4998')
})

test('a pinch over a dialog doesn’t zoom the grid', async () => {
  await showTile('tile-90')
  await page
    .locator('[data-zoom-item]', { has: page.locator(tile) })
    .getByLabel('Preview')
    .click()
  expect(await pinch('[role="dialog"]', -30, { x: 500, y: 300 })).toMatchObject({
    isUsed: false,
    transform: '',
  })
  await page.keyboard.press('Escape')
})
