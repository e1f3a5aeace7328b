import { spawnSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { HostBridge } from '../shared/bridge'
import { eventually } from './eventually'
import { openOrvella } from './openOrvella'
import { stepTimeoutMs } from './stepTimeout'

declare const hostBridge: HostBridge

let orvella: Awaited<ReturnType<typeof openOrvella>>
beforeAll(async () => {
  orvella = await openOrvella()
})
afterAll(() => orvella.end())

it('the window can send requests to the host, and gets its events', async () => {
  const { page, host } = orvella
  expect(await page.evaluate(async () => (await hostBridge.settings.get()).tv.selectedTVs)).toEqual([])
  await page.evaluate(() => {
    hostBridge.tvTracking.onChange(({ updatedAt }) => (document.title = `changed ${updatedAt}`))
  })
  host.pushes.toMainOrOnboardingWindow('tvTracking.onChange', { updatedAt: 7 })
  await eventually(async () => expect(await page.title()).toBe('changed 7'))
})

it('the error of a failed request contains its name and the reason', async () => {
  const failure = await orvella.page.evaluate(() =>
    hostBridge.shell.showItemInFolder('relative').catch((error: Error) => error.message),
  )
  expect(failure).toBe("Error invoking remote method 'shell.showItemInFolder': Error: Invalid file path")
})

it('the host saves bytes of the page unchanged, and serves their file as a picture', async () => {
  const { page, folder } = orvella
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="3" height="2"></svg>'
  const path = await page.evaluate(
    (text) => hostBridge.file.writeTempFromBytes('a.svg', new TextEncoder().encode(text)),
    svg,
  )
  const width = (file: string) =>
    page.evaluate(
      async (address) => {
        const image = new Image()
        image.src = address
        await image.decode().catch(() => {})
        return image.naturalWidth
      },
      `/local-file/${encodeURIComponent(file)}`,
    )
  expect(await width(path)).toBe(3)
  expect(await width(join(folder, 'missing.svg'))).toBe(0)
  await page.evaluate((temp) => hostBridge.file.deleteTemp(temp), path)
})

// A CSS rule that ends with a part such as "> *" after ":has()" would make the browser do this. Imports of many photos
// would then be slow.
it('a new element does not make the browser compute the styles of all other elements again', async () => {
  const { page } = orvella
  const browser = page.context().browser()!
  await browser.startTracing(page, {
    categories: ['disabled-by-default-devtools.timeline', 'devtools.timeline'],
  })
  await page.evaluate(() => {
    const list = document.createElement('div')
    list.innerHTML = '<i></i>'.repeat(5000)
    document.body.append(list)
    for (let added = 0; added < 3; added++) {
      void list.offsetHeight
      list.append(document.createElement('b'))
    }
    void list.offsetHeight
    list.remove()
  })
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as {
    traceEvents: { args: { elementCount?: number } }[]
  }
  expect(traceEvents.filter(({ args }) => Number(args.elementCount) >= 5000)).toHaveLength(1)
})

it('with a contrast theme of Windows, the user still sees which option is chosen', async () => {
  const { page } = orvella
  await page.emulateMedia({ forcedColors: 'active' })
  await page.getByLabel('Settings', { exact: true }).click()
  const chosen = page.getByRole('radio', { name: 'Landscape' })
  const [option, others] = await chosen.evaluate((input) =>
    [input.closest('label')!, input.closest('[role="radiogroup"]')!].map(
      (element) => getComputedStyle(element).backgroundColor,
    ),
  )
  expect(option).not.toBe(others)
  await page.emulateMedia({ forcedColors: null })
})

it('the host keeps running when its window is closed, and can show the window again', async () => {
  const { page, host } = orvella
  await page.close()
  const window = host.windows.mainWindow!
  await eventually(() => expect(window.visible).toBe(false))
  await eventually(() => expect(window.page).not.toBeNull())
  window.show()
  await eventually(() => expect(window.page).toBeNull())
  await eventually(() => expect(window.loaded).toBe(true))
  const back = await orvella.nextPage()
  expect(await back.evaluate(async () => (await hostBridge.settings.get()).tv.selectedTVs)).toEqual([])
})

it('a start fails with a message if the data folder cannot be created', () => {
  const file = join(orvella.folder, 'a-file')
  writeFileSync(file, '')
  const program = fileURLToPath(new URL('../dist/orvella.js', import.meta.url))
  const { DISPLAY: _, WAYLAND_DISPLAY: __, ...env } = process.env
  const { stderr, status } = spawnSync(process.execPath, [program], {
    env: { ...env, ORVELLA_DATA: join(file, 'data') },
    encoding: 'utf8',
    timeout: stepTimeoutMs,
  })
  expect(stderr).toContain("Orvella couldn't start")
  expect(status).not.toBe(0)
})
