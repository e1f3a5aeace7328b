import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { openOrvella } from '../script/openOrvella'
import type { HostBridge } from '../shared/bridge'
import type { SavedTv } from '../shared/bridge/settings'
import type { SimulatedTv } from '../simulators/tv/simulatedTv'
import { compare, type Comparison } from './compare'
import { countDrawn, noteDrawn } from './drawn'

declare const hostBridge: HostBridge

declare global {
  interface Window {
    /** When the host had answered the latest art list. */
    listedAt: number
    sendThumbnail(): void
  }
}

/** Two TVs, with all of their thumbnails in the host's cache. */
async function openLibraries(...pieces: number[]) {
  const names = ['Salon', 'Hallway']
  const orvella = await openOrvella({
    tvs: pieces.map((count, i) => ({ name: names[i], pieces: count, person: 'allows' })),
  })
  const { page, home, host } = orvella
  await page.setViewportSize({ width: 1400, height: 900 })
  await page.addInitScript(noteDrawn)
  for (const tv of home.tvs) await fillCache(tv)
  const selectedTVs = home.tvs.map(({ ip, name }) => ({ ip, name, deviceKey: ip }) as SavedTv)
  await host.settings.updateTvPreferences({ selectedTVs, primaryTvIp: home.tvs[0]!.ip })
  await page.reload()
  await page.locator('[data-content-id]').first().waitFor()
  return orvella

  async function fillCache(tv: SimulatedTv) {
    const cache = host.ofWindow.thumbnailCache!
    const pictures = await Promise.all(
      tv.gallery.pieces.slice(0, 30).map((piece) => tv.pictures.thumbnail(piece)),
    )
    for (const [i, { contentId, imageDate }] of tv.gallery.pieces.entries()) {
      const picture = pictures[i % pictures.length]!.toString('base64')
      await cache.saveThumbnail(tv.ip, contentId, `data:image/jpeg;base64,${picture}`, imageDate)
    }
  }
}

/** From the answer with the art list to the first screen of cached pictures: 2,000 pieces, and the least with 50. */
export async function firstPicturesOfALargeLibrary(): Promise<Comparison> {
  const { page, end } = await openLibraries(2000, 50)
  try {
    await page.evaluate(() => {
      const { getArtList } = hostBridge.tvArt
      const noted = async () => {
        const list = await getArtList()
        window.listedAt = performance.now()
        return list
      }
      Object.assign(hostBridge.tvArt, { getArtList: noted })
    })
    const open = async (name: string) => {
      await page.evaluate(() => (window.listedAt = 0))
      await page.getByRole('link', { name }).click()
      return page.evaluate(async () => {
        const isComplete = () => {
          const pictures = [...document.querySelectorAll('[data-zoom-item] button:first-child')]
          const inSight = pictures.filter((one) => one.getBoundingClientRect().top < innerHeight)
          return inSight.length > 0 && inSight.every((one) => one.querySelector('img[data-state]'))
        }
        while (!window.listedAt || !isComplete()) await new Promise(requestAnimationFrame)
        return performance.now() - window.listedAt
      })
    }
    const sums = { oursMs: 0, leastMs: 0 }
    for (let round = -2; round < 12; round++) {
      const few = await open('Hallway')
      const many = await open('Salon')
      // The rest of a large library may still be on its way.
      await page.waitForTimeout(1500)
      if (round < 0) continue
      sums.oursMs += many
      sums.leastMs += few
    }
    return sums
  } finally {
    await end()
  }
}

/** Tiles that are drawn anew while ten thumbnails arrive and four pieces are selected. The least is one for each. */
export async function redrawnTiles(): Promise<Comparison> {
  const { page, end } = await openLibraries(200)
  const drawn = (event: () => unknown) => countDrawn(page, '[data-zoom-item]', event)
  try {
    await page.evaluate(() => {
      const waiting: ((picture: string) => void)[] = []
      const getThumbnail = () => new Promise((resolve) => waiting.push(resolve))
      Object.assign(hostBridge.tvArt, { getThumbnail, getCachedThumbnail: async () => null })
      const picture = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
      window.sendThumbnail = () => waiting.shift()!(picture)
    })
    await page.getByRole('link', { name: 'Automations' }).click()
    await page.getByRole('link', { name: 'Home' }).click()
    await page.locator('[data-content-id]').nth(11).waitFor()
    await page.waitForTimeout(1000)

    let redrawn = 0
    for (let i = 0; i < 10; i++) redrawn += await drawn(() => page.evaluate(() => window.sendThumbnail()))
    for (const place of [1, 2, 3, 4]) {
      const modifiers = place > 1 ? (['ControlOrMeta'] as const) : []
      const tile = page.locator('[data-content-id]').nth(place)
      redrawn += await drawn(() => tile.click({ modifiers: [...modifiers] }))
    }
    return { oursMs: redrawn, leastMs: 10 + 4 }
  } finally {
    await end()
  }
}

/** 2,000 kept thumbnails for the grid, 32 at a time. The least is to read their files in the same way. */
export async function keptThumbnails(): Promise<Comparison> {
  const { page, home, folder, end } = await openLibraries(2000)
  try {
    const pieces = home.tvs[0]!.gallery.pieces.map(
      ({ contentId, imageDate }) => [contentId, imageDate] as const,
    )
    const root = join(folder, 'data', 'tv_thumbnails')
    const [place] = await readdir(root)
    const files = (await readdir(join(root, place!))).map((file) => join(root, place!, file))
    return await compare(
      8,
      () =>
        page.evaluate(async (pieces) => {
          const left = pieces.values()
          const readOn = async () => {
            for (const [id, version] of left) await hostBridge.tvArt.getCachedThumbnail(id, version)
          }
          await Promise.all(Array.from({ length: 32 }, readOn))
        }, pieces),
      async () => {
        const left = files.values()
        const readOn = async () => {
          for (const file of left) await readFile(file)
        }
        await Promise.all(Array.from({ length: 32 }, readOn))
      },
    )
  } finally {
    await end()
  }
}
