import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build, preview } from 'vite'
import { launchBrowser } from '../script/launchBrowser'

/**
 * Builds the page in `ui/samples/`, and opens it in a real browser. Each picture has a single colour, so that drawing
 * the pictures takes hardly any time.
 */
export async function openSamplesPage({ tiles = 200, width = 1400, height = 900, columns = 5 } = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'orvella-samples-'))
  const samples = {
    configFile: 'vite.config.ts',
    logLevel: 'error',
    build: { outDir: folder, rollupOptions: { input: 'ui/samples/index.html' } },
    preview: { host: '127.0.0.1', port: 0 },
  } as const
  await build(samples)
  const [server, browser] = await Promise.all([
    preview(samples),
    launchBrowser([], { viewport: { width, height } }),
  ])
  const page = await browser.context.newPage()
  const works = Array.from({ length: 40 }, (_, id) => ({
    id,
    title: `Work ${id}`,
    width: 10 + (id % 7),
    height: 10,
  }))
  await page.route('**/works', (route) => route.fulfill({ json: works }))
  await page.route('**/works/*.jpg*', (route) => {
    const id = Number(/(\d+)\.jpg/.exec(route.request().url())?.[1])
    const { width, height } = works[id]!
    const style = `background: hsl(${(id * 47) % 360} 40% 50%)`
    return route.fulfill({
      contentType: 'image/svg+xml',
      body: `<svg xmlns="http://www.w3.org/2000/svg" width="${width * 40}" height="${height * 40}" style="${style}"/>`,
    })
  })
  await page.addInitScript((columns) => localStorage.setItem('artGrid.columns', String(columns)), columns)
  await page.goto(`${server.resolvedUrls!.local[0]}samples/?tiles=${tiles}`)
  await page.locator('[data-zoom-grid]').evaluate((grid) => grid.scrollIntoView())
  await page.waitForSelector('[data-zoom-item]')
  return {
    page,
    /** Scrolls until a tile is visible. The grid contains only the tiles in or near the visible area. */
    showTile: (id: string) =>
      page.evaluate(async (selector) => {
        const area = document.querySelector('.main-content')!
        const grid = document.querySelector('[data-zoom-grid]')!
        const isAtEnd = () => area.scrollTop + area.clientHeight >= area.scrollHeight - 1
        let isBegun = false
        while (!document.querySelector(selector)) {
          // On a busy machine, the grid may draw a part of the list only after that part has been scrolled away. So the
          // search begins again if it reaches the end.
          if (isBegun && !isAtEnd()) area.scrollTop += area.clientHeight
          else grid.scrollIntoView()
          isBegun = true
          await new Promise(requestAnimationFrame)
        }
        document.querySelector(selector)!.scrollIntoView({ block: 'center' })
      }, `[data-id="${id}"]`),
    async close() {
      await browser.close()
      await server.close()
      await rm(folder, { recursive: true, force: true })
    },
  }
}
