import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { expect, it, onTestFinished } from 'vitest'
import { headlessBrowserOptions } from '../../../script/launchBrowser'
import { browserFlags } from './browserFlags'

it("the browser shows no warning about its flags above the page, also if its user isn't root", async () => {
  const profile = mkdtempSync(join(tmpdir(), 'flags-'))
  const start = { profile, address: 'data:text/html,', headless: false, loopbackOnly: true }
  const flags = browserFlags(start, { isRoot: false, platform: 'linux' })
  const browser = await chromium.launchPersistentContext(profile, {
    ...headlessBrowserOptions(),
    // The test may run as root. The browser then only starts without its sandbox.
    args: [...flags, '--headless=new', '--no-sandbox'],
    ignoreDefaultArgs: true,
    viewport: null,
  })
  onTestFinished(() => browser.close())
  const [page] = browser.pages()
  const heightAbovePage = await page!.evaluate(() => outerHeight - innerHeight)
  // The window may have a title bar, which is lower than 40 pixels. A warning above the page would be higher.
  expect(heightAbovePage).toBeLessThan(40)
})
