import type { Page } from 'playwright-core'
import { guest, openOrvella } from '../script/openOrvella'
import type { Collection } from '../simulators/account/accountState'
import { compareWithBaseline, type Comparison } from './compareWithBaseline'
import { countRerenderedElements, renderTrackerScript } from './rerenders'
import { signInThroughStorage } from './signInThroughStorage'

/** The time from loading the page until the title bar and the sidebar can be used. Baseline: loading only an icon. */
export async function measureUsableWindowFrame(): Promise<Comparison> {
  const { page, end } = await openOrvella()
  try {
    const address = page.url()
    return await compareWithBaseline(
      15,
      async () => {
        await page.goto(address, { waitUntil: 'commit' })
        await page.getByRole('link', { name: 'Settings' }).waitFor()
      },
      async () => {
        await page.goto(new URL('/icon.svg', address).href, { waitUntil: 'commit' })
        await page.locator('svg').waitFor({ state: 'attached' })
      },
    )
  } finally {
    await end()
  }
}

/**
 * Opening the window for a signed-in user while the account server doesn't answer at all. Baseline: opening the window
 * while the server answers at once.
 */
export async function measureWindowFrameWithoutServer(): Promise<Comparison> {
  const { page, account, end } = await openOrvella()
  try {
    await signInThroughStorage(page, account.origin)
    const silenceServer = () => account.fault('/api/*', { silent: 'at once' })
    return await compareWithBaseline(
      10,
      async () => {
        const endSilence = silenceServer()
        await reload(page)
        endSilence()
      },
      () => reload(page),
    )
  } finally {
    await end()
  }
}

/** Reloads the page and waits until the title bar and the sidebar are there. Their content may still be missing. */
async function reload(page: Page): Promise<void> {
  await page.reload({ waitUntil: 'commit' })
  await page.locator('.main-content').waitFor()
}

/** Typing into the search box when there are 1,000 artists. Baseline: typing when there are 10 artists. */
export async function measureTypingInSearchBox(): Promise<Comparison> {
  const [many, few] = await Promise.all([openWithArtists(1000), openWithArtists(10)])
  try {
    return await compareWithBaseline(
      20,
      () => typeInto(many.page),
      () => typeInto(few.page),
    )
  } finally {
    await Promise.all([many.end(), few.end()])
  }
}

async function openWithArtists(count: number) {
  const orvella = await openOrvella()
  const artists = Array.from({ length: count }, (_, index) => ({
    slug: `${index}`,
    name: `Evelyn Xu ${index}`,
  }))
  orvella.account.fault('/api/artists', { body: { json: { artists } } })
  await orvella.page.getByRole('combobox').fill('Evelyn')
  await orvella.page.getByRole('option', { name: 'Evelyn' }).first().waitFor()
  return orvella
}

/**
 * Types several texts, one after the other. React renders each change while the page still handles the input event, so
 * the measured time includes rendering.
 */
const typeInto = (page: Page) =>
  page.evaluate(() => {
    const box = document.querySelector<HTMLInputElement>('[role=combobox]')!
    const write = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!
    for (const text of ['e', 'ev', 'eve', 'x', 'xu', '9', '99', 'none']) {
      write.call(box, text)
      box.dispatchEvent(new InputEvent('input', { bubbles: true }))
    }
  })

/**
 * Counts the rows of the sidebar that are rendered again while a TV connects or disconnects, a sync makes progress, or
 * another screen opens. The sidebar has 12 TVs and 200 collections. Baseline: only the rows that change.
 */
export async function countRerenderedSidebarRows(): Promise<Comparison> {
  const { page, host, end } = await openWithCollections(200, 12)
  const countRows = (event: () => unknown) => countRerenderedElements(page, 'nav [role=link]', event)
  try {
    let rerendered = 0
    for (const state of ['authorized', 'disconnected'] as const) {
      rerendered += await countRows(() =>
        host.pushes.toMainOrOnboardingWindow('walls.onTvState', { tvKey: 'tv 5', state }),
      )
    }
    const run = { collectionId: 'c 7', tvKey: 'tv 5', tvName: 'TV 5', totalItems: 9, uploadTotalItems: 9 }
    for (const currentItem of [1, 2]) {
      const progress = { ...run, phase: 'upload' as const, currentItem }
      rerendered += await countRows(() =>
        host.pushes.toMainOrOnboardingWindow('collections.onTvSyncProgress', progress),
      )
    }
    for (const name of ['Automations', 'Scenes']) {
      rerendered += await countRows(() => page.getByRole('link', { name, exact: true }).click())
    }
    return { ours: rerendered, baseline: 2 * 1 + 2 * 0 + 2 * 2 }
  } finally {
    await end()
  }
}

async function openWithCollections(count: number, tvCount = 0) {
  const orvella = await openOrvella({ tvs: [] })
  const { page, account, host } = orvella
  const now = new Date().toISOString()
  account.person(guest.email).collections = Array.from({ length: count }, (_, index): Collection => {
    const names = { id: `c ${index}`, name: `Collection ${index}`, emoji: null, description: '', color: null }
    const times = { createdAt: now, updatedAt: now, publishedAt: null }
    const community = { copyOf: null, shareToken: null, staffPick: false, views: 0, savedBy: [] }
    return { ...names, ...times, ...community, moderation: 'ok', images: [] }
  })
  const tvs = Array.from({ length: tvCount }, (_, index) => ({
    ip: `192.168.77.${100 + index}`,
    deviceKey: `tv ${index}`,
    customName: `TV ${index}`,
  }))
  await host.settings.updateTvPreferences({ selectedTVs: tvs })
  await page.addInitScript(renderTrackerScript)
  await signInThroughStorage(page, account.origin)
  await page.reload()
  await page.getByRole('link', { name: `Collection ${count - 1}`, exact: true }).waitFor()
  await page.waitForTimeout(500)
  return orvella
}
