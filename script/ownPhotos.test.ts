import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { DEFAULT_DOWNLOADS_COLLECTION_ID } from '../host/library/records/collectionStates'
import type { HostBridge } from '../shared/bridge'
import { eventually } from './eventually'
import { guest, openOrvella } from './openOrvella'
import { dropFiles, addTvsAndSignIn } from './userSteps'

declare const hostBridge: HostBridge

/**
 * The folder for photos that must not count as temporary files. It is created before TMPDIR changes below, because
 * Orvella treats photos inside TMPDIR as temporary files.
 */
const pictures = mkdtempSync(join(tmpdir(), 'pictures-'))
let orvella: Awaited<ReturnType<typeof openOrvella>>
beforeAll(async () => {
  // The last test checks which files are left in the temporary folder, so other test files must not use the same
  // folder.
  vi.stubEnv('TMPDIR', mkdtempSync(join(tmpdir(), 'own-photos-')))
  orvella = await openOrvella({
    tvs: [
      { name: 'Salon', person: 'allows', pieces: 300 },
      { name: 'Hallway', person: 'allows', hangs: 'portrait' },
    ],
  })
  await addTvsAndSignIn(orvella)
})
afterAll(async () => {
  await orvella.end()
  rmSync(tmpdir(), { recursive: true, force: true, maxRetries: 5 })
  vi.unstubAllEnvs()
  rmSync(pictures, { recursive: true })
})

const dialog = () => orvella.page.getByRole('dialog')
const press = (name: string | RegExp) => dialog().getByRole('button', { name, exact: true }).click()
const waitForText = (text: string) => orvella.page.getByText(text).first().waitFor()

async function createPhoto(name: string, width: number, height: number): Promise<string> {
  const path = join(orvella.folder, name)
  // Photos with different widths get different colours, because Orvella doesn't send the same picture to a TV twice.
  const background = { r: 32, g: 96, b: width % 256 }
  await sharp({ create: { width, height, channels: 3, background } }).toFile(path)
  return path
}

const drop = (files: string[]) => dropFiles(orvella.page, files)

/** The left and right edge of the mat's opening, in pixels of the file. */
async function openingInFile(path: string): Promise<[left: number, right: number]> {
  const line = await sharp(path).extract({ left: 0, top: 1080, width: 3840, height: 1 }).raw().toBuffer()
  const mat = [0xf3, 0xef, 0xe6]
  const isMat = (x: number) => mat.every((value, channel) => Math.abs(line[x * 3 + channel]! - value) < 9)
  // Near the edges of the picture, the frame's shadow changes the colour of the mat. The search therefore starts 150
  // pixels away from the edges.
  let [left, right] = [150, 3840 - 150]
  while (isMat(left)) left += 1
  while (isMat(right - 1)) right -= 1
  return [left, right]
}

const openingOnScreen = () =>
  dialog()
    .locator('img')
    .first()
    .evaluate((image) => {
      const opening = image.parentElement!.parentElement!
      const [inner, screen] = [opening, opening.parentElement!].map((element) =>
        element.getBoundingClientRect(),
      )
      const scale = 3840 / screen!.width
      return [inner!.left, inner!.right].map((x) => (x - screen!.left) * scale)
    })

const downloads = async () =>
  (await orvella.host.library.getLocalArtifacts(DEFAULT_DOWNLOADS_COLLECTION_ID)).length

/** Runs a task while the setting "Save Art Locally" is off. */
async function withoutLocalCopies(task: () => Promise<void>) {
  const toggleSetting = async () => {
    await orvella.page.getByLabel('Settings', { exact: true }).click()
    await orvella.page.getByRole('switch', { name: /^Save Art Locally/ }).click()
    await orvella.page.getByLabel('Go to home').click()
  }
  await toggleSetting()
  await task()
  await toggleSetting()
}

it('with Save Art Locally off, only photos that the TV has refused are saved as files', () =>
  withoutLocalCopies(async () => {
    const [salon] = orvella.home.tvs
    await drop([await createPhoto('reef.jpg', 3900, 2160), await createPhoto('surf.jpg', 3950, 2160)])
    await press('Send')
    await waitForText('2 images sent to Salon')
    expect(await downloads()).toBe(0)

    salon!.behaviour.uploadFault = 'storage is full'
    await drop([await createPhoto('lost.jpg', 4000, 2160), await createPhoto('lost too.jpg', 4060, 2160)])
    await press('Send')
    await waitForText("2 of 2 images couldn't be sent to Salon")
    expect(await downloads()).toBe(2)
    salon!.behaviour.uploadFault = null
  }))

it('if a TV is turned while the window shows something else, photos for it are framed for its new orientation', async () => {
  const shape = async () => {
    const tile = dialog().getByRole('button', { name: 'Adjust turned.jpg' })
    const { width, height } = (await tile.boundingBox())!
    return height > width ? 'portrait' : 'landscape'
  }
  // The Home screen would ask its TV how it hangs, so another screen is open during this test.
  await orvella.page.getByRole('link', { name: 'Popular' }).click()
  for (const hangs of ['portrait', 'landscape'] as const) {
    orvella.home.tvs[0]!.behaviour.hangs = hangs
    await drop([await createPhoto('turned.jpg', 4020, 4020)])
    await eventually(async () => expect(await shape()).toBe(hangs))
    await orvella.page.keyboard.press('Escape')
    await eventually(async () => expect(await dialog().count()).toBe(0))
  }
  await orvella.page.getByLabel('Go to home').click()
})

it('dropped photos and those in a dropped folder are saved in the mats in which the dialog shows them', async () => {
  const folder = join(orvella.folder, 'day 1')
  mkdirSync(folder)
  // On a memory card, a Mac stores a hidden file such as "._sea.jpg" beside each photo.
  for (const name of ['torn.jpg', '._sea.jpg']) writeFileSync(join(folder, name), 'no picture')
  await createPhoto('day 1/sea.jpg', 2400, 1600)
  await drop([folder, await createPhoto('scan.jpg', 900, 600)])
  await waitForText('· 2 skipped')
  await press('Include anyway')
  await waitForText('· 1 skipped')
  await dialog().locator('img').nth(1).waitFor()
  const seen = await openingOnScreen()

  await press('Save')
  await orvella.page.getByPlaceholder('e.g., Nature Landscapes').fill('Holiday')
  await press('Create')
  await waitForText('2 images saved to Holiday')
  const collection = orvella.account.person(guest.email).collections.find(({ name }) => name === 'Holiday')!
  const files = await orvella.page.evaluate(
    (id) => hostBridge.collections.getLocalArtifacts(id),
    collection.id,
  )
  expect(files).toHaveLength(2)
  const saved = await openingInFile(files[0]!.localPath!)
  saved.forEach((edge, side) => expect(Math.abs(edge - seen[side]!)).toBeLessThanOrEqual(2))
})

it('after a photo was removed by keyboard, the focus is on its neighbour, and not on the dialog’s first control', async () => {
  const { page } = orvella
  await drop(
    await Promise.all(
      ['a.jpg', 'b.jpg', 'c.jpg'].map((name, place) => createPhoto(name, 1800 + place, 1200)),
    ),
  )
  await dialog().locator('img').nth(2).waitFor()
  for (const [removed, next] of [
    ['b.jpg', 'c.jpg'],
    ['c.jpg', 'a.jpg'],
  ]) {
    // After Tab, the focused element matches `:focus-visible`, as it does for users of the keyboard.
    await page.keyboard.press('Tab')
    await dialog()
      .getByRole('button', { name: `Remove ${removed}` })
      .press('Enter')
    await eventually(async () =>
      expect(await page.locator(':focus').getAttribute('aria-label')).toBe(`Adjust ${next}`),
    )
  }
  await press('Close')
})

it('in a narrow window, the button for the TV of imported photos is not squeezed', async () => {
  const { page } = orvella
  await drop([await createPhoto('cove.jpg', 4010, 2160)])
  const tv = dialog().getByRole('button', { name: /^Salon/ })
  const { height } = (await tv.boundingBox())!
  await page.setViewportSize({ width: 480, height: 650 })
  expect(await tv.boundingBox()).toMatchObject({ height })
  await page.setViewportSize({ width: 1280, height: 720 })
  await page.keyboard.press('Escape')
})

it('two fingers on a touch screen zoom a photo, and the part between them stays there', async () => {
  const { page } = orvella
  await drop([await createPhoto('beach.jpg', 3000, 2000)])
  await press('Adjust beach.jpg')
  await page.getByText('Square', { exact: true }).click()
  const opening = page.getByLabel('Picture, move it with the arrow keys')
  const { x, y, width, height } = (await opening.boundingBox())!
  const middle = { x: x + width / 2, y: y + height / 2 }
  /** The photo's width, and which point of it is between the fingers, from 0 (left) to 1 (right). */
  const measurePhoto = async () => {
    const shown = (await opening.locator('img').first().boundingBox())!
    return { width: shown.width, part: (middle.x - shown.x) / shown.width }
  }
  const before = await measurePhoto()

  const browser = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...places: number[]) => {
    const touchPoints = places.map((place, id) => ({ id, x: middle.x + place, y: middle.y }))
    return browser.send('Input.dispatchTouchEvent', { type, touchPoints })
  }
  const pinch = async () => {
    await touch('touchStart', -50, 50)
    for (const way of [60, 80, 100]) await touch('touchMove', -way, way)
    await touch('touchEnd')
  }
  await pinch()
  await eventually(async () => expect((await measurePhoto()).width / before.width).toBeCloseTo(2, 1))
  expect((await measurePhoto()).part).toBeCloseTo(before.part, 1)

  // A photo with this shape can't be zoomed. The browser must not magnify the whole window instead.
  await page.getByText('Whole', { exact: true }).click()
  await pinch()
  await browser.detach()
  expect(await page.evaluate(() => visualViewport!.scale)).toBe(1)
  await press('Cancel')
  await press('Close')
})

it('a pinch on a trackpad zooms the grid under it, and never magnifies the whole window', async () => {
  const { page } = orvella
  const browser = await page.context().newCDPSession(page)
  /** Returns how much the window is magnified after a pinch on the trackpad, over the middle of an element. */
  const magnificationAfterPinch = async (element: Locator) => {
    const { x, y, width, height } = (await element.boundingBox())!
    const middle = { x: x + width / 2, y: y + height / 2 }
    await browser.send('Input.synthesizePinchGesture', {
      ...middle,
      scaleFactor: 2,
      gestureSourceType: 'mouse',
    })
    return page.evaluate(() => visualViewport!.scale)
  }
  const piece = page.locator('.main-content img').first()
  const { width } = (await piece.boundingBox())!
  expect(await magnificationAfterPinch(piece)).toBe(1)
  await eventually(async () => expect((await piece.boundingBox())!.width).toBeGreaterThan(1.2 * width))

  await drop([await createPhoto('beach.jpg', 3000, 2000)])
  await press('Adjust beach.jpg')
  await page.getByText('Whole', { exact: true }).click()
  expect(await magnificationAfterPinch(dialog().locator('img').first())).toBe(1)
  await browser.detach()
  await press('Cancel')
  await press('Close')
})

it('a collection is synced to a TV, and a second sync sends nothing', async () => {
  const { page, home } = orvella
  const { gallery } = home.tvs[0]!
  const before = gallery.pieces.length
  const syncWholeCollection = async () => {
    await page.getByRole('button', { name: 'Sync Full Collection' }).click()
    await press(/^Add to TV/)
  }
  await page.getByRole('link', { name: 'Holiday' }).click()
  await syncWholeCollection()
  await waitForText('Synced 2 images to Salon.')
  for (const piece of gallery.pieces.slice(before)) expect(piece).toMatchObject({ width: 3840, height: 2160 })
  await syncWholeCollection()
  await waitForText('Salon already has all 2 images from this collection.')
  expect(gallery.pieces).toHaveLength(before + 2)
  await page.getByLabel('Go to home').click()
})

it('photos go to the portrait TV that was chosen, while Home shows another one, and their collection marks them', async () => {
  const [salon, hallway] = orvella.home.tvs.map((tv) => tv.gallery)
  const before = salon!.pieces.length
  await drop([await createPhoto('lake.jpg', 3000, 2000), await createPhoto('birch.jpg', 1600, 2400)])
  await press(/^Salon/)
  await press(/^Hallway/)
  await eventually(async () => expect(await dialog().count()).toBe(1))
  await press('Send')
  await waitForText('2 images sent to')
  const [lake, birch] = hallway!.pieces.slice(-2)
  for (const piece of [lake, birch]) expect(piece).toMatchObject({ width: 2160, height: 3840 })
  expect(salon!.pieces).toHaveLength(before)

  await orvella.page.getByRole('link', { name: 'Holiday' }).click()
  for (const name of ['lake.jpg', 'birch.jpg'])
    await orvella.page.getByRole('button', { name }).locator('..').getByLabel('Hallway').waitFor()
  await orvella.page.getByLabel('Go to home').click()
})

it('changing the mats of 199 pieces on one TV does not delay a photo for another', async () => {
  const { ip, behaviour } = orvella.home.tvs[0]!
  const [salon, hallway] = orvella.home.tvs.map((tv) => tv.gallery)
  const before = hallway!.pieces.length
  const takeMats = salon!.pieces.filter(({ contentId, width }) => contentId < 'SAM' && width === 3840)
  const pieces = takeMats.slice(0, 199)
  await drop([await createPhoto('dunes.jpg', 3840, 2160)])
  await press(/^Hallway/)
  await press(/^Salon/)
  await eventually(async () => expect(await dialog().count()).toBe(1))
  const withNewMat = () => pieces.filter(({ matteId }) => matteId === 'shadowbox_polar')
  behaviour.answers.change_matte = { delayMs: 2000 }
  const mats = orvella.page.evaluate(
    ({ tv, ids }) => hostBridge.tvArt.applyMatteBulk(tv, ids, 'shadowbox_polar'),
    { tv: { ip }, ids: pieces.map(({ contentId }) => contentId) },
  )
  await press(/^Salon/)
  await press(/^Hallway/)
  await press('Send')
  await waitForText('Sent to')
  expect(withNewMat().length).toBeLessThan(199)
  await orvella.page.getByText('Not now').click()
  behaviour.answers.change_matte = {}
  expect(await mats).toMatchObject({ failed: [] })
  expect(withNewMat()).toHaveLength(199)
  expect(hallway!.pieces).toHaveLength(before + 1)
})

it('a sent photo is tracked by its own path, but a photo from a temporary folder by the path of its copy', async () => {
  const own = join(pictures, 'cliff.jpg')
  renameSync(await createPhoto('cliff.jpg', 1600, 2400), own)
  const attached = await createPhoto('mail.jpg', 1600, 2400)
  await drop([own, attached])
  await press('Send')
  // Both files have new names, but the same content as the photo "birch.jpg", which an earlier test has sent to
  // Hallway.
  await waitForText('2 images are already on Hallway')
  const tracked = JSON.stringify(await orvella.host.sentArt.readState())
  expect([own, attached].map((path) => tracked.includes(path))).toEqual([true, false])
})

it('with Save Art Locally off, a photo for a collection is saved only there', async () => {
  const before = await downloads()
  await withoutLocalCopies(async () => {
    await drop([await createPhoto('kelp.jpg', 4090, 2160)])
    await press('Send')
    await waitForText('Image saved to Holiday')
    await eventually(async () => expect(await downloads()).toBe(before))
  })
  const { id } = orvella.account.person(guest.email).collections.find(({ name }) => name === 'Holiday')!
  const files = await orvella.host.library.getLocalArtifacts(id)
  expect(files.some(({ localPath }) => existsSync(localPath!))).toBe(true)
})

it('sending and saving photos leaves no files in the temporary folder', async () => {
  const { temp } = orvella.desktop.paths
  if (process.platform !== 'win32') expect(statSync(temp).mode & 0o77).toBe(0)
  const question = orvella.page.getByText('Not now')
  await eventually(async () => {
    // While the window asks whether to show the last photo on its TV, it still needs the photo's file.
    if (await question.count()) await question.click()
    expect(readdirSync(temp)).toEqual([])
  })
})
