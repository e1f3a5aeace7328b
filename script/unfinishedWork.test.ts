import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { eventually } from './eventually'
import { openOrvella } from './openOrvella'
import { addTvsAndSignIn, dropFiles } from './userSteps'

const pictures = mkdtempSync(join(tmpdir(), 'pictures-'))
let orvella: Awaited<ReturnType<typeof openOrvella>>
/** The window's current page. `reopen` returns a new one. */
let page: Page
beforeAll(async () => {
  orvella = await openOrvella({ tvs: ['Salon', 'Hallway'].map((name) => ({ name, person: 'allows' })) })
  await addTvsAndSignIn(orvella)
  page = orvella.page
})
afterAll(async () => {
  await orvella.end()
  rmSync(pictures, { recursive: true })
})

async function createPhoto(hue: number): Promise<string> {
  const path = join(pictures, `${hue}.jpg`)
  const background = `hsl(${hue}, 70%, 50%)`
  await sharp({ create: { width: 1920, height: 1080, channels: 3, background } }).toFile(path)
  return path
}

/**
 * Closes the window and opens it again. If `endsPage` is true, the window's page ends in between, as it does an hour
 * after the window was closed.
 */
async function reopen(page: Page, { endsPage }: { endsPage: boolean }): Promise<Page> {
  const window = orvella.host.windows.mainWindow!
  await page.close()
  await eventually(() => expect([window.visible, window.page !== null]).toEqual([false, true]))
  if (!endsPage) window.show()
  // Waits until the hidden page has ended. Without this wait, `loaded` could still be true because of that page.
  await eventually(() => {
    if (endsPage) window.unloadPageIfHidden()
    expect(window.page).toBeNull()
  })
  window.show()
  await eventually(() => expect(window.loaded).toBe(true))
  const again = await orvella.nextPage()
  await again.getByLabel('Go to home').waitFor()
  return again
}

it('half a scene, collage and automation, and the art for a wall, are still there after the window was closed', async () => {
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  const template = () => page.getByRole('button', { name: 'Two Up', exact: true })

  await button('Create wall').click()
  for (const tv of ['Salon', 'Hallway'])
    await page.getByRole('switch', { name: `${tv} on this wall` }).click()
  await page.getByRole('link', { name: 'Popular' }).click()
  await page.locator('.main-content [data-id]').first().click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Send to…' }).click()
  await button(/Whole wall/).click()
  await page.getByRole('radio', { name: /One TV/ }).check({ force: true })
  await page.getByLabel('Art for this wall').locator('[draggable=true]').click()
  await page.getByRole('button', { name: 'Hallway', exact: true }).press('Enter')
  await button('Send to 1 TV').waitFor()

  await page.getByRole('link', { name: 'Scenes' }).click()
  await button('New scene').first().click()
  await page.getByLabel('Scene name').fill('Quiet evening')
  await dropFiles(page, await Promise.all([0, 90, 180].map(createPhoto)))
  await button(/^Collage/).click()
  await template().click()
  await page.getByRole('link', { name: 'Automations' }).click()
  await button('Create Automation').first().click()
  await page.getByPlaceholder('Enter a title...').fill('Cancelled')
  await page.keyboard.press('Escape')
  await button('Discard').click()
  await button('Create Automation').first().click()
  await page.getByPlaceholder('Enter a title...').fill('Every morning')

  page = await reopen(page, { endsPage: false })
  expect(await page.getByPlaceholder('Enter a title...').inputValue()).toBe('Every morning')
  await page.keyboard.press('Escape')
  await button('Discard').click()
  page = await reopen(page, { endsPage: true })
  await button('Create Automation').first().waitFor()
  expect(await page.getByRole('dialog').count()).toBe(0)
  await button('Go back').click()
  await eventually(async () => expect(await template().getAttribute('aria-pressed')).toBe('true'))
  await button('Go back').click()
  expect(await page.getByLabel('Scene name').inputValue()).toBe('Quiet evening')
  await page.getByRole('link', { name: 'Wall', exact: true }).click()
  await button('Send to 1 TV').waitFor()
})

it('photos that are being imported are still there after the window was closed, with the crops that the user has chosen', async () => {
  const button = (name: string | RegExp) => page.getByRole('dialog').last().getByRole('button', { name })
  await page.getByLabel('Go to home').click()
  await dropFiles(page, await Promise.all([30, 60].map(createPhoto)))
  await button('Adjust 30.jpg').click()
  await page.getByText('Square', { exact: true }).click()
  await button('Done').click()
  const waitUntilAdjusted = () => page.getByText('1 adjusted').waitFor()
  await waitUntilAdjusted()

  page = await reopen(page, { endsPage: true })
  await waitUntilAdjusted()
  await button('Adjust 60.jpg').waitFor()
  await button('Close').click()
  await button('Discard').click()
  page = await reopen(page, { endsPage: true })
  expect(await page.getByRole('dialog').count()).toBe(0)
})
