import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { assertValidAutomation } from '../host/automations/records/automationValidation'
import { fetchStepWithCurrentPictures } from '../host/automations/steps/currentPictures'
import { describeAction } from '../host/desktop/tray/trayTexts'
import type { AutomationStep } from '../shared/bridge/automations'
import { eventually } from './eventually'
import { guest, openOrvella } from './openOrvella'
import { addTvsAndSignIn } from './userSteps'

let orvella: Awaited<ReturnType<typeof openOrvella>>
beforeAll(async () => {
  const tv = { person: 'allows', kind: 'frame-2022', pieces: 2 } as const
  orvella = await openOrvella({
    tvs: [
      { ...tv, name: 'Salon' },
      { ...tv, name: 'Hallway' },
    ],
  })
  await addTvsAndSignIn(orvella)
  const { account, host, page } = orvella
  const tvKey = host.settings.current().tv.primaryTvKey!
  await host.scenes.create('Evening', [{ tvKey, tvName: 'Salon', contentId: 'MY_F0002' }])
  const collection = account.state.people.flatMap(({ collections }) => collections)[0]!
  account.person(guest.email).collections = [
    { ...collection, id: randomUUID(), images: collection.images.slice(0, 2) },
  ]
  await page.reload()
  await page.getByRole('link', { name: 'Automations' }).click()
})
afterAll(() => orvella.end())

// The window's buttons say which types of steps there are, so this also tests new types.
it('each type of step runs as the wizard suggests it, and can be edited', async () => {
  const { page } = orvella
  const cards = page.getByRole('group', { name: 'Action' }).getByRole('button')
  await page.getByRole('button', { name: 'Create Automation' }).click()
  await cards.first().waitFor()
  const titles = await cards.allInnerTexts()
  await page.keyboard.press('Escape')
  for (const title of titles) {
    await createRunAndEdit(title).catch((cause: unknown) => {
      throw new Error(`The step "${title}" doesn't work`, { cause })
    })
  }
})

async function createRunAndEdit(title: string): Promise<void> {
  const { page, host } = orvella
  const dialog = page.getByRole('dialog')
  const button = (name: string) => dialog.getByRole('button', { name, exact: true })
  const save = async (name: string) => {
    await button(name).click()
    await eventually(async () => expect(await dialog.count()).toBe(0))
    const [automation] = await host.scheduler.getAutomationsNewestFirst()
    assertValidAutomation(automation!)
    return automation!
  }

  await page.getByRole('button', { name: 'Create Automation' }).click()
  await page.keyboard.type(`My ${title}`)
  await button(title).click()
  // Some steps need a collection, a picture or a scene. This chooses the first one.
  const notChosen = dialog.locator('section:not(:has([aria-pressed=true])) [aria-pressed=false]')
  while (await button('Next Step').isDisabled()) await notChosen.first().click()
  await button('Next Step').click()
  // A scene needs no target, and some steps can't run on all TVs.
  for (const target of ['All TVs', 'Salon']) {
    if (await button('Next Step').isDisabled()) await button(target).click({ force: true })
  }
  await button('Next Step').click()
  const review = await dialog.innerText()
  const { id, action } = await save('Create Automation')
  await host.scheduler.runNow(id)
  expect(await host.scheduler.findAutomationVisibleToUser(id)).toMatchObject({
    lastRunStatus: 'success',
    lastError: null,
  })
  const name = page.getByRole('button', { name: `My ${title}`, exact: true })
  const card = page.getByRole('article').filter({ has: name })
  const texts = [review, await card.innerText(), describeAction(action)].join('\n')
  expect(texts).not.toMatch(/\b(undefined|null|NaN|true|false)\b|\[object/)

  // Each run must use the collection's current pictures instead of those that the step has stored.
  const withOldTitles = JSON.stringify(action, (key, value) => (key === 'title' ? 'Old' : value) as unknown)
  const outdated = JSON.parse(withOldTitles) as AutomationStep
  expect(await fetchStepWithCurrentPictures(host, outdated, 'manual')).toEqual(action)

  // What the user changes must still be chosen when the automation is opened again.
  const readForm = async () => [
    await dialog.locator('[aria-pressed=true]').allInnerTexts(),
    await dialog.locator('[role=switch][aria-checked=true]').count(),
    await dialog
      .locator('input')
      .evaluateAll((inputs: HTMLInputElement[]) => inputs.map(({ value, checked }) => [value, checked])),
  ]
  await name.click()
  const choices = await dialog.locator('[role=group]:has([aria-pressed=false])').all()
  for (const choice of choices.reverse()) await choice.locator('[aria-pressed=false]').first().click()
  for (const one of await dialog.getByRole('switch').all()) await one.click()
  for (const slider of await dialog.getByRole('slider').all()) await slider.press('ArrowLeft')
  const changed = await readForm()
  await dialog.getByRole('button', { name: 'Schedule' }).click()
  await save('Save Automation')
  // The window reads the changed automation again only after it has closed the wizard.
  await eventually(async () => {
    await name.click()
    const reopened = await readForm()
    await page.keyboard.press('Escape')
    expect(reopened).toEqual(changed)
  })
}
