import { afterAll, beforeAll, expect, it } from 'vitest'
import { sampleCollections } from '../simulators/account/sampleCollections'
import { eventually } from './eventually'
import { guest, openOrvella } from './openOrvella'
import { addTvsAndSignIn } from './userSteps'

let orvella: Awaited<ReturnType<typeof openOrvella>>
beforeAll(async () => {
  orvella = await openOrvella({
    tvs: [
      { name: 'Salon', person: 'allows', pieces: 2, confirmAfterMs: 4000 },
      { name: 'Hallway', person: 'allows', pieces: 2 },
    ],
  })
  const [walls] = sampleCollections(orvella.account.origin)
  orvella.account.person(guest.email).collections.push(walls!)
  await addTvsAndSignIn(orvella)
})
afterAll(() => orvella.end())

const waitForText = (text: string) => orvella.page.getByText(text).first().waitFor()
const button = (name: string) => orvella.page.locator('main').getByRole('button', { name, exact: true })
const openCollection = () => orvella.page.getByRole('link', { name: 'On Our Walls' }).click()
const sent = () => orvella.home.tvs.map(({ gallery }) => gallery.pieces.filter(({ work }) => !work).length)

it('a stopped sync resumes where it was, also after a restart', async () => {
  await openCollection()
  await button('Sync Full Collection').click()
  await orvella.page
    .getByRole('dialog')
    .getByRole('button', { name: /^Add to TV/ })
    .click()
  await eventually(() => expect(sent()[0]).toBeGreaterThan(1))
  await orvella.page.getByLabel('Stop sync').click()
  await orvella.page.getByRole('dialog').getByRole('button', { name: 'Stop Sync', exact: true }).click()
  await button('Resume Sync').click()
  await waitForText('Syncing to Salon')
  const before = sent()[0]!
  await eventually(() => expect(sent()[0]).toBeGreaterThan(before))

  await orvella.restart()
  await waitForText('Stopped')
  expect(sent()[0]).toBeLessThan(12)
  // The window now shows another TV. The sync must continue on the TV on which it started.
  await orvella.page.getByRole('link', { name: 'Hallway' }).click()
  await waitForText('Current')
  // The test made this TV slow only to interrupt the sync.
  orvella.home.tvs[0]!.behaviour.confirmAfterMs = 0
  await orvella.page.getByRole('button', { name: 'Resume Sync' }).click()
  await eventually(() => expect(sent()).toEqual([12, 0]))
})
