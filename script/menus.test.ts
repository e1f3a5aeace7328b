import { afterAll, beforeAll, expect, it } from 'vitest'
import type { HostBridge } from '../shared/bridge'
import { eventually } from './eventually'
import { openOrvella } from './openOrvella'

declare const hostBridge: HostBridge

let orvella: Awaited<ReturnType<typeof openOrvella>>
beforeAll(async () => {
  orvella = await openOrvella()
  await orvella.page.evaluate(() => {
    const fields = '<input id="from" value="Water Lilies"><input id="to">'
    document.body.insertAdjacentHTML('afterbegin', `<div style="position: fixed; z-index: 9">${fields}</div>`)
  })
})
afterAll(() => orvella.end())

it('text is cut from one field and pasted into another through the Edit menu', async () => {
  const { page } = orvella
  const choose = async (name: string) => {
    await page.getByRole('button', { name: 'Menu', exact: true }).click()
    await page.getByRole('menuitem', { name: 'Edit' }).click()
    await page.getByRole('menuitem', { name }).click()
  }
  const [from, to] = [page.locator('#from'), page.locator('#to')]
  await from.click()
  await choose('Select All')
  await choose('Cut')
  await eventually(async () => expect(await from.inputValue()).toBe(''))
  await to.click()
  await choose('Paste')
  await eventually(async () => expect(await to.inputValue()).toBe('Water Lilies'))
  await choose('Undo')
  await eventually(async () => expect(await to.inputValue()).toBe(''))
})

it("the menu's keyboard shortcuts work while the cursor is in a text field", async () => {
  const { page } = orvella
  await page.evaluate(() => {
    hostBridge.menu.onQuickUpload(() => (document.title += ' upload'))
    hostBridge.menu.onOpenSettings(() => (document.title += ' settings'))
  })
  await page.locator('#from').click()
  await page.keyboard.press('Control+,')
  // Ctrl+U comes last, because the dialog that it opens gets all further keys.
  await page.keyboard.press('Control+u')
  await eventually(async () => expect(await page.title()).toMatch(/ settings upload$/))
})

it('neither the menu nor its shortcut reloads a page that has unfinished work', async () => {
  const { page } = orvella
  await page.getByText('Select Images').waitFor()
  await page.keyboard.press('Escape')
  // The browser asks whether to leave the page, and the host must answer. Without this listener, Playwright would
  // answer first.
  page.on('dialog', () => {})
  const asked = () => page.evaluate(() => Number(document.documentElement.dataset.asked ?? 0))
  await page.evaluate(() => {
    addEventListener('beforeunload', (event) => {
      const { dataset } = document.documentElement
      dataset.asked = String(Number(dataset.asked ?? 0) + 1)
      if (Number(dataset.asked) < 3) event.preventDefault()
    })
  })
  await page.locator('#from').click()
  await page.keyboard.press('Control+r')
  await eventually(async () => expect(await asked()).toBe(1))
  await page.getByRole('button', { name: 'Menu', exact: true }).click()
  await page.getByRole('menuitem', { name: 'View' }).click()
  await page.getByRole('menuitem', { name: 'Reload' }).click()
  await eventually(async () => expect(await asked()).toBe(2))
  expect(await page.locator('#from').count()).toBe(1)
  expect(orvella.desktop.windows()[0]!.minimized).toBe(false)
  await page.keyboard.press('Control+r')
  await eventually(async () => expect(await page.locator('#from').count()).toBe(0))
})
