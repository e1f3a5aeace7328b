import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { phonePhotos } from '../host/images/testPictures'
import { aiArtOf, type Painting } from '../simulators/account/accountState'
import { eventually } from './eventually'
import { guest, openOrvella } from './openOrvella'
import { addTvsAndSignIn } from './userSteps'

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

const button = (name: string | RegExp) => orvella.page.getByRole('button', { name }).last()
const press = (name: string | RegExp) => button(name).click()
const waitForText = (text: string | RegExp) => orvella.page.getByText(text).first().waitFor()
const goTo = (name: string) => orvella.page.getByRole('link', { name, exact: true }).click()
const orders = () => orvella.account.requests.filter(({ path }) => path === '/api/ai-art/generate')
const art = () => aiArtOf(orvella.account.person(guest.email))

/**
 * Confirms the order. The dialog ignores all clicks in its first moment, so this function clicks until the dialog
 * closes.
 */
async function confirmOrder({ clickCount = 1 } = {}) {
  const paint = button('Paint it')
  await paint.waitFor()
  await eventually(async () => {
    // The dialog may close before the click arrives. The click then fails, and `eventually` checks again.
    if (await paint.count()) await paint.click({ clickCount, timeout: 10_000 })
    expect(await paint.count()).toBe(0)
  })
}

function returnPhotoFromFileDialog(name: string, bytes: Buffer) {
  const path = join(orvella.folder, name)
  writeFileSync(path, bytes)
  vi.spyOn(orvella.desktop, 'showOpenDialog').mockResolvedValue({ canceled: false, paths: [path] })
}

/**
 * A photo as phones save it: its metadata (EXIF) contains the rotation and the location. In the rotated picture, red is
 * above blue.
 */
const phonePhoto = () =>
  sharp({ create: { width: 3000, height: 2000, channels: 3, background: '#285ac8' } })
    .composite([
      {
        input: { create: { width: 1500, height: 2000, channels: 3, background: '#e63c28' } },
        left: 0,
        top: 0,
      },
    ])
    .withExif({ IFD0: { Make: 'Phone' }, IFD3: { GPSLatitudeRef: 'N', GPSLatitude: '52/1 31/1 0/1' } })
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer()

async function describeLastOrderedPhoto() {
  const { photoBase64 } = orders().at(-1)!.json as { photoBase64: string }
  const photo = sharp(Buffer.from(photoBase64, 'base64'))
  const { format, width, height, exif, orientation } = await photo.metadata()
  const { data, info } = await photo.raw().toBuffer({ resolveWithObject: true })
  const isRedAt = (row: number) => {
    const at = (Math.floor(info.height * row) * info.width + 5) * info.channels
    return data[at]! > data[at + 2]!
  }
  return { format, width, height, exif, orientation, isRedOverBlue: isRedAt(0.1) && !isRedAt(0.9) }
}

it('a photo is painted only once despite held keys and double clicks, and fits the portrait TV', async () => {
  const { page, home, folder } = orvella
  returnPhotoFromFileDialog('phone.jpg', await phonePhoto())
  await goTo('Create with AI')
  await page.getByRole('radio', { name: 'Portrait' }).check({ force: true })
  await press(/^Choose a photo/)
  await page.getByAltText('Your photo').waitFor()

  await press(/^Generate/)
  await press('Oil painting')
  await page.getByPlaceholder('Add a note (optional)').focus()
  while ((await button('Paint it').count()) === 0) {
    await page.keyboard.down('Enter')
    // Repeats the key every 30 ms, about as fast as a keyboard does while a key is held down.
    await page.waitForTimeout(30)
  }
  for (let held = 0; held < 20; held++) await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  expect(orders()).toHaveLength(0)

  await confirmOrder({ clickCount: 2 })
  await waitForText(/Saved to AI Art/)
  expect(orders()).toHaveLength(1)
  expect(await describeLastOrderedPhoto()).toEqual({
    format: 'jpeg',
    width: 864,
    height: 1536,
    exif: undefined,
    orientation: undefined,
    isRedOverBlue: true,
  })
  await waitForText('39 of 40 left this month')

  await press('Send to TV')
  await press(/^Hallway/)
  const { gallery } = home.tvs[1]!
  await waitForText('Sent to')
  expect(gallery.pieces.at(-1)).toMatchObject({ width: 2160, height: 3840 })
  await press('Not now')
  await eventually(() => expect(readdirSync(join(folder, 'data', 'temp'))).toEqual([]))
})

it('in a narrow window, the button that sends a finished painting to the TV is in view', async () => {
  const { page } = orvella
  await page.setViewportSize({ width: 640, height: 650 })
  const main = (await page.getByRole('main').boundingBox())!
  const send = (await page.getByRole('button', { name: 'Send to TV' }).boundingBox())!
  expect(send.x).toBeGreaterThan(main.x)
  await page.setViewportSize({ width: 1280, height: 720 })
})

it("a phone's HEIC photo is uploaded as a JPEG without metadata", async () => {
  returnPhotoFromFileDialog('phone.heic', await phonePhotos.heic())
  await press('Paint another photo')
  await press('Change photo')
  await press(/^Generate/)
  await confirmOrder()
  await eventually(() => expect(orders()).toHaveLength(2))
  expect(await describeLastOrderedPhoto()).toMatchObject({
    format: 'jpeg',
    exif: undefined,
    isRedOverBlue: true,
  })
  await waitForText(/Saved to AI Art/)
})

it('after an order whose answer is lost, the window says where the painting may be, and does not order it again', async () => {
  const { page, account } = orvella
  const before = art().paintings.length
  await page.getByRole('tab', { name: 'Paint an idea' }).click()
  await page.getByRole('textbox', { name: 'Description' }).fill('A quiet harbour at dusk with boats')
  account.fault('POST /api/ai-art/generate', { breaks: 'at once', times: 1 })
  await page.keyboard.press('Control+Enter')
  await confirmOrder()
  await waitForText("No answer came. If the painting was made, it's in AI Art.")
  expect(art().paintings).toHaveLength(before + 1)
  await waitForText('37 of 40 left this month')

  account.behaviour.painting.outcome = 'refused'
  await press(/^Generate/)
  await confirmOrder()
  await waitForText("This one can't be painted. Try another photo or other words.")

  account.behaviour.painting.outcome = 'not saved'
  // Makes the access token invalid. Orvella must get a new token and then repeat the order.
  account.state.secret += '!'
  await press(/^Generate/)
  await confirmOrder()
  await waitForText(/Not kept in AI Art: add it to a collection/)
  expect(await button('Open in AI Art').count()).toBe(0)
  expect(await button('Delete painting').count()).toBe(0)
  account.behaviour.painting.outcome = 'fine'
})

it('a user who leaves the screen during a painting and comes back sees it, and can’t order a second one', async () => {
  const { account } = orvella
  const before = art().paintings.length
  let finish = () => {}
  account.fault('POST /api/ai-art/generate', { until: new Promise<void>((resolve) => (finish = resolve)) })
  await press(/^Generate/)
  await confirmOrder()
  await goTo('AI Art')
  await goTo('Create with AI')
  await waitForText(/usually about a minute$/)
  expect(await button(/^Painting…/).isDisabled()).toBe(true)
  finish()
  await waitForText(/Saved to AI Art/)
  expect(art().paintings).toHaveLength(before + 1)
})

it('after downloading a painting, the user can open the folder with its file', async () => {
  const { page, desktop } = orvella
  const shown = vi.spyOn(desktop, 'showItemInFolder').mockReturnValue()
  await goTo('AI Art')
  const tile = page.locator('[data-zoom-item]').first()
  await tile.hover()
  await tile.getByRole('button', { name: 'Download' }).click()
  await waitForText('Saved to your Orvella folder')
  await press('Show in Folder')
  await eventually(() => expect(shown).toHaveBeenCalled())
  const { width, height } = art().paintings[0]!
  expect(await sharp(shown.mock.calls[0]![0]).metadata()).toMatchObject({ width, height })
})

it('a collection keeps a painting that is deleted from AI Art', async () => {
  const { page, account } = orvella
  account.behaviour.painting.outcome = 'fine'
  await goTo('AI Art')
  const tile = page.locator('[data-zoom-item]').first()
  await tile.hover()
  await tile.getByRole('button', { name: /^Add to collection/ }).click()
  await press('Create New Collection')
  await page.getByPlaceholder('e.g., Nature Landscapes').fill('Painted for us')
  await press('Create')
  await press(/^Painted for us/)
  await waitForText('Image added to collection')
  art().paintings.shift()
  await goTo('Painted for us')
  await eventually(async () => expect(await page.locator('[data-zoom-item] img[data-state]').count()).toBe(1))
})

it('a painting that is added before the user loads more of the list causes no duplicates', async () => {
  const [model] = art().paintings
  const painting = (id: string): Painting => ({ ...model!, id, prompt: id })
  art().paintings = Array.from({ length: 120 }, (_, number) => painting(`painting ${number}`))
  await goTo('AI Art')
  await waitForText('120 paintings')
  art().paintings.unshift(painting('the newest'))
  for (const left of [70, 22]) await press(`Show more (${left})`)
  await waitForText('121 paintings')
  await press('Show more (1)')
  await eventually(async () => expect(await button(/^(Show more|Loading)/).count()).toBe(0))
})

it('half an order is still there after the user has looked at AI Art', async () => {
  const { page } = orvella
  const note = page.getByPlaceholder('Add a note (optional)')
  returnPhotoFromFileDialog('sea.jpg', await phonePhoto())
  await goTo('Create with AI')
  await press(/^Choose a photo/)
  await page.getByAltText('Your photo').waitFor()
  await press('Choose a style')
  await press('Oil painting')
  await note.fill('make it autumn')

  await press('View all AI Art')
  await press('Go back')
  await page.getByAltText('Your photo').waitFor()
  await press('Style: Oil painting')
  expect(await note.inputValue()).toBe('make it autumn')
})

it('in a window that is zoomed to 200 %, the user can still switch between a photo and an idea', async () => {
  const { page } = orvella
  const tab = (name: string) => page.getByRole('tab', { name })
  // At 200 %, the page has this size in a maximised window on a screen of 1920 × 1080 pixels.
  await page.setViewportSize({ width: 960, height: 490 })
  for (const name of ['Paint an idea', 'Paint my photo']) {
    await tab(name).click()
    await eventually(async () => expect(await tab(name).getAttribute('aria-selected')).toBe('true'))
  }
})

it('in a narrow window, a note about the photo can be read', async () => {
  const { page } = orvella
  await page.setViewportSize({ width: 768, height: 730 })
  const note = page.getByLabel('Note')
  await note.fill('make it a calm autumn evening')
  expect(await note.evaluate((element) => element.scrollWidth - element.clientWidth)).toBe(0)
})
