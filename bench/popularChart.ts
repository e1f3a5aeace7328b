import { join } from 'node:path'
import { guest, openOrvella } from '../script/openOrvella'
import { addTvsAndSignIn } from '../script/userSteps'
import { newCollection } from '../simulators/account/accountState'
import type { Comparison } from './compareWithBaseline'
import { replacePlaywrightConnection } from './replacePlaywrightConnection'

const pictures = 1000
const pictureId = (place: number) => `picture-${place}`
const thumbOf = (width: number, height: number) =>
  'data:image/svg+xml,' +
  encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width * 40}" height="${height * 40}"><rect width="100%" height="100%"/></svg>`,
  )
const thumb = thumbOf(12, 8)
/**
 * Every second picture is in 4K. The pictures in 4K are in none of the user's collections, and all others are in at
 * least one. So the filters for 4K and for "not in my collections" have the same result.
 */
const chart = Array.from({ length: pictures }, (_, place) => {
  const [width, height] = [10 + (place % 7), 10]
  return {
    image_id: pictureId(place),
    source: 'met',
    thumb_url: thumbOf(width, height),
    quality: place % 2 === 0 ? 'HD' : '4K',
    width,
    height,
  }
})

/**
 * Filtering 1,000 popular pictures by "not in my collections", with 100 collections of 100 pictures. Baseline:
 * filtering them by 4K. This has the same result and needs hardly any time, apart from drawing the grid.
 */
export async function measureFilteringLargeChart(): Promise<Comparison> {
  const orvella = await openOrvella({ tvs: [{ name: 'Salon', person: 'allows' }] })
  const { page, account, folder, end } = orvella
  try {
    await page.setViewportSize({ width: 1400, height: 900 })
    await addTvsAndSignIn(orvella)
    // Half of the pictures in each collection are in the chart. Each picture of the chart that isn't in 4K is in ten
    // collections.
    account.person(guest.email).collections = Array.from({ length: 100 }, (_, number) =>
      newCollection({
        name: `Collection ${number}`,
        images: Array.from({ length: 100 }, (_, place) => ({
          id: `${number}-${place}`,
          image_id: place < 50 ? pictureId(((number * 50 + place) % 500) * 2) : `other-${number}-${place}`,
          image_source: 'met',
          variant_key: '',
          image_url: thumb,
          thumbnail_url: thumb,
          image_metadata: {},
        })),
      }),
    )
    account.fault('GET /api/downloads/popular/chart', { body: { json: chart } })
    await page.reload()
    await page.getByText('Collection 99').first().waitFor({ state: 'attached' })
    await page.getByRole('link', { name: 'Popular' }).click()
    await page.locator('[data-id="picture-0"]').waitFor()
    const window = await replacePlaywrightConnection(page, join(folder, 'data'))
    return await window.evaluate(measureBothFilters)
  } finally {
    await end()
  }
}

/**
 * Clicks both filters on and off, and returns the time from the clicks until the page has its new layout. Runs in the
 * browser, so it can't use other functions or variables of this file.
 */
async function measureBothFilters(): Promise<Comparison> {
  const pause = () => new Promise((resolve) => setTimeout(resolve, 300))
  const choose = async (label: string) => {
    document.querySelector<HTMLElement>('[aria-label="View options"]')!.click()
    await pause()
    const items = [...document.querySelectorAll<HTMLElement>('[role^=menuitem]')]
    const item = items.find(({ textContent }) => textContent === label)!
    const start = performance.now()
    item.click()
    await Promise.resolve()
    void document.body.offsetHeight
    const took = performance.now() - start
    await pause()
    return took
  }
  const sums = { ours: 0, baseline: 0 }
  for (let round = -3; round < 25; round++) {
    const ours = (await choose('Hide Art in My Collections')) + (await choose('Hide Art in My Collections'))
    const baseline = (await choose('4K Only')) + (await choose('4K Only'))
    if (round < 0) continue
    sums.ours += ours
    sums.baseline += baseline
  }
  return sums
}
