import type { Page } from 'playwright-core'
import { openOrvella } from '../script/openOrvella'
import { medianRound, type Comparison } from './compareWithBaseline'
import { countRerenderedElements, renderTrackerScript } from './rerenders'
import { signInThroughStorage } from './signInThroughStorage'
import { openSamplesPage } from './samplesPage'

/** Adding 20 pictures to a grid of 5,000. Baseline: the same in a grid of 200. */
export const measureAddingPageOfArt = () => measureClicksInLargeGrid(['20 More'])

/** Changing the number of columns and back, in a grid of 5,000 pictures. Baseline: the same in a grid of 200. */
export const measureChangingColumns = () =>
  measureClicksInLargeGrid(['Larger thumbnails', 'Smaller thumbnails'])

/**
 * Clicks the buttons in a grid of 5,000 pictures and, as the baseline, in a grid of 200. Measures both in turns, so
 * that other load on the machine affects both equally.
 */
async function measureClicksInLargeGrid(buttons: string[]): Promise<Comparison> {
  const [many, few] = await Promise.all([openSamplesPage({ tiles: 5000 }), openSamplesPage({ tiles: 200 })])
  const measureClicks = async ({ page }: typeof many) => {
    let time = 0
    for (const button of buttons) {
      time += await page.evaluate(measureClick, button)
      await page.waitForTimeout(300)
    }
    return time
  }
  try {
    await Promise.all([many, few].map(({ showTile }) => showTile('tile-60')))
    const rounds: Comparison[] = []
    for (let round = -5; round < 20; round++) {
      const times = { ours: await measureClicks(many), baseline: await measureClicks(few) }
      if (round >= 0) rounds.push(times)
    }
    return medianRound(rounds)
  } finally {
    await Promise.all([many.close(), few.close()])
  }
}

/**
 * Clicks a button and returns the time until everything on the page has its new position. Runs in the browser, so it
 * can't use other functions or variables of this file.
 */
async function measureClick(name: string): Promise<number> {
  const buttons = [...document.querySelectorAll('button')]
  const button = buttons.find(({ ariaLabel, textContent }) => [ariaLabel, textContent].includes(name))!
  const start = performance.now()
  button.click()
  // React renders the changes in a microtask after the click. This line waits for that microtask.
  await null
  void document.body.offsetHeight
  return performance.now() - start
}

/**
 * Counts the tiles that React renders again while ten pictures finish loading, the user selects four pictures one after
 * the other, and two pictures are added to a collection. Baseline: two tiles for each selection, because another tile
 * is deselected, and one tile for each picture that is added.
 */
export async function countRerenderedArtTiles(): Promise<Comparison> {
  const { page, account, end } = await openOrvella({ tvs: [] })
  const countRerendered = (event: () => unknown) => countRerenderedElements(page, '[data-zoom-item]', event)
  try {
    await page.setViewportSize({ width: 1400, height: 900 })
    await page.addInitScript(renderTrackerScript)
    await signInThroughStorage(page, account.origin)
    await page.reload()
    await search(page, 'sea')
    const tile = (place: number) => page.locator('[data-zoom-item]').nth(place)

    let rerendered = await countRerendered(() =>
      page.evaluate(() => {
        const pictures = [...document.querySelectorAll('[data-zoom-item] img')].slice(0, 10)
        for (const picture of pictures) picture.dispatchEvent(new Event('load'))
      }),
    )
    await tile(0).click()
    for (const place of [1, 2, 3, 4]) rerendered += await countRerendered(() => tile(place).click())

    await page.getByLabel('Create collection').click()
    await page.getByLabel('Name', { exact: true }).fill('By the sea')
    await page.getByRole('button', { name: 'Create', exact: true }).click()
    await page.getByRole('link', { name: 'By the sea' }).waitFor()
    await page.waitForTimeout(1000)
    for (const place of [0, 1]) {
      await tile(place).getByLabel('Add to collection').click()
      rerendered += await countRerendered(async () => {
        await page.getByRole('dialog').getByText('By the sea').click()
        await tile(place).getByLabel('Open By the sea').waitFor()
        await page.waitForTimeout(500)
      })
    }
    return { ours: rerendered, baseline: 4 * 2 + 2 }
  } finally {
    await end()
  }
}

async function search(page: Page, words: string): Promise<void> {
  await page.locator('[role="search"] input').fill(words)
  await page.keyboard.press('Enter')
  await page.locator('[data-zoom-item]').nth(8).waitFor()
  await page.waitForTimeout(1500)
}
