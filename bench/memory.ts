import { join } from 'node:path'
import { getHeapCodeStatistics, setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import sharp from 'sharp'
import { guest, openOrvella } from '../script/openOrvella'
import { addTvsAndSignIn } from '../script/userSteps'
import { mapConcurrently } from '../shared/mapConcurrently'
import { sampleCollections } from '../simulators/account/sampleCollections'
import type { Comparison } from './compareWithBaseline'

const SENDS = 100
const PHOTOS = 160
const VISITS = 12
const SLIDES = 1200
// The slides and sends before the first measurement. Orvella needs some memory only when a feature is used for the
// first time, and this memory must not count as growth.
const FIRST_SLIDES = 600
const FIRST_SENDS = 12
/** How many megabytes the page and the host may each grow between the two measurements. */
const ALLOWANCE = 2

type OpenOrvella = Awaited<ReturnType<typeof openOrvella>>

interface NamedComparison extends Comparison {
  name: string
}

/**
 * Simulates a month of use in a few minutes: 100 sends, 12 visits to a collection of 160 photos, and a slideshow of
 * 1,200 pieces. Compares the memory of the page and of the host after this month with their memory before.
 */
export async function measureMemoryAfterMonth(): Promise<NamedComparison[]> {
  const orvella = await openOrvella({
    tvs: [{ name: 'Salon', person: 'allows', pieces: FIRST_SLIDES + SLIDES }],
  })
  const { page } = orvella
  try {
    await addTvsAndSignIn(orvella)
    page.setDefaultTimeout(8000)
    await page.setViewportSize({ width: 1400, height: 900 })
    await addCollectionOfPhotos(orvella, 'Shown', PHOTOS)
    await addCollectionOfPhotos(orvella, 'Sent', SENDS)
    await page.reload()
    await sendPictures(orvella, 'Shown', FIRST_SENDS)
    await showPiecesInTurn(orvella, 0, FIRST_SLIDES)
    const before = await measureMemory(orvella)
    for (let count = 0; count < VISITS; count++) {
      await openCollection(orvella, 'Shown')
      await page.getByLabel('Go to home').click()
    }
    await showPiecesInTurn(orvella, FIRST_SLIDES, FIRST_SLIDES + SLIDES)
    await sendPictures(orvella, 'Sent', SENDS)
    const after = await measureMemory(orvella)
    return (['page', 'host'] as const).map((name) => ({
      name,
      ours: after[name],
      baseline: before[name] + ALLOWANCE,
    }))
  } finally {
    await orvella.end()
  }
}

async function addCollectionOfPhotos({ account, host, folder }: OpenOrvella, name: string, size: number) {
  const [sample] = sampleCollections(account.origin)
  const collection = { ...sample!, id: crypto.randomUUID(), name, images: [] }
  account.person(guest.email).collections.push(collection)
  const photos = Array.from({ length: size }, (_, number) => join(folder, `${name}-${number}.jpg`))
  await mapConcurrently(8, [...photos.entries()], ([number, path]) => {
    // Each photo gets a clearly different colour. Otherwise, two photos could result in the same file, which Orvella
    // would send only once.
    const background = { r: (number * 37) % 256, g: (number * 91) % 256, b: size % 256 }
    return sharp({ create: { width: 1920, height: 1080, channels: 3, background } }).toFile(path)
  })
  await host.library.appendToLocalCollection({
    collectionId: collection.id,
    localInputs: photos.map((localPath) => ({ localPath, original: null })),
    imageProcessor: host.pictures,
  })
}

async function openCollection({ page }: OpenOrvella, name: string) {
  await page.getByRole('link', { name }).click()
  await page.locator('[data-zoom-item] img').nth(8).waitFor()
  await page.waitForTimeout(500)
}

/** Sends the first `count` pictures of the collection called `name`. */
async function sendPictures(orvella: OpenOrvella, name: string, count: number) {
  const { page } = orvella
  await openCollection(orvella, name)
  const tiles = page.locator('[data-zoom-item]')
  await tiles.first().click({ modifiers: ['Control'] })
  if (count === SENDS) await page.keyboard.press('End')
  await page.waitForTimeout(500)
  const last = count === SENDS ? tiles.last() : tiles.nth(count - 1)
  await last.click({ modifiers: ['Shift'] })
  await page.getByRole('button', { name: `${count} Selected` }).click()
  await page.getByRole('menuitem', { name: /^Send/ }).click()
  await page.getByText('Sending to').waitFor()
  await page.getByText('Sending to').waitFor({ state: 'detached', timeout: 300_000 })
}

async function showPiecesInTurn({ home, host }: OpenOrvella, from: number, to: number) {
  const [tv] = home.tvs
  for (const { contentId } of tv!.gallery.pieces.slice(from, to)) {
    tv!.gallery.current = contentId
    await host.pool.getCurrentArt(host.tvConnections.keyOf(tv!))
  }
}

async function measureMemory({ page, account, home, host }: OpenOrvella) {
  await page.getByLabel('Go to home').click()
  await page.waitForTimeout(3000)
  // The simulated servers and TVs run in the host's process and record every request. These records would count as
  // growth.
  account.requests.length = 0
  for (const { eventLog } of home.tvs) eventLog.events.length = 0
  // For five minutes, the host keeps a record of each request to a TV. These records would count as growth, too.
  host.tvServices.sentRequests['sent'].clear()
  const browser = await page.context().newCDPSession(page)
  await browser.send('HeapProfiler.collectGarbage')
  const { usedSize } = await browser.send('Runtime.getHeapUsage')
  await browser.detach()
  setFlagsFromString('--expose-gc')
  const collectGarbage = runInNewContext('gc') as () => void
  // Some memory is freed only after several garbage collections.
  for (let round = 0; round < 3; round++) {
    collectGarbage()
    await page.waitForTimeout(200)
  }
  // Compiled code doesn't count, because its size depends on what has been compiled so far.
  const code = getHeapCodeStatistics()
  const compiled = code.code_and_metadata_size + code.bytecode_and_metadata_size
  return { page: usedSize / 1e6, host: (process.memoryUsage().heapUsed - compiled) / 1e6 }
}
