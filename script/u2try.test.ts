import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { HostBridge } from '../shared/bridge'
import { collectionsOfGuest } from '../simulators/account/guestCollections'
import { eventually } from './eventually'
import { guest, openOrvella } from './openOrvella'
import { settleIn } from './settleIn'
declare const hostBridge: HostBridge
let orvella: Awaited<ReturnType<typeof openOrvella>>
const boxes: string[] = []
beforeAll(async () => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  orvella = await openOrvella({
    tvs: [
      { name: 'Salon', person: 'allows', pieces: 2 },
      { name: 'Hallway', person: 'allows', pieces: 2, hangs: 'portrait' },
      { name: 'Attic', pieces: 2, hangs: 'portrait' },
    ],
  })
  const { origin } = orvella.account
  const [walls] = collectionsOfGuest({ origin, artOrigin: origin })
  orvella.account.person(guest.email).collections.push(walls!)
  await settleIn(orvella)
  await orvella.page.evaluate(async () => {
    const { tv } = await hostBridge.settings.get()
    await hostBridge.settings.updateTvPreferences({
      selectedTVs: tv.selectedTVs.map((one) => (one.name?.includes('Attic') ? { ...one, orientation: null } : one)),
    })
    for (const key of Object.keys(localStorage)) if (/selectedTVs/.test(key)) localStorage.removeItem(key)
  })
  await orvella.page.reload()
  vi.spyOn(orvella.desktop, 'showMessageBox').mockImplementation(async (options) => {
    boxes.push((options as { title?: string }).title ?? '')
    return { response: 0, checkboxChecked: false } as never
  })
})
afterAll(() => orvella.end())
const main = (name: string | RegExp) => orvella.page.locator('main').getByRole('button', { name, exact: true })
const dialog = (name: string | RegExp) => orvella.page.getByRole('dialog').getByRole('button', { name })
const says = (text: string | RegExp) => orvella.page.getByText(text).first().waitFor({ timeout: 60_000 })
const sent = () => orvella.home.tvs.map(({ gallery }) => gallery.pieces.filter(({ work }) => !work).length)
const shot = (name: string) => orvella.page.screenshot({ path: `/tmp/u2-${name}.png` })

it('sync without a connected TV', async () => {
  await orvella.page.getByRole('link', { name: 'On Our Walls' }).click()
  await orvella.page.evaluate(() => hostBridge.tvConnection.disconnect())
  await orvella.page.waitForTimeout(500)
  await main('Sync Full Collection').click()
  await says('Choose a TV to sync this collection to')
  await shot('choose')
  await dialog(/^Hallway/).click()
  await says('Sync to Hallway')
  await orvella.page.waitForTimeout(800)
  await shot('mode')
  await dialog(/^Add to TV/).click()
  await eventually(() => expect(sent()).toEqual([0, 12, 0]))
})

it('a new TV', async () => {
  const tile = orvella.page.locator('[data-zoom-item]').first()
  await tile.hover()
  await tile.getByRole('button', { name: 'Send to…' }).click()
  await dialog(/^Attic/).click()
  await shot('chooser')
  await dialog('Upload to TV').click()
  await orvella.page.waitForTimeout(1500)
  await shot('asking')
  orvella.home.tvs[2]!.allow()
  await eventually(() => expect(sent()).toEqual([0, 12, 1]))
  expect(orvella.home.tvs[2]!.gallery.pieces.at(-1)).toMatchObject({ width: 2160, height: 3840 })
  await shot('sent')
  await orvella.page.getByText('Not now').click()
})

it('a batch for a TV that is off', async () => {
  await shot('before')
  orvella.home.tvs[2]!.setPower('off')
  const down = Date.now()
  await eventually(async () =>
    expect((await orvella.page.evaluate(() => hostBridge.walls.getStatus())).map(({ state }) => state)).not.toEqual(['authorized', 'authorized', 'authorized']),
  )
  console.info('noticed after', Date.now() - down)
  const tiles = orvella.page.locator('[data-zoom-item]')
  await tiles.nth(0).click()
  await tiles.nth(1).click({ modifiers: ['ControlOrMeta'] })
  await tiles.nth(2).click({ modifiers: ['ControlOrMeta'] })
  await orvella.page.getByRole('button', { name: /Selected/ }).click()
  await orvella.page.getByRole('menuitem', { name: 'Send to…' }).click()
  const start = Date.now()
  await dialog(/^Attic/).click()
  await says("Couldn't connect to Attic")
  await shot('off')
  console.info('after', Date.now() - start, boxes)
  expect(boxes).toEqual(['TV Not Reachable'])
  expect(sent()).toEqual([0, 12, 1])
})
