import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { openOrvella } from '../script/openOrvella'
import type { HostBridge } from '../shared/bridge'
import type { TvRecord } from '../shared/bridge/tv'
import type { SimulatedTv } from '../simulators/tv/simulatedTv'
import { compareWithBaseline, type Comparison } from './compareWithBaseline'
import { countRerenderedElements, renderTrackerScript } from './rerenders'
import { replacePlaywrightConnection } from './replacePlaywrightConnection'
import { saveTvs } from './saveTvs'

declare const hostBridge: HostBridge

declare global {
  interface Window {
    /** When the page last received a list of art from the host, in milliseconds since the page was opened. */
    listedAt: number
    answerThumbnailRequest(): void
  }
}

/**
 * Opens Orvella with one or two TVs. `pieces` contains the number of pieces on each TV. The host's cache contains the
 * thumbnails of all pieces.
 */
async function openTvsWithArt(...pieces: number[]) {
  const names = ['Salon', 'Hallway']
  const orvella = await openOrvella({
    tvs: pieces.map((count, i) => ({ name: names[i], pieces: count, person: 'allows' })),
  })
  const { page, home, host } = orvella
  await page.setViewportSize({ width: 1400, height: 900 })
  await page.addInitScript(renderTrackerScript)
  for (const tv of home.tvs) await fillCache(tv)
  await saveTvs(orvella)
  await page.reload()
  await page.locator('[data-content-id]').first().waitFor()
  return orvella

  async function fillCache(tv: SimulatedTv) {
    const cache = host.thumbnails
    const pictures = await Promise.all(
      tv.gallery.pieces.slice(0, 30).map((piece) => tv.pictures.landscapeThumbnail(piece)),
    )
    for (const [i, { contentId, imageDate }] of tv.gallery.pieces.entries()) {
      const picture = pictures[i % pictures.length]!.toString('base64')
      await cache.saveThumbnailIfUnambiguous(tv.ip, contentId, `data:image/jpeg;base64,${picture}`, imageDate)
    }
  }
}

/**
 * The time from receiving a list of 2,000 pieces until all visible thumbnails have loaded. Baseline: the time for a
 * list of 50 pieces.
 */
export async function measureFirstTvThumbnails(): Promise<Comparison> {
  const { page, folder, end } = await openTvsWithArt(2000, 50)
  try {
    const window = await replacePlaywrightConnection(page, join(folder, 'data'))
    await window.evaluate(() => {
      const { getArtList } = hostBridge.tvArt
      const getArtListAndNoteTime = async (tv: TvRecord) => {
        const list = await getArtList(tv)
        globalThis.window.listedAt = performance.now()
        return list
      }
      Object.assign(hostBridge.tvArt, { getArtList: getArtListAndNoteTime })
    })
    const sums = { ours: 0, baseline: 0 }
    for (let round = -2; round < 12; round++) {
      const few = await window.evaluate(measureOpeningTvArt, 'Hallway')
      const many = await window.evaluate(measureOpeningTvArt, 'Salon')
      // Waits until the thumbnails outside the view have loaded too.
      await sleep(3000)
      if (round < 0) continue
      sums.ours += many
      sums.baseline += few
    }
    return sums
  } finally {
    await end()
  }
}

/**
 * Opens a TV's screen, and returns the time from receiving the list of art until all visible thumbnails have loaded.
 * Runs in the browser, so it can't use other functions or variables of this file.
 */
async function measureOpeningTvArt(name: string): Promise<number> {
  window.listedAt = 0
  const links = [...document.querySelectorAll<HTMLElement>('nav [role=link]')]
  links.find((link) => link.textContent === name)!.click()
  const isComplete = () => {
    const pieces = [...document.querySelectorAll('[data-content-id]')]
    const inSight = pieces.filter((piece) => piece.getBoundingClientRect().top < innerHeight)
    return inSight.length > 0 && inSight.every((piece) => piece.querySelector('img[data-state]'))
  }
  while (!window.listedAt || !isComplete()) await new Promise(requestAnimationFrame)
  return performance.now() - window.listedAt
}

/**
 * Counts the tiles that React renders again while ten thumbnails arrive and the user selects four pieces one after the
 * other. Baseline: one tile for each thumbnail and two tiles for each selection, because another tile is deselected.
 */
export async function countRerenderedTvArtTiles(): Promise<Comparison> {
  const { page, end } = await openTvsWithArt(200)
  const countRerendered = (event: () => unknown) => countRerenderedElements(page, '[data-zoom-item]', event)
  try {
    await page.evaluate(() => {
      const waiting: ((picture: string) => void)[] = []
      const getThumbnail = () => new Promise((resolve) => waiting.push(resolve))
      Object.assign(hostBridge.tvArt, { getThumbnail, getCachedThumbnail: async () => null })
      const picture = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
      window.answerThumbnailRequest = () => waiting.shift()!(picture)
    })
    await page.getByRole('link', { name: 'Automations' }).click()
    await page.getByRole('link', { name: 'Home' }).click()
    await page.locator('[data-content-id]').nth(11).waitFor()
    await page.waitForTimeout(1000)

    let rerendered = 0
    for (let i = 0; i < 10; i++)
      rerendered += await countRerendered(() => page.evaluate(() => window.answerThumbnailRequest()))
    const tile = (place: number) => page.locator('[data-content-id]').nth(place)
    await tile(0).click()
    for (const place of [1, 2, 3, 4]) rerendered += await countRerendered(() => tile(place).click())
    return { ours: rerendered, baseline: 10 + 4 * 2 }
  } finally {
    await end()
  }
}

/** Loading 2,000 cached thumbnails for the grid. Baseline: reading their files. */
export async function measureCachedThumbnails(): Promise<Comparison> {
  const { page, home, folder, end } = await openTvsWithArt(2000)
  try {
    const [{ ip, gallery }] = home.tvs as [SimulatedTv]
    const pieces = gallery.pieces.map(({ contentId, imageDate }) => [contentId, imageDate] as const)
    const root = join(folder, 'data', 'tv_thumbnails')
    const [place] = await readdir(root)
    const files = (await readdir(join(root, place!))).map((file) => join(root, place!, file))
    const window = await replacePlaywrightConnection(page, join(folder, 'data'))
    return await compareWithBaseline(
      8,
      () => window.evaluate(readThumbnails, { tv: { ip }, pieces }),
      async () => {
        const left = files.values()
        const readOn = async () => {
          for (const file of left) await readFile(file)
        }
        await Promise.all([readOn(), readOn(), readOn(), readOn()])
      },
    )
  } finally {
    await end()
  }
}

interface KeptThumbnails {
  tv: TvRecord
  pieces: (readonly [contentId: string, version: string])[]
}

async function readThumbnails({ tv, pieces }: KeptThumbnails): Promise<void> {
  const left = pieces.values()
  const readOn = async () => {
    for (const [id, version] of left) await hostBridge.tvArt.getCachedThumbnail(tv, id, version)
  }
  await Promise.all([readOn(), readOn(), readOn(), readOn()])
}
