import { existsSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { SavedTv } from '../shared/bridge/settings'
import { eventually } from './eventually'
import { openOrvella } from './openOrvella'
import { waitForPicturesAndTransitions } from './userSteps'

let orvella: Awaited<ReturnType<typeof openOrvella>>
beforeAll(async () => {
  const upright = { kind: 'frame-2022', hangs: 'portrait', device: { modelName: 'QE43LS03B' } } as const
  orvella = await openOrvella({
    tvs: [
      { name: 'Left', person: 'allows', device: { modelName: 'QE55LS03D' } },
      { name: 'Middle', person: 'allows', ...upright },
      { name: 'Right', person: 'allows', device: { modelName: 'QE55LS03D' } },
    ],
  })
  const selectedTVs = orvella.home.tvs.map(({ ip, name, behaviour }) => ({
    ip,
    name,
    modelName: behaviour.device.modelName,
    orientation: behaviour.hangs,
  })) as SavedTv[]
  await orvella.host.settings.updateTvPreferences({ selectedTVs, primaryTvIp: selectedTVs[0]!.ip })
  await orvella.page.setViewportSize({ width: 1400, height: 900 })
  await orvella.page.reload()
})
afterAll(() => orvella.end())

const button = (name: string | RegExp) => orvella.page.getByRole('button', { name, exact: true })
const wall = () => orvella.host.settings.current().walls[0]!
const pieces = () => orvella.home.tvs.map(({ gallery }) => gallery.pieces.length)

/**
 * Opens the wall's screen with new pictures, as if the user had chosen the wall in the dialog that asks where to send
 * them.
 */
async function bringToWall(titles: string[]) {
  const { page, folder } = orvella
  const sendImages = await Promise.all(
    titles.map(async (title, index) => {
      const localPath = join(folder, `${title}.jpg`)
      const background = { r: 60 * index, g: 90, b: 20 * title.length }
      await sharp({ create: { width: 1600, height: 900, channels: 3, background } }).toFile(localPath)
      return { id: title, isLocal: true, localPath, title }
    }),
  )
  await page.evaluate(
    ([id, sendImages]) => {
      const place = { key: 'wall', pathname: `/walls/${id}`, search: '', state: { sendImages } }
      const history = { run: window.hostValues!.run, entries: ['wall'], cursor: 0 }
      localStorage.setItem('place wall location', JSON.stringify(place))
      localStorage.setItem('history', JSON.stringify(history))
    },
    [wall().id, sendImages] as const,
  )
  await page.goto(page.url())
  await button(titles[0]!).waitFor()
}

it('TVs can be added to a wall and moved there, and a drag snaps into line and is saved once', async () => {
  const { page, host } = orvella
  await button('Create wall').click()
  for (const tv of ['Left', 'Middle', 'Right']) {
    await page.getByRole('switch', { name: `${tv} on this wall` }).click()
  }
  await eventually(() => expect(wall().panels.map(({ x }) => Math.round(x))).toEqual([0, 127, 185]))

  // Waits until the TVs have moved to their places.
  await waitForPicturesAndTransitions(page)

  const stores = vi.spyOn(host.storage, 'atomicWrite')
  const { x, y, width } = (await button('Right').boundingBox())!
  // Pressing the mouse moves the focus from the left TV to the right one. Later, a key is released during the drag.
  // Neither may end the drag.
  await button('Left').focus()
  await page.mouse.move(x + 50, y + 50)
  await page.mouse.down()
  await page.mouse.move(x + 60, y + 60)
  await page.keyboard.press('Alt')
  // Drags the right TV near the place below the left one. The TV should snap to that place.
  const left = (await button('Left').boundingBox())!
  await page.mouse.move(left.x + 58, left.y + left.height + 56, { steps: 12 })
  const dropped = (await button('Right').boundingBox())!
  expect(stores.mock.calls.filter(([key]) => key === 'appSettings')).toEqual([])
  await page.mouse.up()
  await eventually(() => expect(wall().panels[2]).toMatchObject({ x: 0, y: 73.5 }))
  expect(stores.mock.calls.filter(([key]) => key === 'appSettings')).toHaveLength(1)
  expect(dropped.width).toBeCloseTo(width, 1)
  stores.mockRestore()
})

it('a click with a trembling hand selects a TV in a zoomed window, and leaves it in its place', async () => {
  const { page } = orvella
  const size = page.viewportSize()!
  await page.setViewportSize({ width: 911, height: 480 })
  await waitForPicturesAndTransitions(page)
  const before = wall().panels
  const { x, y } = (await button('Middle').boundingBox())!
  await page.mouse.move(x + 20, y + 20)
  await page.mouse.down()
  await page.mouse.move(x + 23, y + 26)
  await page.mouse.up()
  await page.getByRole('heading', { name: 'Middle' }).waitFor()
  expect(wall().panels).toEqual(before)
  await page.setViewportSize(size)
})

it('in a window zoomed to 200 %, the TVs of a wall are large enough to drag, and the wheel still scrolls to the settings', async () => {
  const { page } = orvella
  const size = page.viewportSize()!
  await page.setViewportSize({ width: 700, height: 434 })
  await waitForPicturesAndTransitions(page)
  const { x, y, width } = (await button('Left').boundingBox())!
  expect(width).toBeGreaterThan(60)
  await page.mouse.move(x + 20, y + 20)
  const main = page.locator('.main-content')
  await eventually(async () => {
    await page.mouse.wheel(0, 200)
    expect(await main.evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(150)
  })
  await page.setViewportSize(size)
})

it('two TVs exchange their places if one is dropped onto the other', async () => {
  const { page } = orvella
  const placeOf = (index: number) => [wall().panels[index]!.x, wall().panels[index]!.y]
  const [left, right] = [placeOf(0), placeOf(2)]
  await button('Left').dragTo(button('Right'))
  await eventually(() => expect([placeOf(0), placeOf(2)]).toEqual([right, left]))
  await waitForPicturesAndTransitions(page)
})

it('art can be dragged onto the TVs of a wall, adjusted there, and sent', async () => {
  const { page, home, host } = orvella
  const staged = vi.spyOn(host.files, 'copyToTemp')
  await bringToWall(['One', 'Two', 'Three'])
  await button('One').click()
  await button('Two').click({ modifiers: ['Shift'] })
  await button('One').dragTo(button('Left'))
  // While art is dragged over a TV, a hint appears under the pointer. Dropping the art must work even if the hint has
  // only just appeared.
  const middle = (await button('Middle').boundingBox())!
  const [x, y] = [middle.x + middle.width / 2, middle.y + middle.height / 2]
  await button('Three').hover()
  await page.mouse.down()
  await page.mouse.move(x, y + 30, { steps: 3 })
  await page.mouse.move(x, y)
  await page.mouse.up()
  await button('Middle').click({ position: { x: 30, y: 12 } })
  await button('Larger').click()
  await button('Done').click()

  const before = pieces()
  await button('Send 3 pieces to 2 TVs').click()
  await page.getByText('Sent to 2 TVs').waitFor()
  expect(pieces()).toEqual([before[0]! + 2, before[1]! + 1, before[2]])
  const [left] = home.tvs
  const shown = await sharp(
    await left!.pictures.originalFile(left!.gallery.find(left!.gallery.current)!),
  ).stats()
  expect(Math.round(shown.dominant.r / 60)).toBe(0)
  const copies = await Promise.all(staged.mock.results.map(({ value }) => value as Promise<string>))
  expect(copies).toHaveLength(3)
  await eventually(() => expect(copies.filter((copy) => existsSync(copy))).toEqual([]))
})

it('if one TV of a wall is full, the window says so, and the picture can be sent again', async () => {
  const { page, home } = orvella
  const right = home.tvs[2]!
  await bringToWall(['Four'])
  await page.getByRole('radio', { name: /Across the wall/ }).check({ force: true })
  await page.getByText('Preview — not on your TVs yet').waitFor()
  right.behaviour.uploadFault = 'storage is full'
  const before = pieces()
  await button('Send to Wall').click()
  await page.getByText("Couldn't send to Right").waitFor()
  await page.getByText(/^If a TV is full, delete some of its art/).waitFor()
  expect(pieces()).toEqual([before[0]! + 1, before[1]! + 1, before[2]])

  right.behaviour.uploadFault = null
  await page.getByText("Couldn't send", { exact: true }).waitFor({ state: 'detached' })
  await button('Send to Wall').click()
  await page.getByText('Sent to 3 TVs').waitFor()
  expect(pieces()).toEqual(before.map((count) => count + 1))
})

it('the wall shows the whole picture on an upright TV, even if the TV says that it lies', async () => {
  const { page, home } = orvella
  home.tvs[1]!.behaviour.hangs = 'landscape'
  await button('Edit wall').click()
  await eventually(() => expect(wall().panels[1]!.orientation).toBe('landscape'))
  await button('Middle').click()
  await page.getByRole('radio', { name: 'Portrait' }).check({ force: true })
  await button('Done').click()

  await bringToWall(['Sixteen'])
  await page.getByRole('radio', { name: /Across the wall/ }).check({ force: true })
  await button('Send to Wall').click()
  await page.getByText('Sent to 3 TVs').waitFor()
  // The TV's own thumbnail of an upright picture is only a landscape strip from its middle.
  const picture = button('Open Middle').locator('img')
  await eventually(async () =>
    expect(await picture.evaluate((image: HTMLImageElement) => image.naturalHeight)).toBe(640),
  )
})

it('the controls for a picture across the wall cover no TV, even if the TVs hang one above the other', async () => {
  const { page } = orvella
  await page.setViewportSize({ width: 1366, height: 650 })
  for (const name of ['Edit wall', 'Column', 'Done']) await button(name).click()
  await bringToWall(['Seventeen'])
  await page.getByRole('radio', { name: /Across the wall/ }).check({ force: true })
  const controls = page.getByRole('group', { name: 'Art on Across the wall' })
  await controls.waitFor()
  await waitForPicturesAndTransitions(page)
  const { y } = (await controls.boundingBox())!
  for (const tv of ['Left', 'Middle', 'Right']) {
    const box = (await button(tv).boundingBox())!
    expect(box.y + box.height).toBeLessThan(y)
  }
})
