import { chromium } from 'playwright-core'
import type { BrowserContextOptions } from 'playwright-core'
import { findBrowser } from '../platform/chromium/browser/findBrowser'
import { patienceMs } from './patience'

/** Options for an installed browser that Playwright starts without a visible window. */
export const launchOptions = (...flags: string[]) => ({
  executablePath: findBrowser()!,
  // The browser's sandbox doesn't work for root.
  args: process.getuid?.() === 0 ? ['--no-sandbox', ...flags] : flags,
  timeout: patienceMs,
})

/** Starts a browser that isn't Orvella's own window, such as the user's browser. Its pages wait as long as tests do. */
export async function launchBrowser(flags: string[] = [], options: BrowserContextOptions = {}) {
  const browser = await chromium.launch(launchOptions(...flags))
  const context = await browser.newContext(options)
  context.setDefaultTimeout(patienceMs)
  return { context, close: () => browser.close() }
}
