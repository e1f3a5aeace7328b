import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { HostBridge } from '../shared/bridge'
import { eventually } from './eventually'
import { openOrvella } from './openOrvella'

declare const hostBridge: HostBridge

let orvella: Awaited<ReturnType<typeof openOrvella>>
beforeAll(async () => {
  orvella = await openOrvella({
    tvs: [
      { name: 'Salon', person: 'allows' },
      { name: 'Hallway', person: 'allows', kind: 'frame-2022', hangs: 'portrait' },
      { name: 'Studio', person: 'allows', pieces: 60 },
    ],
  })
  await orvella.page.evaluate(async () => {
    const selectedTVs = (await hostBridge.tvDiscovery.startScan()).sort((a, b) => a.ip.localeCompare(b.ip))
    await hostBridge.settings.updateTvPreferences({ selectedTVs, primaryTvIp: selectedTVs[0]!.ip } as never)
    location.reload()
  })
  await tile('MY_F0001').waitFor()
})
afterAll(() => orvella.end())

const tile = (contentId: string) => orvella.page.locator(`[data-content-id="${contentId}"]`)
const press = (name: string | RegExp) => orvella.page.getByRole('button', { name, exact: true }).click()
const waitForText = (text: string) => orvella.page.getByText(text).first().waitFor()
const tvs = () => orvella.home.tvs as [(typeof orvella.home.tvs)[0], (typeof orvella.home.tvs)[0]]

it('the TV shows the piece and the mats that were chosen in the window', async () => {
  const { gallery } = tvs()[0]
  await tile('MY_F0002').click()
  await press('Show on TV')
  await waitForText('Artwork selected on the TV.')
  expect(gallery.current).toBe('MY_F0002')
  await orvella.page.getByRole('button', { name: /, on the TV now$/ }).waitFor()

  await tile('MY_F0001').click({ modifiers: ['ControlOrMeta'] })
  await press('Shadow Box')
  await waitForText('Updated the mat on 2 items.')
  expect(gallery.pieces.slice(0, 3).map(({ matteId }) => matteId)).toEqual([
    'shadowbox_polar',
    'shadowbox_polar',
    'modern_polar',
  ])
})

it('a right-click opens the menu of a piece and the top of the inspector, however far that was scrolled', async () => {
  const inspector = orvella.page.getByLabel('Art inspector', { exact: true })
  const scrollTop = () => inspector.evaluate((element) => element.scrollTop)
  for (const tv of ['Hallway', 'Salon']) await orvella.page.getByRole('link', { name: tv }).click()
  await inspector.getByText('TV Status').waitFor()
  await inspector.evaluate((element) => element.scrollTo(0, element.scrollHeight))
  expect(await scrollTop()).toBeGreaterThan(0)
  await tile('MY_F0003').click({ button: 'right' })
  await orvella.page.getByRole('menuitem', { name: 'Show on TV' }).click()
  await eventually(() => expect(tvs()[0].gallery.current).toBe('MY_F0003'))
  expect(await scrollTop()).toBe(0)
})

it('while the TV shows a programme, the menu of its current piece can show the piece again', async () => {
  const { art, gallery } = tvs()[0]
  art.setArtMode(false)
  await eventually(async () => {
    await orvella.page.keyboard.press('Escape')
    await tile(gallery.current!).click({ button: 'right' })
    await orvella.page.getByRole('menuitem', { name: 'Show on TV' }).click({ timeout: 1000 })
  })
  await eventually(() => expect(art.artMode).toBe(true))
})

it('the art on a TV stays where the user has scrolled it, if the connection is lost and after "Go back"', async () => {
  const { page, home } = orvella
  const open = (tv: string) => page.getByRole('link', { name: tv }).click()
  await open('Studio')
  await tile('MY_F0002').hover()
  await eventually(async () => {
    await page.mouse.wheel(0, 600)
    expect(await tile('MY_F0041').isVisible()).toBe(true)
  })
  home.tvs[2]!.closeChannels(1006)
  await press('Connect to TV')
  await tile('MY_F0041').waitFor()
  expect(await tile('MY_F0002').count()).toBe(0)

  await open('Salon')
  await tile('MY_F0002').waitFor()
  await press('Go back')
  await tile('MY_F0041').waitFor()
  expect(await tile('MY_F0002').count()).toBe(0)

  await open('Salon')
  await open('Studio')
  await tile('MY_F0002').waitFor()
  await open('Salon')
})

it('another filter shows its art from the beginning', async () => {
  const { page } = orvella
  const inspector = page.getByLabel('Art inspector', { exact: true })
  await page.getByRole('link', { name: 'Studio' }).click()
  await tile('MY_F0002').hover()
  await eventually(async () => {
    await page.mouse.wheel(0, 600)
    expect(await tile('MY_F0002').count()).toBe(0)
  })
  await inspector.getByRole('button', { name: /^No Mat/ }).click()
  await tile('MY_F0002').waitFor()
  await page.getByRole('link', { name: 'Salon' }).click()
})

it('deleting a piece that is already gone does not delete a new photo with the same id', async () => {
  const [salon] = tvs()
  await tile('MY_F0004').click()
  await press('Delete from TV')
  // While Orvella asks for confirmation, a phone deletes the photo and sends another one, which gets the same id.
  salon.deletePiece('MY_F0004')
  const photo = await salon.pictures.originalFile(salon.gallery.pieces[0]!)
  expect(await salon.receivePictureFromPhone(photo)).toMatchObject({ contentId: 'MY_F0004' })
  await press('Delete')
  await waitForText('That piece is no longer on the TV.')
  expect(salon.gallery.find('MY_F0004')).toMatchObject({ work: null })
})

it('a screen that is opened again during a change of mats shows the result, and what a phone has changed', async () => {
  const [salon] = tvs()
  const { gallery, pictures } = salon
  salon.behaviour.answers.change_matte = { delayMs: 500 }
  await tile('MY_F0001').click()
  await tile('MY_F0002').click({ modifiers: ['ControlOrMeta'] })
  await press('Flexible')
  for (const tv of ['Hallway', 'Salon']) await orvella.page.getByRole('link', { name: tv }).click()

  await tile('MY_F0003').click()
  const photo = await pictures.originalFile(gallery.pieces[0]!)
  salon.deletePiece('MY_F0003')
  await salon.receivePictureFromPhone(photo)
  await orvella.page
    .locator('[data-content-id="MY_F0003"][aria-label="Uploaded photo"][aria-pressed="false"]')
    .waitFor()

  const matOf = (contentId: string) => gallery.find(contentId)?.matteId
  await eventually(() => {
    for (const contentId of ['MY_F0001', 'MY_F0002']) expect(matOf(contentId)).toMatch(/^flexible/)
  })
  const own = gallery.pieces.filter(({ contentId }) => contentId.startsWith('MY'))
  const withMat = own.filter(({ matteId }) => matteId !== 'none').length
  await orvella.page.getByRole('button', { name: `With Mat ${withMat}` }).waitFor()
})

it('a picture that an automation sends appears complete on the open screen, although the TV’s thumbnail isn’t', async () => {
  const { page, home, host, folder } = orvella
  const hallway = home.tvs[1]!
  await page.getByRole('link', { name: 'Hallway' }).click()
  await tile('MY_F0001').waitFor()
  const { createThumbnailOfPortraitPanelFile } = host.images
  host.images.createThumbnailOfPortraitPanelFile = async (file) => {
    // The window reads the TV's list again after this deletion. So it shows the new picture with the TV's thumbnail
    // before Orvella's own thumbnail is finished.
    hallway.deletePiece(hallway.gallery.pieces[1]!.contentId)
    await setTimeout(1000)
    return createThumbnailOfPortraitPanelFile(file)
  }
  // After the first picture, Orvella knows that this TV lists pictures under the dates that Orvella sends. So it no
  // longer reads the TV's list of art after a send. The second picture must appear all the same.
  for (const background of ['navy', 'teal']) {
    const file = join(folder, `${background}.jpg`)
    await sharp({ create: { width: 2160, height: 3840, channels: 3, background } }).toFile(file)
    const { content_id } = await host.uploads.sendUnlessOnTv(file, hallway)
    const picture = tile(content_id!).locator('img')
    // The TV's own thumbnail of an upright picture is only a landscape strip from its middle.
    await eventually(async () =>
      expect(await picture.evaluate((image: HTMLImageElement) => image.naturalHeight)).toBe(640),
    )
  }
})

it('a finger opens the TV that it touches, and only the next touch presses the star that has appeared there', async () => {
  const { page } = orvella
  const browser = await page.context().newCDPSession(page)
  const star = page.getByRole('navigation').getByLabel(/Studio (the|as) primary TV/)
  const touchStar = async () => {
    const { x, y, width, height } = (await star.boundingBox())!
    const touchPoints = [{ x: x + width / 2, y: y + height / 2 }]
    await browser.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints })
    await browser.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }
  await page.getByRole('link', { name: 'Salon' }).click()
  await page.mouse.move(700, 10)
  await touchStar()
  await page.getByRole('button', { name: 'Open settings for Studio' }).waitFor()
  expect(await star.getAttribute('aria-pressed')).toBe('false')
  // After this time, the next touch isn't the second half of a double-click.
  await setTimeout(1000)
  await touchStar()
  await eventually(async () => expect(await star.getAttribute('aria-pressed')).toBe('true'))
  await browser.detach()
})

it('in a low window, "Show on TV" is in view below a piece of a portrait TV', async () => {
  const { page } = orvella
  await page.setViewportSize({ width: 1024, height: 500 })
  await page.getByRole('link', { name: 'Hallway' }).click()
  await tile('MY_F0002').click()
  const { y, height } = (await page.getByRole('button', { name: 'Show on TV' }).boundingBox())!
  expect(y + height).toBeLessThan(500)
  await page.setViewportSize({ width: 1400, height: 900 })
})

it('Enter saves the new name of a TV and closes the text field', async () => {
  const { page } = orvella
  await page.getByRole('link', { name: 'Salon' }).click()
  for (const [name, next] of [
    ['Salon', 'Library'],
    ['Library', 'Salon'],
  ] as const) {
    await press(name)
    await page.getByLabel('TV name').fill(next)
    await page.keyboard.press('Enter')
    await page.getByRole('link', { name: next }).waitFor()
    expect(await page.getByLabel('TV name').count()).toBe(0)
  }
})

it('each TV has its own settings, and keeps the orientation that the user chose', async () => {
  const openSettings = async (tv: string) => {
    await orvella.page.getByRole('link', { name: tv }).click()
    await press(`Open settings for ${tv}`)
    return orvella.page.getByRole('slider', { name: 'Brightness' })
  }
  await (await openSettings('Salon')).press('End')
  await eventually(() => expect(tvs()[0].art.settings.brightness).toBe('10'))
  await press('Close TV settings')
  const slider = await openSettings('Hallway')
  await eventually(async () => expect(await slider.inputValue()).toBe('5'))
  await orvella.page.getByText('Landscape', { exact: true }).click()
  await waitForText('Art sent to this TV is cropped for this, whatever the TV reports.')

  await orvella.page.reload()
  await openSettings('Hallway')
  await orvella.page.getByRole('radio', { name: 'Landscape', checked: true }).waitFor()
})
