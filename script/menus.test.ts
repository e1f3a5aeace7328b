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

it('on a Russian keyboard, shortcuts work although their keys have no Latin letters', async () => {
  const { page } = orvella
  await page.getByLabel('Go to home').waitFor()
  await page.evaluate(() => hostBridge.menu.onQuickUpload(() => (document.title += ' by Russian key')))
  const browser = await page.context().newCDPSession(page)
  const pressCtrlWith = (key: string, code: string) =>
    browser.send('Input.dispatchKeyEvent', {
      type: 'rawKeyDown',
      modifiers: 2,
      key,
      code,
      windowsVirtualKeyCode: code.charCodeAt(3),
    })
  await pressCtrlWith('л', 'KeyK')
  const search = page.getByRole('combobox', { name: /^Search art/ })
  await eventually(async () =>
    expect(await search.evaluate((box) => box === document.activeElement)).toBe(true),
  )
  await pressCtrlWith('г', 'KeyU')
  await eventually(async () => expect(await page.title()).toMatch(/ by Russian key$/))
  await page.getByText('Select Images').waitFor()
  await page.keyboard.press('Escape')
})

it('Escape cancels a Japanese word that is being typed, and not the dialog around it', async () => {
  const { page } = orvella
  await page.getByRole('button', { name: /^Add a TV/ }).click()
  const dialog = page.getByRole('dialog', { name: 'Add TV' })
  await dialog.getByText('Manual IP').click()
  const field = dialog.getByRole('textbox')
  await field.click()
  const browser = await page.context().newCDPSession(page)
  await browser.send('Input.imeSetComposition', { text: 'いえ', selectionStart: 2, selectionEnd: 2 })
  await page.keyboard.press('Escape')
  await browser.send('Input.imeSetComposition', { text: '', selectionStart: 0, selectionEnd: 0 })
  // If Escape had closed the dialog, the text field would have lost the focus.
  expect(await field.evaluate((element) => element === document.activeElement)).toBe(true)
  await page.keyboard.press('Escape')
  await eventually(async () => expect(await dialog.count()).toBe(0))
})
