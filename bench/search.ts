import type { Page } from 'playwright-core'
import { launchBrowser } from '../script/launchBrowser'
import { openOrvella } from '../script/openOrvella'
import type { Comparison } from './compareWithBaseline'

const words = ['sea', 'hills', 'woods', 'flowers']

/**
 * The time from Enter in the search box to the first twelve pictures. Baseline: a page that searches one source and
 * shows its pictures.
 */
export async function measureFirstFoundPictures(): Promise<Comparison> {
  const { page, account, end } = await openOrvella()
  // Each search takes 200 ms, about as long as in a fast art source in reality.
  account.behaviour.searchTakesMs = [200, 200]
  const browser = await launchBrowser([], { viewport: { width: 1400, height: 900 } })
  try {
    await page.setViewportSize({ width: 1400, height: 900 })
    const bare = await browser.context.newPage()
    await bare.goto(account.origin)
    for (const one of [page, bare]) await disableCache(one)

    const sums = { ours: 0, baseline: 0 }
    for (let round = -words.length; round < 5 * words.length; round++) {
      const word = words.at(round % words.length)!
      const ours = await page.evaluate(measureSearchInOrvella, word)
      const baseline = await bare.evaluate(measureSearchOnBarePage, [account.origin, word] as const)
      // Ignores the first search for each word, because the simulated sources must still paint the pictures that it
      // finds.
      if (round < 0) continue
      sums.ours += ours
      sums.baseline += baseline
    }
    return sums
  } finally {
    await browser.close()
    await end()
  }
}

async function disableCache(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page)
  await session.send('Network.enable')
  await session.send('Network.setCacheDisabled', { cacheDisabled: true })
}

/**
 * Searches for a word in Orvella's window, and returns the time until the first pictures are visible. Runs in the
 * browser, so it can't use other functions or variables of this file.
 */
async function measureSearchInOrvella(word: string): Promise<number> {
  const box = document.querySelector<HTMLInputElement>('[role=search] input')!
  const type = (text: string) => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(box, text)
    box.dispatchEvent(new Event('input', { bubbles: true }))
  }
  const found = () => document.querySelectorAll('[aria-label^="Results"] [data-zoom-item] img[data-state]')
  type('')
  while (found().length > 0) await new Promise(requestAnimationFrame)
  type(word)
  await new Promise((resolve) => setTimeout(resolve, 100))
  const start = performance.now()
  box.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  while (found().length < 12) await new Promise(requestAnimationFrame)
  return performance.now() - start
}

/**
 * Searches a single source and returns the time until twelve pictures are visible on an otherwise empty page. Runs in
 * the browser, so it can't use other functions or variables of this file.
 */
async function measureSearchOnBarePage([server, word]: readonly [string, string]): Promise<number> {
  document.body.replaceChildren()
  const start = performance.now()
  const headers = { 'Content-Type': 'application/json', Authorization: 'orvella-desktop' }
  const answer = await fetch(`${server}/api/wikimedia/search?query=${word}&start_row=0`, { headers })
  const { images } = (await answer.json()) as { images: { urls: { thumb: string } }[] }
  await Promise.all(
    images.slice(0, 12).map(({ urls }) => {
      const image = new Image(330)
      image.src = urls.thumb
      document.body.append(image)
      return new Promise((resolve) => (image.onload = resolve))
    }),
  )
  await new Promise(requestAnimationFrame)
  return performance.now() - start
}
