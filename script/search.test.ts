import { afterAll, beforeAll, expect, it } from 'vitest'
import { eventually } from './eventually'
import { guest, openOrvella } from './openOrvella'
import { addTvsAndSignIn, waitForPicturesAndTransitions } from './userSteps'

let orvella: Awaited<ReturnType<typeof openOrvella>>
beforeAll(async () => {
  orvella = await openOrvella({
    tvs: [
      { name: 'Salon', person: 'allows' },
      { name: 'Hallway', person: 'allows', hangs: 'portrait' },
    ],
  })
  await addTvsAndSignIn(orvella)
})
afterAll(() => orvella.end())

const search = async (text: string) => {
  const box = orvella.page.getByRole('combobox', { name: /^Search art/ })
  await box.fill(text)
  await box.press('Enter')
}
const results = () => orvella.page.getByRole('region', { name: /^Results/ })
const tile = (place: number) => results().locator('[data-zoom-item]').nth(place)
const clickTileButton = async (place: number, action: RegExp) => {
  await tile(place).hover()
  await tile(place).getByRole('button', { name: action }).click()
}
const press = (name: string | RegExp) => orvella.page.getByRole('button', { name }).last().click()
const waitForText = (text: string) => orvella.page.getByText(text).first().waitFor()

it('a museum that does not answer does not delay the other results, and a result can be sent to a portrait TV', async () => {
  orvella.account.fault('GET /api/smithsonian/search', { silent: 'at once' })
  const [salon, hallway] = orvella.home.tvs.map(({ gallery }) => gallery)
  const before = salon!.pieces.length
  await search('sea')
  await tile(3).waitFor()

  await clickTileButton(0, /^Send to/)
  await press(/^Hallway/)
  await press('Upload to TV')
  await waitForText('Sent to')
  expect(hallway!.pieces.at(-1)).toMatchObject({ width: 2160, height: 3840 })
  expect(salon!.pieces).toHaveLength(before)
  await press('Not now')

  await clickTileButton(0, /^Send to/)
  await press(/^Hallway.*Already on this TV/)
  orvella.home.tvs[1]!.deletePiece(hallway!.pieces.at(-1)!.contentId)
  await press('Show on TV')
  await waitForText('No longer on')
  await press('Send again')
  await press('Upload to TV')
  await waitForText('Sent to')
  expect(hallway!.pieces.at(-1)).toMatchObject({ width: 2160, height: 3840 })
  await press('Not now')
})

it('in a narrow window, a message leaves the buttons of the card below it visible', async () => {
  const { page, host } = orvella
  await clickTileButton(1, /^Send to/)
  await press(/^Hallway/)
  await press('Upload to TV')
  await waitForText('Sent to')
  await page.setViewportSize({ width: 640, height: 650 })
  host.userMessages.tell('The TV in the hallway has restarted three times today.')
  await waitForText('The TV in the hallway')
  await waitForPicturesAndTransitions(page)
  const message = (await page.getByText('The TV in the hallway').boundingBox())!
  const button = (await page.getByRole('button', { name: 'Not now' }).boundingBox())!
  expect(message.y + message.height).toBeLessThan(button.y)
  await page.setViewportSize({ width: 1280, height: 720 })
  await press('Not now')
})

it('in a narrow window, the words of a search and the names below them are not cut off', async () => {
  const { page } = orvella
  await page.setViewportSize({ width: 640, height: 650 })
  const box = page.getByLabel('Search art, artists and collections')
  await box.fill('')
  const name = page.getByText('Claude Monet')
  await name.waitFor({ state: 'attached' })
  const isCutOff = (element: Element) => element.scrollWidth > element.clientWidth
  expect(await name.evaluate(isCutOff)).toBe(false)
  await box.fill('boats at sea')
  expect(await box.evaluate(isCutOff)).toBe(false)
  await page.setViewportSize({ width: 1280, height: 720 })
  await page.keyboard.press('Escape')
})

it('results can be scrolled with the keyboard right after a search', async () => {
  await search('sea')
  await tile(3).waitFor()
  // The key is pressed again if needed: the page may still show the earlier results, and scrolls up when it replaces
  // them.
  await eventually(async () => {
    await orvella.page.keyboard.press('PageDown')
    expect(await orvella.page.locator('main').evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(0)
  })
})

it('late results of an earlier search are not shown, and a search without results says so', async () => {
  let answer = () => {}
  const until = new Promise<void>((resolve) => (answer = resolve))
  orvella.account.fault('GET /api/wikimedia/search', { until, times: 1 })
  await search('monet')
  const findLate = () =>
    orvella.account.requests.find(
      ({ path, query }) => path.includes('wikimedia') && query.get('query') === 'monet',
    )
  await eventually(() => expect(findLate()).toBeDefined())
  await search('flowers 3')
  await eventually(async () => expect(await results().locator('[data-zoom-item]').count()).toBe(3))
  const shown = () =>
    results()
      .locator('[data-id]')
      .evaluateAll((tiles: HTMLElement[]) => tiles.map((tile) => tile.dataset.id))
  const flowers = await shown()
  answer()
  await eventually(() => expect(findLate()?.status).toBe(200))
  await orvella.page.waitForTimeout(300)
  expect(await shown()).toEqual(flowers)

  orvella.account.clearFaults()
  await search('nothing')
  await waitForText('No results for “nothing”.')
})

it('a user who has no collection yet, and saves a picture while framing it for a TV, is asked for one', async () => {
  const { collections } = orvella.account.person(guest.email)
  expect(collections).toEqual([])
  await search('hills')
  await clickTileButton(2, /^Send to/)
  await press(/^Salon/)
  await press('Adjust Art')
  await press('Save to Collection')
  await press('Create New Collection')
  await orvella.page.getByPlaceholder('e.g., Nature Landscapes').fill('By the Door')
  await press('Create')
  await waitForText('Image saved to By the Door')
  expect(collections).toMatchObject([{ name: 'By the Door', images: [{}] }])
})

it('a picture is added to a collection only once', async () => {
  await search('hills')
  await clickTileButton(0, /^Add to collection/)
  await press('Create New Collection')
  await orvella.page.getByPlaceholder('e.g., Nature Landscapes').fill('Above the Sofa')
  await press('Create')
  await press(/Above the Sofa/)
  const { collections } = orvella.account.person(guest.email)
  const kept = () => collections.find(({ name }) => name === 'Above the Sofa')?.images.length
  await eventually(() => expect(kept()).toBe(1))
  await clickTileButton(0, /^Add to collection/)
  await press(/Above the Sofa/)
  await waitForText('Image already in collection')
  expect(kept()).toBe(1)
})

it('pictures from several sources can be added to a collection together, and a new selection replaces them', async () => {
  const { page } = orvella
  await search('hills')
  await tile(0).locator('[data-id]').click()
  await page.getByRole('tab', { name: 'Cleveland Museum' }).click()
  await tile(0)
    .locator('[data-id]')
    .click({ modifiers: ['Control'] })
  await press('2 Selected')
  await page.getByRole('menuitem', { name: 'Add to Collection' }).click()
  await press(/By the Door/)
  await waitForText('2 images added to collection')

  await tile(0).locator('[data-id]').click()
  await page.getByRole('tab', { name: 'Smithsonian' }).click()
  const { x, y } = (await tile(0).boundingBox())!
  await page.mouse.move(x + 20, y + 20)
  await page.mouse.down()
  await page.mouse.move(x + 60, y + 60, { steps: 5 })
  await page.mouse.up()
  await waitForText('1 Selected')

  await page.getByRole('tab', { name: 'Cleveland Museum' }).click()
  await page.keyboard.press('Control+a')
  await tile(0).locator('[aria-pressed=true]').waitFor()
  await page.getByRole('tab', { name: 'Smithsonian' }).click()
  await tile(0).locator('[aria-pressed=false]').waitFor()
})
