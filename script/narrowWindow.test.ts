import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openOrvella } from './openOrvella'
import { addTvsAndSignIn, dropFiles, waitForPicturesAndTransitions } from './userSteps'

let orvella: Awaited<ReturnType<typeof openOrvella>>
beforeAll(async () => {
  orvella = await openOrvella({
    tvs: [
      { name: 'Salon', person: 'allows' },
      { name: 'Hallway', person: 'allows' },
    ],
  })
  await addTvsAndSignIn(orvella)
})
afterAll(() => orvella.end())

const press = (name: string) => orvella.page.getByRole('button', { name, exact: true }).click()

/**
 * The screens to check, each with the steps that lead to it from the previous one. The steps run in a wide window, and
 * end when the screen is complete.
 */
const screens: Record<string, () => Promise<unknown>> = {
  async 'a long message'() {
    orvella.host.userMessages.tell('The TV in the salon has restarted three times since yesterday evening.')
    await orvella.page.getByText('The TV in the salon').waitFor()
  },
  async 'the settings'() {
    await orvella.page.getByLabel('Settings', { exact: true }).click()
    await orvella.page.getByRole('heading', { name: 'Support' }).waitFor()
  },
  async automations() {
    await orvella.page.getByRole('link', { name: 'Automations' }).click()
    await press('Create Automation')
    await orvella.page.keyboard.type('Slideshow in the evening')
    for (const name of ['Slideshow', 'Next Step', 'Salon', 'Next Step', 'Create Automation'])
      await orvella.page.getByRole('dialog').getByRole('button', { name, exact: true }).click()
    await orvella.page.getByRole('article').waitFor()
  },
  async 'a wall without TVs'() {
    await press('Create wall')
    await orvella.page.getByText('Pick the TVs on this wall').waitFor()
  },
  async 'a wall without art'() {
    await orvella.page.getByRole('switch', { name: 'Salon on this wall' }).click()
    await press('Done')
    await orvella.page.getByText('To hang art here').waitFor()
  },
  async 'the import of photos'() {
    const { page, folder } = orvella
    await page.getByLabel('Create collection', { exact: true }).click()
    await page.getByRole('dialog').getByRole('textbox').first().fill('Summer holidays by the sea')
    await page.keyboard.press('Enter')
    await page.getByRole('link', { name: 'Summer holidays' }).waitFor()
    const photo = join(folder, 'beach.jpg')
    await sharp({ create: { width: 3000, height: 2000, channels: 3, background: 'teal' } }).toFile(photo)
    await dropFiles(page, [photo])
    await page.getByLabel('Collection', { exact: true }).waitFor()
  },
  async 'the crop of a photo'() {
    await press('Adjust beach.jpg')
    await orvella.page.getByText('Square', { exact: true }).click()
    await orvella.page.getByRole('dialog').getByLabel('Zoom out').waitFor()
  },
}

/** Lists what a user can't read or reach: everything beyond the window's edges, and texts that are squeezed. */
function findFaults(): string[] {
  const faults: string[] = []
  const isOutside = ({ left, right, width }: DOMRect) => width > 0 && (left < 0 || right > innerWidth)
  const main = document.querySelector('main')!
  if (main.scrollWidth > main.clientWidth) faults.push('The screen scrolls sideways')

  const root = [...document.querySelectorAll('[role=dialog]')].at(-1) ?? document.body
  const isVisible = (element: Element) => element.checkVisibility({ opacityProperty: true })
  for (const control of root.querySelectorAll('button, input, select')) {
    const name = control.ariaLabel ?? control.textContent
    if (isVisible(control) && isOutside(control.getBoundingClientRect())) faults.push(`${name} is outside`)
  }
  for (const field of root.querySelectorAll('select, [type=email]')) {
    const { paddingLeft, paddingRight } = getComputedStyle(field)
    const room = field.clientWidth - parseFloat(paddingLeft) - parseFloat(paddingRight)
    if (room < 60) faults.push(`${field.ariaLabel ?? field.tagName} has no room for its text`)
  }
  for (const heading of root.querySelectorAll('h1')) {
    if (heading.scrollWidth > heading.clientWidth) faults.push(`${heading.textContent} is cut off`)
  }

  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    const element = text.parentElement!
    // Long names may be shortened.
    if (!isVisible(element) || getComputedStyle(element).textOverflow === 'ellipsis') continue
    for (const { 0: word, index } of text.textContent!.matchAll(/\p{L}+/gu)) {
      const range = document.createRange()
      range.setStart(text, index)
      range.setEnd(text, index + word.length)
      const lines = [...range.getClientRects()]
      if (new Set(lines.map(({ top }) => top)).size > 1) faults.push(`The word ${word} is broken`)
      if (lines.some(isOutside)) faults.push(`The word ${word} is outside`)
    }
  }
  return faults
}

it('if the window fills half of a zoomed laptop screen, everything is inside it and can be read', async () => {
  const { page } = orvella
  const faults: Record<string, string[]> = {}
  for (const [screen, open] of Object.entries(screens)) {
    await page.setViewportSize({ width: 1280, height: 720 })
    await open()
    await page.setViewportSize({ width: 546, height: 650 })
    await waitForPicturesAndTransitions(page)
    const found = await page.evaluate(findFaults)
    if (found.length > 0) faults[screen] = found
  }
  expect(faults).toEqual({})
})

it('while photos are sent, the last mats beside the art of a TV can be scrolled above the progress card', async () => {
  const { page, home } = orvella
  // Makes the send last longer than this test, so that its progress card stays visible.
  for (const { behaviour } of home.tvs) behaviour.confirmAfterMs = 60_000
  await page.setViewportSize({ width: 1366, height: 650 })
  await press('Cancel')
  await press('Send')
  await page.getByText('Sending to').waitFor()
  await page.getByRole('link', { name: 'Hallway' }).click()
  await page.locator('[data-content-id]').first().click()
  await page.getByRole('button', { name: 'Squares' }).click({ trial: true })
})
