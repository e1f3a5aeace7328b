import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { sampleCollections } from '../simulators/account/sampleCollections'
import { eventually } from './eventually'
import { guest, openOrvella } from './openOrvella'
import { addTvsAndSignIn, dropFiles } from './userSteps'

let orvella: Awaited<ReturnType<typeof openOrvella>>
/** The ids of the pictures that the collection "On Our Walls" has at the beginning. A test syncs them to Salon. */
let synced: unknown[]
beforeAll(async () => {
  orvella = await openOrvella({
    tvs: [
      { name: 'Salon', person: 'allows', pieces: 2, confirmAfterMs: 2000 },
      { name: 'Hallway', person: 'allows', pieces: 2, kind: 'frame-2022', hangs: 'portrait' },
      { name: 'Studio', person: 'allows', pieces: 2, kind: 'frame-2022', confirmAfterMs: 1000 },
    ],
  })
  const [walls] = sampleCollections(orvella.account.origin)
  orvella.account.person(guest.email).collections.push(walls!)
  synced = walls!.images.map(({ image_id }) => image_id)
  await addTvsAndSignIn(orvella)
  // Makes the window so large that the cards of sends cover none of the clicked tiles.
  await orvella.page.setViewportSize({ width: 1400, height: 1600 })
})
afterAll(() => orvella.end())

const askHost = (name: string, ...args: unknown[]) =>
  orvella.host.handlers.call(name, { page: null, fromAssistant: false }, args)
const go = (name: string) => orvella.page.getByRole('link', { name, exact: true }).click()
const pressInDialog = (name: string | RegExp) =>
  orvella.page.getByRole('dialog').getByRole('button', { name }).last().click()
const tiles = () => orvella.page.locator('.main-content [data-id]')
/** Tiles of pictures that aren't in the synced collection, so that no TV has them yet. */
const newTiles = () =>
  orvella.page.locator(`.main-content [data-id]${synced.map((id) => `:not([data-id="${id}"])`).join('')}`)
const galleries = () => orvella.home.tvs.map(({ gallery }) => gallery)
const sentTo = (tv: number) => galleries()[tv]!.pieces.filter(({ work }) => !work)

/**
 * Runs an automation again and again, each time with a new picture. The returned function ends the repetition, and
 * resolves to the number of runs.
 */
async function keepAutomationRunning(): Promise<() => Promise<number>> {
  const { tv } = (await askHost('settings.get')) as { tv: { selectedTVs: { deviceKey: string }[] } }
  const localPath = join(orvella.folder, 'morning.jpg')
  const artwork = { kind: 'local', localPath, title: 'Morning' }
  const { id } = (await askHost('scheduler.create', {
    name: 'Good morning',
    targetType: 'specific-tv',
    targetDeviceKey: tv.selectedTVs[2]!.deviceKey,
    action: { type: 'display-specific-artwork', params: { collectionId: 'c', artwork } },
  })) as { id: string }
  let isOver = false
  const run = async () => {
    let runs = 0
    for (; !isOver; runs++) {
      const background = { r: (runs * 7) % 256, g: runs % 256, b: 90 }
      await sharp({ create: { width: 400, height: 300, channels: 3, background } }).toFile(localPath)
      expect(await askHost('scheduler.runNow', id)).toMatchObject({ ok: true })
    }
    return runs
  }
  const ended = run()
  return () => ((isOver = true), ended)
}

it('pictures sent to a portrait TV go only there and fit it, while a sync and an automation use two other TVs', async () => {
  const { page, home } = orvella
  await go('On Our Walls')
  await page.getByRole('button', { name: 'Sync Full Collection' }).click()
  await pressInDialog(/^Add to TV/)
  const endAutomation = await keepAutomationRunning()
  await eventually(() => expect([sentTo(0).length, sentTo(2).length]).not.toContain(0))

  await go('Popular')
  await newTiles().first().click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Send to…' }).click()
  await pressInDialog(/^Hallway/)
  await pressInDialog('Upload to TV')
  await page.getByRole('button', { name: 'Show on TV' }).click()
  await eventually(() => expect(galleries()[1]!.current).toBe(sentTo(1)[0]?.contentId))

  await go('On Our Walls')
  // The first of these two pictures is the one that was just sent to Hallway. Sending also saved it to this collection.
  // So only the second one is sent now.
  await tiles().nth(0).click()
  await tiles()
    .nth(1)
    .click({ modifiers: ['ControlOrMeta'] })
  await page.getByText('2 Selected').click()
  await page.getByRole('menuitem', { name: 'Send to…' }).click()
  await pressInDialog(/^Hallway/)
  await eventually(() => expect(sentTo(1)).toHaveLength(2))

  home.tvs[0]!.behaviour.confirmAfterMs = 0
  await eventually(async () => expect(await askHost('collections.getActiveTvSyncs')).toEqual([]))
  expect(sentTo(0)).toHaveLength(synced.length)
  expect(sentTo(1)).toHaveLength(2)
  const runs = await endAutomation()
  expect(sentTo(2)).toHaveLength(runs)
  for (const piece of sentTo(1)) expect(piece).toMatchObject({ width: 2160, height: 3840 })
  expect(home.tvs.map(({ channels }) => channels.clients.size)).toEqual([1, 1, 1])
})

it('pictures that are sent without waiting for each other all arrive, each on its own TV', async () => {
  const { page, home, folder } = orvella
  home.tvs[2]!.behaviour.confirmAfterMs = 4000
  const before = [0, 1, 2].map((tv) => sentTo(tv).length)
  const cards = page.locator('#send-cards [role="status"]')
  const send = async (place: number, tv: string) => {
    await newTiles().nth(place).click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'Send to…' }).click()
    await pressInDialog(new RegExp(`^${tv}`))
    await pressInDialog('Upload to TV')
  }
  await go('Popular')
  await send(1, 'Studio')
  await send(2, 'Hallway')
  await send(3, 'Studio')
  const photos = ['red', 'blue'].map((background) => ({
    background,
    path: join(folder, `${background}.jpg`),
  }))
  for (const { background, path } of photos) {
    await sharp({ create: { width: 2400, height: 1600, channels: 3, background } }).toFile(path)
  }
  await dropFiles(
    page,
    photos.map(({ path }) => path),
  )
  await pressInDialog(/^Studio/)
  await pressInDialog(/^Salon/)
  await eventually(async () => expect(await page.getByRole('dialog').count()).toBe(1))
  await pressInDialog('Send')
  await page.getByText('2 images sent to Salon').waitFor()

  await eventually(() => {
    const arrived = [0, 1, 2].map((tv) => sentTo(tv).length - before[tv]!)
    expect(arrived).toEqual([2, 1, 2])
  })
  const question = page.getByRole('button', { name: 'Not now' })
  await eventually(async () => {
    if (await question.count()) await question.click()
    expect(await cards.count()).toBe(0)
  })
  expect(await page.getByRole('dialog').count()).toBe(0)
})

it('when the computer wakes up, Orvella only reads from the TVs and shows no message, because the TVs weren’t off', async () => {
  const { page, home, host } = orvella
  const messages = page.locator('[role="status"], [role="alert"], [role="dialog"]')
  const connections = () => host.pool.diagnostics().map(({ connects }) => connects)
  await eventually(async () => expect(await messages.count()).toBe(0))
  const before = connections()
  for (const { eventLog } of home.tvs) eventLog.events.length = 0

  host.pool.reconnectAfterSleep()
  host.scheduler.resumeAfterSleep()
  await pause(1000)
  expect(await messages.allInnerTexts()).toEqual([])
  await eventually(() => expect(connections()).toEqual(before.map((connects) => connects + 1)))
  await pause(1000)
  expect(await messages.allInnerTexts()).toEqual([])
  const requests = home.tvs.flatMap((tv) => tv.receivedRequests()).map(({ request }) => request)
  expect(requests.filter((name) => !name.startsWith('get_'))).toEqual([])
})
