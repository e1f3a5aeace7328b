import { readFileSync, rmSync } from 'node:fs'
import { mkdtemp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright-core'
import type { Browser, Page } from 'playwright-core'
import { stepTimeoutMs } from '../../script/stepTimeout'
import type { PageHandlers, WindowOptions } from '../desktop'
import { ChromiumDesktop } from './desktop'
import type { ChromiumOptions } from './desktop'

export const plainWindow: WindowOptions = {
  page: '/',
  title: 'Orvella',
  width: 1000,
  height: 700,
  resizable: true,
  maximizable: true,
  show: true,
  backgroundColor: '#1a1f28',
}

/** A simple host for tests. It sends each message back to the page, and serves every file. */
const plainHandlers: PageHandlers = {
  onFrame: (page, frame) => page.send(frame),
  onSynchronousRequest: (_window, text) => text,
  onOutsideAddress: () => {},
  onLocalFile: (path, serve) => serve(path),
  pageValues: () => ({}),
}

/** Creates a `ChromiumDesktop` for a test, with its own folders and with invisible windows. */
export async function openTestDesktop(
  html: string,
  options: Partial<ChromiumOptions> & { pageHandlers?: Partial<PageHandlers> } = {},
) {
  const folder = options.userData ?? (await mkdtemp(join(tmpdir(), 'chromium-desktop-')))
  const ended = { code: null as number | null }
  const desktop = new ChromiumDesktop({
    version: '1.0.80',
    app: fileURLToPath(new URL('../../dist', import.meta.url)),
    source: {
      html: async () => html,
      serve: async (_request, response) => void response.writeHead(404).end(),
    },
    userData: folder,
    home: folder,
    loopbackOnly: true,
    devToolsPort: 0,
    display: 'headless',
    endProcess: (code) => (ended.code = code),
    ...options,
  })
  const isOnly = await desktop.requestSingleInstance(['--first'])
  if (isOnly) await desktop.whenReady()
  desktop.setPageHandlers({ ...plainHandlers, ...options.pageHandlers })
  return {
    desktop,
    folder,
    isOnly,
    ended,
    async end() {
      desktop.exit(0)
      while (ended.code === null) await new Promise((resolve) => setTimeout(resolve, 10))
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

export function devToolsAddress(userData: string, profile = 'window'): string {
  const [port] = readFileSync(join(userData, profile, 'DevToolsActivePort'), 'utf8').split('\n')
  return `http://127.0.0.1:${port}`
}

/** Connects Playwright to the window that the desktop has opened, or to the separate window for dialogs. */
export async function connectPlaywright(
  userData: string,
  profile?: 'questions',
): Promise<{ browser: Browser; page: Page }> {
  for (let answerMs = 3000; ; answerMs *= 2) {
    const browser = await chromium.connectOverCDP(devToolsAddress(userData, profile), {
      timeout: stepTimeoutMs,
    })
    const pages = browser.contexts().flatMap((context) => context.pages())
    const page = pages.find((candidate) => !candidate.url().includes('/enter/'))
    // If Playwright connects while the window is loading its page, it never finds that page, and has to connect again.
    if (page && (await Promise.race([page.evaluate('true').catch(() => false), wait(answerMs)]))) {
      page.context().setDefaultTimeout(stepTimeoutMs)
      return { browser, page }
    }
    await browser.close()
    await wait(50)
  }
}

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))
