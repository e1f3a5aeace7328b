import { copyFileSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { eventually } from './eventually'
import { openOrvella } from './openOrvella'
import { addTvsAndSignIn, dropFiles, waitForPicturesAndTransitions } from './userSteps'

/**
 * The folder for the photos that the tests use. It is created before TMPDIR changes below, because Orvella treats
 * photos inside TMPDIR as temporary files.
 */
const pictures = mkdtempSync(join(tmpdir(), 'pictures-'))
let orvella: Awaited<ReturnType<typeof openOrvella>>
beforeAll(async () => {
  // The last test checks which files are left in the temporary folder, so other test files must not use the same
  // folder.
  vi.stubEnv('TMPDIR', mkdtempSync(join(tmpdir(), 'collage-')))
  orvella = await openOrvella({ tvs: [{ name: 'Salon', person: 'allows' }] })
  await addTvsAndSignIn(orvella)
})
afterAll(async () => {
  await orvella.end()
  rmSync(tmpdir(), { recursive: true, force: true, maxRetries: 5 })
  vi.unstubAllEnvs()
  rmSync(pictures, { recursive: true })
})

/**
 * A photo in which every position has its own colour, so that the test notices when another part of the photo is shown.
 */
async function createPhoto(blue: number): Promise<string> {
  const [width, height] = [300, 200]
  const pixels = Buffer.alloc(width * height * 3)
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++)
      pixels.set([20 + (x / width) * 215, 20 + (y / height) * 215, blue], (y * width + x) * 3)
  const path = join(pictures, `${blue}.jpg`)
  await sharp(pixels, { raw: { width, height, channels: 3 } })
    .resize(4200, 2800)
    .jpeg({ quality: 95, chromaSubsampling: '4:4:4' })
    .toFile(path)
  return path
}

const button = (name: string | RegExp) => orvella.page.getByRole('button', { name })
const slot = (number: number) => orvella.page.locator(`[data-slot="${number - 1}"]`)
const canvas = () => slot(1).locator('xpath=..')

async function dragBy(element: ReturnType<typeof slot>, dx: number, dy: number) {
  const { mouse } = orvella.page
  const { x, y, width, height } = (await element.boundingBox())!
  await mouse.move(x + width / 2, y + height / 2)
  await mouse.down()
  await mouse.move(x + width / 2 + dx, y + height / 2 + dy, { steps: 5 })
  await mouse.up()
}

it('after photos were uploaded and combined by keyboard, the keyboard goes on in the collage', async () => {
  const { page } = orvella
  const focusedTag = () => page.evaluate(() => document.activeElement?.tagName)
  await page.getByLabel(/^Search art/).click()
  while (!(await button('Upload Photos').evaluate((upload) => upload === document.activeElement)))
    await page.keyboard.press('Tab')
  await dropFiles(page, await Promise.all([40, 90].map(createPhoto)))
  await page.locator('button:enabled', { hasText: /^Collage/ }).press('Enter')
  await slot(2).waitFor()
  await eventually(async () => expect(await focusedTag()).toBe('MAIN'))
  await button('Cancel').click()
})

it('in a narrow window, the buttons above a collage show their whole texts', async () => {
  const { page } = orvella
  await dropFiles(page, await Promise.all([40, 90].map(createPhoto)))
  await button(/^Collage/).click()
  await slot(2).waitFor()
  await page.setViewportSize({ width: 520, height: 650 })
  const cutTexts = await page
    .locator('main header button span')
    .evaluateAll((texts) =>
      texts.filter((text) => text.scrollWidth > text.clientWidth).map((text) => text.textContent),
    )
  expect(cutTexts).toEqual([])
  await page.setViewportSize({ width: 1280, height: 720 })
  await button('Cancel').click()
})

it("if the window fills half of a laptop's screen, a photo can be dragged by its middle to another slot", async () => {
  const { page } = orvella
  await dropFiles(page, await Promise.all([40, 90, 140, 190].map(createPhoto)))
  await button(/^Collage/).click()
  await slot(4).waitFor()
  await page.setViewportSize({ width: 768, height: 720 })
  const pictureIn = (number: number) => slot(number).locator('img').first().getAttribute('src')
  const dragged = await pictureIn(1)
  const [from, to] = [(await slot(1).boundingBox())!, (await slot(2).boundingBox())!]
  await dragBy(slot(1), to.x - from.x, 0)
  await eventually(async () => expect(await pictureIn(2)).toBe(dragged))
  await page.setViewportSize({ width: 1280, height: 720 })
  await button('Cancel').click()
})

it("if the window fills half of a laptop's screen, the wheel scrolls to all settings, and the collage stays visible", async () => {
  const { page } = orvella
  await dropFiles(page, await Promise.all([40, 90].map(createPhoto)))
  await button(/^Collage/).click()
  await page.setViewportSize({ width: 768, height: 720 })
  await slot(1).hover()
  await eventually(async () => {
    await page.mouse.wheel(0, 400)
    expect((await page.getByLabel('All Sides').boundingBox())!.y).toBeLessThan(700)
  })
  expect((await slot(1).boundingBox())!.y).toBeGreaterThan(0)
  await page.setViewportSize({ width: 1280, height: 720 })
  await button('Cancel').click()
})

it('the TV shows the same parts of the photos as the editor did', async () => {
  const { page, home } = orvella
  const fromPhone = join(pictures, 'phone.heic')
  copyFileSync(fileURLToPath(new URL('../host/images/phonePhoto.heic', import.meta.url)), fromPhone)
  await dropFiles(page, await Promise.all([40, 90, 140, 190].map(createPhoto)))
  await button(/^Collage/).click()
  await slot(4).waitFor()
  await dropFiles(page, [fromPhone])

  // The collage has only four slots, because there is no template with five. So the fifth photo, which is from the
  // phone, isn't in a slot yet.
  await slot(4).getByRole('button', { name: 'Slot 4' }).click()
  await button('phone.heic').click()
  await slot(2).getByRole('button', { name: 'Slot 2' }).dblclick()
  await dragBy(page.locator('.ord-se'), -200, -200)
  await button('Apply Crop').click()
  const [from, to] = [(await slot(1).boundingBox())!, (await slot(3).boundingBox())!]
  await dragBy(slot(1), to.x - from.x, to.y - from.y)
  await dragBy(button('Resize left and right photos').first(), 60, 0)
  await button('Resize top and bottom photos').first().press('ArrowDown')
  await page.mouse.move(0, 0)
  // The buttons on a photo fade out after the pointer has left the photo.
  await waitForPicturesAndTransitions(page)

  const seen = await canvas().screenshot()
  const { width: size } = (await canvas().boundingBox())!
  const openings = await page.locator('[data-slot]').evaluateAll((slots) =>
    slots.map((slot) => {
      const wall = slot.parentElement!.getBoundingClientRect()
      const { left, top, width, height } = slot.getBoundingClientRect()
      return { left: left - wall.left, top: top - wall.top, width, height }
    }),
  )
  await button('Send to Salon').click()
  const { gallery, pictures: sent } = home.tvs[0]!
  const before = gallery.pieces.length
  await eventually(() => expect(gallery.pieces).toHaveLength(before + 1))
  const piece = await sharp(await sent.originalFile(gallery.pieces.at(-1)!))
    .raw()
    .toBuffer({ resolveWithObject: true })
  expect(piece.info).toMatchObject({ width: 3840, height: 2160 })

  const screen = await sharp(seen).removeAlpha().raw().toBuffer({ resolveWithObject: true })
  const colorIn = ({ data, info }: typeof piece, x: number, y: number) => {
    const scale = info.width / size
    const at = (Math.round(y * scale) * info.width + Math.round(x * scale)) * 3
    return [...data.subarray(at, at + 3)]
  }
  const colorDifference = (one: number[], other: number[]) =>
    Math.max(...one.map((channel, i) => Math.abs(channel - other[i]!)))
  const panelPixel = size / 3840
  for (const { left, top, width, height } of openings) {
    for (const across of [0.2, 0.5, 0.8])
      for (const down of [0.3, 0.7]) {
        const point = [left + across * width, top + down * height] as const
        const [ours, its] = [colorIn(screen, ...point), colorIn(piece, ...point)]
        expect(
          colorDifference(ours, its),
          `${point.join()}: ${ours.join()} here, ${its.join()} there`,
        ).toBeLessThan(9)
      }
    const isMat = (x: number) => colorDifference(colorIn(piece, x, top + height / 2), [0xf3, 0xef, 0xe6]) < 9
    expect([isMat(left - 3 * panelPixel), isMat(left + 2 * panelPixel)]).toEqual([true, false])
  }
  await button('Not now').click()
})

it('making and sending a collage leaves no pictures in the temporary folder', async () => {
  await eventually(() =>
    expect(readdirSync(tmpdir()).filter((name) => /\.(jpg|heic)$/.test(name))).toEqual([]),
  )
})
