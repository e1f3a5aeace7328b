import { chromium } from 'playwright-core'
import type { BrowserContextOptions } from 'playwright-core'
import { findBrowser } from '../platform/chromium/browser/findBrowser'
import { stepTimeoutMs } from './stepTimeout'

/** Playwright's options for starting the installed browser without a visible window. */
export const headlessBrowserOptions = (...flags: string[]) => ({
  executablePath: findBrowser()!,
  // The browser's sandbox doesn't work for root.
  args: process.getuid?.() === 0 ? ['--no-sandbox', ...flags] : flags,
  timeout: stepTimeoutMs,
})

/** Starts an invisible browser for a test or a measurement. Orvella doesn't control this browser. */
export async function launchBrowser(flags: string[] = [], options: BrowserContextOptions = {}) {
  const browser = await chromium.launch(headlessBrowserOptions(...flags))
  const context = await browser.newContext(options)
  context.setDefaultTimeout(stepTimeoutMs)
  return { context, close: () => browser.close() }
}
