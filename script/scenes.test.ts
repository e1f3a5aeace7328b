import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { eventually } from './eventually'
import { openOrvella } from './openOrvella'
import { dropFiles, addTvsAndSignIn } from './userSteps'

/**
 * The folder for the photos that the tests use. It is created before TMPDIR changes below, because Orvella treats
 * photos inside TMPDIR as temporary files.
 */
const pictures = mkdtempSync(join(tmpdir(), 'pictures-'))
let orvella: Awaited<ReturnType<typeof openOrvella>>
beforeAll(async () => {
  vi.stubEnv('TMPDIR', mkdtempSync(join(tmpdir(), 'scenes-')))
  orvella = await openOrvella({
    tvs: ['Hall', 'Den', 'Bedroom'].map((name) => ({ name, person: 'allows', pieces: 5 })),
  })
  await addTvsAndSignIn(orvella)
})
afterAll(async () => {
  await orvella.end()
  rmSync(tmpdir(), { recursive: true, force: true, maxRetries: 5 })
  vi.unstubAllEnvs()
  rmSync(pictures, { recursive: true })
})

const press = (name: string | RegExp) => orvella.page.getByRole('button', { name, exact: true }).click()
const waitForText = (text: string) => orvella.page.getByText(text).first().waitFor()
const picture = (background: string) =>
  sharp({ create: { width: 2400, height: 1350, channels: 3, background } }).jpeg()

it('a scene can be shown again after a restart, even if a TV has deleted its photo', async () => {
  const { home } = orvella
  const [hall, den, bedroom] = home.tvs as [Tv, Tv, Tv]
  const photo = join(pictures, 'sea.jpg')
  await picture('#123c78').toFile(photo)
  await dropFiles(orvella.page, [photo])
  await press('Send')
  await press('Show on TV')
  await eventually(() => expect(hall.gallery.current).not.toBe('MY_F0001'))

  await orvella.page.getByRole('link', { name: 'Scenes' }).click()
  await press('New scene')
  await press('Add all TVs')
  await orvella.page.getByPlaceholder('Name this scene').fill('Evening')
  await press('Create · 3 TVs')
  await waitForText('Made Evening.')

  const own = hall.gallery.current!
  hall.deletePiece(own)
  expect((await hall.receivePictureFromPhone(await picture('#ffffff').toBuffer())).contentId).toBe(own)
  den.gallery.current = 'MY_F0002'
  await orvella.restart(() => bedroom.setPower('off'))

  await orvella.page.getByRole('link', { name: 'Scenes' }).click()
  await press('Show Evening on your TVs')
  await waitForText('Evening is up, except on Bedroom: Not connected')
  const shown = await sharp(
    await hall.pictures.originalFile(hall.gallery.find(hall.gallery.current)!),
  ).stats()
  expect(shown.dominant.b).toBeGreaterThan(shown.dominant.r + 50)
  expect(den.gallery.current).toBe('MY_F0001')

  bedroom.setPower('on')
  bedroom.gallery.current = 'MY_F0002'
  const before = home.tvs.map(({ gallery }) => gallery.pieces.length)
  await eventually(async () => {
    await press('Show Evening on your TVs')
    expect(bedroom.gallery.current).toBe('MY_F0001')
  })
  expect(home.tvs.map(({ gallery }) => gallery.pieces.length)).toEqual(before)
})

it('a double-click opens a screen or a menu like a click, and presses nothing in it or below it', async () => {
  const { page } = orvella
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const clickTwice = async (first: () => Promise<void>, opened: { waitFor(): Promise<void> }) => {
    await first()
    await opened.waitFor()
    await page.mouse.down({ clickCount: 2 })
    await page.mouse.up({ clickCount: 2 })
  }
  await page.getByRole('button', { name: 'Open Evening' }).dispatchEvent('click')
  await button('Edit').waitFor()
  const rename = page.getByRole('menuitem', { name: 'Rename' })
  await clickTwice(() => press('More'), rename)
  await clickTwice(() => rename.click(), page.getByLabel('Scene name'))
  await page.keyboard.press('Escape')

  // The editor's button "Cancel" appears where "Edit" was.
  await clickTwice(() => press('Edit'), button('Add all TVs'))
  await clickTwice(() => press('Leave Den out'), button('Add Den with what it shows now'))
  await press('Save · 2 TVs')
  await waitForText('Saved Evening')
})

type Tv = (typeof orvella.home.tvs)[number]
