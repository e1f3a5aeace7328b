import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { eventually } from './eventually'
import { guest, openOrvella } from './openOrvella'
import { addTvsAndSignIn } from './userSteps'

let orvella: Awaited<ReturnType<typeof openOrvella>>
beforeAll(async () => {
  orvella = await openOrvella({
    tvs: [
      { name: 'Salon', person: 'allows', kind: 'frame-2022', pieces: 2 },
      { name: 'Hallway', person: 'allows', kind: 'frame-2022', pieces: 2 },
    ],
  })
  await addTvsAndSignIn(orvella)
  const { state } = orvella.account
  const sea = state.people.flatMap(({ collections }) => collections).find(({ name }) => /Salt/.test(name))!
  const images = sea.images.slice(0, 3)
  orvella.account.person(guest.email).collections = [{ ...sea, id: randomUUID(), name: 'Sea', images }]
  await orvella.page.reload()
  await orvella.page.getByRole('link', { name: 'Automations' }).click()
})
afterAll(() => orvella.end())

const press = (name: string) => orvella.page.getByRole('button', { name, exact: true }).click()
const pressInDialog = (name: string | RegExp) =>
  orvella.page.getByRole('dialog').getByRole('button', { name }).click()

it('an automation needs a name and a date, and a double click does not create it by accident', async () => {
  const { page } = orvella
  const dialog = page.getByRole('dialog')
  await press('Create Automation')
  await pressInDialog('Specific Artwork')
  await pressInDialog(/Sea/)
  // The small pictures must show their names, because similar pictures are hard to tell apart.
  const [picture] = orvella.account.person(guest.email).collections[0]!.images
  await dialog.getByText(String(picture!.image_metadata!.username)).first().waitFor()
  await page.getByPlaceholder('Enter a title...').press('Enter')
  await page.getByText('Give the automation a name').waitFor()
  await page.keyboard.type('Once')
  await pressInDialog('Brightness')
  await pressInDialog('Next Step')
  await pressInDialog('Hallway')
  await dialog.getByRole('button', { name: 'Next Step' }).dblclick()
  await pressInDialog('One Time')
  await page.locator('input[type=date]').fill('')
  await dialog.getByRole('button', { name: 'Create Automation', disabled: true }).waitFor()
  await page.keyboard.press('Escape')
  await pressInDialog('Discard')
  await eventually(async () => expect(await dialog.count()).toBe(0))
})

it('an automation shows another picture at its time, also while the window is closed', async () => {
  const { page, home, host } = orvella
  const [salon, hallway] = home.tvs as [(typeof home.tvs)[0], (typeof home.tvs)[0]]
  await press('Create Automation')
  await page.keyboard.type('Good morning')
  await pressInDialog('Random Art')
  await pressInDialog('Fair rotation')
  await pressInDialog(/Sea/)
  await pressInDialog('Next Step')
  await pressInDialog('Hallway')
  await pressInDialog('Next Step')
  await pressInDialog('Recurring')
  await pressInDialog('Daily')
  await page.locator('input[type=time]').fill('08:00')
  await page
    .getByText('Good morning will show random artwork from Sea every day at 8:00 AM on Hallway.')
    .waitFor()
  await pressInDialog('Create Automation')
  await page.getByText('Every day at 8:00 AM', { exact: true }).waitFor()

  await press('Automation actions')
  await page.getByRole('menuitem', { name: 'Pause' }).click()
  await page.getByRole('heading', { name: 'Inactive' }).waitFor()
  home.advanceClockTo('07:59')
  home.advanceClockTo('08:00')
  await press('Automation actions')
  await page.getByRole('menuitem', { name: 'Enable' }).click()
  await page.getByRole('heading', { name: 'Scheduled' }).waitFor()

  await page.close()
  await eventually(() => expect(host.windows.mainWindow!.visible).toBe(false))
  home.advanceClockTo('07:59')
  expect(hallway.gallery.pieces).toHaveLength(2)
  home.advanceClockTo('08:00')
  await eventually(() => expect(hallway.gallery.pieces).toHaveLength(3))
  await eventually(() => expect(hallway.gallery.current).toBe(hallway.gallery.pieces.at(-1)!.contentId))
  expect(salon.gallery.pieces).toHaveLength(2)
  // Waits until this run has ended. Before that, the automation can't run again.
  await eventually(async () =>
    expect(await host.scheduler.getAutomationsNewestFirst()).toMatchObject([{ lastRunStatus: 'success' }]),
  )

  // Changes the collection on the account, as the user's phone would.
  const [sea] = orvella.account.person(guest.email).collections
  const { state } = orvella.account
  const others = state.people.flatMap(({ collections }) => collections).flatMap(({ images }) => images)
  const added = others.find(({ image_id }) => !sea!.images.some((image) => image.image_id === image_id))!
  sea!.images = [added]
  // The next run must work without the window's page, which ends an hour after the window was closed, and with an
  // access token that is no longer valid.
  const window = host.windows.mainWindow!
  window.unloadPageIfHidden()
  await eventually(() => expect(window.loaded).toBe(false))
  state.secret = 'new'
  const sent = vi.spyOn(host.uploads, 'sendUnlessOnTv')
  home.advanceClockTo('07:59')
  home.advanceClockTo('08:00')
  await eventually(() => expect(hallway.gallery.pieces).toHaveLength(4))
  expect(sent.mock.calls[0]![2]).toMatchObject({ artwork: { sourceImageId: String(added.image_id) } })
})
