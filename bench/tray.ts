import { chromium } from 'playwright-core'
import { showMainWindow } from '../host/desktop/applicationWindows'
import { findBrowser } from '../platform/chromium/browser/findBrowser'
import { openOrvella } from '../script/openOrvella'
import { medianRound, type Comparison } from './compareWithBaseline'
import { firstPaintTimestamp } from './start'

const OPENINGS = 5

/** The time from "Open Orvella" in the tray menu until the window is painted. Baseline: starting the same browser. */
export async function measureOpeningFromTray(): Promise<Comparison> {
  const orvella = await openOrvella()
  const window = orvella.host.windows.mainWindow!
  const nextLoad = () => new Promise<void>((resolve) => window.on('load-finished', resolve))
  const rounds: Comparison[] = []
  try {
    for (let i = 0; i < OPENINGS; i++) {
      const isHidden = nextLoad()
      window.close()
      await isHidden

      const isBack = nextLoad()
      const start = Date.now()
      showMainWindow(orvella.host)
      await isBack
      const ours = (await firstPaintTimestamp(await orvella.nextPage())) - start

      const bareStart = Date.now()
      const browser = await chromium.launch({ executablePath: findBrowser()! })
      const page = await browser.newPage()
      await page.goto('data:text/html,<h1>Empty</h1>')
      rounds.push({ ours, baseline: (await firstPaintTimestamp(page)) - bareStart })
      await browser.close()
    }
    return medianRound(rounds)
  } finally {
    await orvella.end()
  }
}
