import { chromium, type Page } from 'playwright-core'
import { findBrowser } from '../platform/chromium/findBrowser'
import { openOrvella } from '../script/openOrvella'
import type { Comparison } from './compare'

const words = ['sea', 'hills', 'woods', 'flowers']

/** From Enter in the search box to twelve pictures. The least is a page that asks one source and shows them. */
export async function firstFoundPictures(): Promise<Comparison> {
  const { page, account, end } = await openOrvella()
  // As long as a quick source takes. Nobody has one that takes no time.
  account.behaviour.searchTakesMs = [200, 200]
  const browser = await chromium.launch({
    executablePath: findBrowser()!,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  })
  try {
    await page.setViewportSize({ width: 1400, height: 900 })
    const bare = await browser.newPage({ viewport: { width: 1400, height: 900 } })
    // Another origin, as the window has one: its browser asks the server first whether it may.
    await bare.goto(account.origin.replace('127.0.0.1', 'localhost'))
    for (const one of [page, bare]) await withoutCache(one)

    const sums = { oursMs: 0, leastMs: 0 }
    for (let round = -words.length; round < 5 * words.length; round++) {
      const word = words.at(round % words.length)!
      const ours = await page.evaluate(searchInWindow, word)
      const least = await bare.evaluate(searchBarely, [account.origin, word] as const)
      // The first time, the pictures have to be painted.
      if (round < 0) continue
      sums.oursMs += ours
      sums.leastMs += least
    }
    return sums
  } finally {
    await browser.close()
    await end()
  }
}

async function withoutCache(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page)
  await session.send('Network.enable')
  await session.send('Network.setCacheDisabled', { cacheDisabled: true })
}

/** In the page. */
async function searchInWindow(word: string): Promise<number> {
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
  const twelve = new Promise((resolve) => {
    const look = () => found().length >= 12 && resolve(document.removeEventListener('load', look, true))
    document.addEventListener('load', look, true)
  })
  box.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  await twelve
  await new Promise(requestAnimationFrame)
  return performance.now() - start
}

/** In the page. */
async function searchBarely([server, word]: readonly [string, string]): Promise<number> {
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
