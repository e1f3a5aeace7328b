import { afterAll, beforeAll, expect, it } from 'vitest'
import { openOrvella } from './openOrvella'
import { waitForPicturesAndTransitions } from './userSteps'

let orvella: Awaited<ReturnType<typeof openOrvella>>
beforeAll(async () => {
  orvella = await openOrvella({ isOnboarded: false, tvs: [{}, {}] })
})
afterAll(() => orvella.end())

it('in the small window of the first steps, a user who has zoomed it to 150 % can still click the buttons', async () => {
  const { page } = orvella
  // Turns off the animation between two steps, because nothing can be clicked during it.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await page.setViewportSize({ width: 347, height: 300 })
  for (const title of ['Welcome!', 'TV Orientation', 'Download Location']) {
    await page.getByRole('heading', { name: title }).waitFor()
    await waitForPicturesAndTransitions(page)
    const next = page.getByRole('button', { name: 'Continue' })
    const isFree = await next.evaluate((button) => {
      const { x, y, width, height } = button.getBoundingClientRect()
      return button.contains(document.elementFromPoint(x + width / 2, y + height / 2))
    })
    expect([title, isFree]).toEqual([title, true])
    await next.click()
  }
  await page.emulateMedia({ reducedMotion: null })
  await page.setViewportSize({ width: 520, height: 480 })
  await page.reload()
})

it('a new user can add TVs and open the settings with the keyboard alone', async () => {
  const { page, nextPage } = orvella
  const press = (key: string) => page.keyboard.press(key)
  const waitForHeading = (name: string) => page.getByRole('heading', { name }).waitFor()
  const focused = () =>
    page.evaluate(() => {
      const element = document.activeElement
      return element?.getAttribute('aria-label') ?? element?.textContent ?? ''
    })
  const tabTo = async (name: string) => {
    for (let i = 0; i < 40 && (await focused()) !== name; i++) await press('Tab')
    expect(await focused()).toBe(name)
  }

  await waitForHeading('Welcome!')
  await press('Enter')
  await waitForHeading('TV Orientation')
  await page.getByRole('radio', { name: 'Landscape' }).focus()
  await press('ArrowRight')
  await tabTo('Continue')
  await press('Enter')
  await waitForHeading('Download Location')
  await page.getByText('~/Downloads').waitFor()
  await tabTo('Continue')
  await press('Enter')
  await waitForHeading('Add Your First TV')
  await tabTo('Scan Network')
  await press('Enter')
  for (const [found, name] of [
    ['Living Room', 'Salon'],
    ['Bedroom', 'Upstairs'],
  ]) {
    await page.getByRole('button', { name: `Add ${found}` }).waitFor()
    await tabTo(`Add ${found}`)
    await press('Enter')
    await waitForHeading('Name Your TV')
    await page.keyboard.type(name!)
    await press('Enter')
  }
  await tabTo('Continue')
  await press('Enter')
  await waitForHeading('Sign In')
  await tabTo('Skip')
  await press('Enter')
  await page.getByText('2 TVs — Salon, Upstairs').waitFor()
  await tabTo('Get Started')
  const closed = page.waitForEvent('close')
  await press('Enter')
  await closed

  const main = await nextPage()
  await main.getByRole('link', { name: 'Salon' }).waitFor()
  await main.getByRole('link', { name: 'Settings' }).focus()
  await main.keyboard.press('Space')
  await main.getByRole('heading', { name: 'Settings' }).waitFor()
  await main.getByRole('radio', { name: 'Portrait', checked: true }).waitFor()
})
