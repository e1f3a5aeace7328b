import type { Page } from 'playwright-core'
import { guest, openOrvella } from '../script/openOrvella'
import type { Collection } from '../simulators/account/state'
import { compare, type Comparison } from './compare'
import { signIn } from './firstFrame'

/** From an empty window to one whose title bar and sidebar can be used. The least is an empty page in it. */
export async function usableFrame(): Promise<Comparison> {
  const { page, end } = await openOrvella()
  try {
    const address = page.url()
    return await compare(
      15,
      async () => {
        await page.goto(address, { waitUntil: 'commit' })
        await page.getByRole('link', { name: 'Settings' }).waitFor()
      },
      async () => {
        await page.goto(new URL('/blank', address).href, { waitUntil: 'commit' })
        await page.locator('body').waitFor({ state: 'attached' })
      },
    )
  } finally {
    await end()
  }
}

/** A key in the search box while 1,000 artists could be meant. The least is the same with 10 of them. */
export async function keyInTheSearchBox(): Promise<Comparison> {
  const [many, few] = await Promise.all([openWithArtists(1000), openWithArtists(10)])
  try {
    return await compare(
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

/** React draws what a key has changed before its event is over. */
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
 * Rows of the sidebar that are drawn anew while 12 TVs and 200 collections are in it and a TV connects or drops, a
 * sync goes on, or another screen opens. The least is the rows that change.
 */
export async function redrawnRows(): Promise<Comparison> {
  const { page, host, end } = await openWithCollections(200, 12)
  try {
    const rows = async (event: () => unknown) => {
      await page.evaluate(() => (window.drawnRows = 0))
      await event()
      await page.waitForTimeout(100)
      return page.evaluate(() => window.drawnRows)
    }
    let redrawn = 0
    for (const state of ['authorized', 'disconnected'] as const) {
      redrawn += await rows(() => host.pushes.toActiveWindow('walls.onTvState', { tvKey: 'tv 5', state }))
    }
    const run = { collectionId: 'c 7', tvKey: 'tv 5', tvName: 'TV 5', totalItems: 9, uploadTotalItems: 9 }
    for (const currentItem of [1, 2]) {
      const progress = { ...run, phase: 'upload' as const, currentItem }
      redrawn += await rows(() => host.pushes.toActiveWindow('collections.onTvSyncProgress', progress))
    }
    for (const name of ['Automations', 'Scenes']) {
      redrawn += await rows(() => page.getByRole('link', { name, exact: true }).click())
    }
    return { oursMs: redrawn, leastMs: 2 * 1 + 2 * 0 + 2 * 2 }
  } finally {
    await end()
  }
}

declare global {
  interface Window {
    drawnRows: number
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
  await page.addInitScript(countDrawnRows)
  await signIn(page, account.origin)
  await page.reload()
  await page.getByRole('link', { name: `Collection ${count - 1}`, exact: true }).waitFor()
  await page.waitForTimeout(500)
  return orvella
}

/** React tells its developer tools about everything that it draws; here it tells us. */
function countDrawnRows(): void {
  interface Fiber {
    tag: number
    flags: number
    alternate: Fiber | null
    child: Fiber | null
    sibling: Fiber | null
    stateNode: unknown
  }
  const visit = (fiber: Fiber) => {
    const before = fiber.alternate
    if (!before) return
    const element = fiber.child?.stateNode
    const wasDrawn = [0, 15].includes(fiber.tag) && (fiber.flags & 1) === 1
    if (wasDrawn && element instanceof Element && element.matches('nav [role=link]')) window.drawnRows += 1
    if (fiber.child === before.child) return
    for (let child = fiber.child; child; child = child.sibling) visit(child)
  }
  window.drawnRows = 0
  Object.assign(window, {
    __REACT_DEVTOOLS_GLOBAL_HOOK__: {
      supportsFiber: true,
      inject: () => 1,
      onCommitFiberRoot: (_id: number, root: { current: Fiber }) => visit(root.current),
      onCommitFiberUnmount() {},
      onPostCommitFiberRoot() {},
    },
  })
}
