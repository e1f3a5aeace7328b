import { afterAll, beforeAll, expect, it } from 'vitest'
import { saltAndHashPassword, newPerson, type JsonObject } from '../simulators/account/accountState'
import { eventually } from './eventually'
import { guest, openOrvella } from './openOrvella'
import { addTvsAndSignIn, signIn } from './userSteps'

const oda = { email: 'oda@example.com', password: 'a-second-evening' }
let orvella: Awaited<ReturnType<typeof openOrvella>>
beforeAll(async () => {
  orvella = await openOrvella({ tvs: [{ name: 'Salon', person: 'allows' }] })
  await addTvsAndSignIn(orvella)
})
afterAll(() => orvella.end())

const go = (name: string) => orvella.page.getByRole('link', { name, exact: true }).click()
const press = (name: string | RegExp) =>
  orvella.page.getByRole('button', { name, exact: true }).last().click()
const choose = async (menu: string, item: string) => {
  await press(menu)
  await orvella.page.getByRole(/^Hide/.test(item) ? 'menuitemcheckbox' : 'menuitem', { name: item }).click()
}
const waitForText = (text: string) => orvella.page.getByText(text).first().waitFor()
const tiles = () => orvella.page.locator('.main-content [data-id]')
const cards = () => orvella.page.locator('.main-content li')
const firstTile = () => tiles().first().getAttribute('data-id')

async function downloadsOf(id: string): Promise<number[]> {
  const counts = ['week', 'month', 'year', 'all'].map(async (range) => {
    const answer = await fetch(
      `${orvella.account.origin}/api/downloads/popular/chart?orientation=landscape&range=${range}`,
    )
    const { images } = (await answer.json()) as { images: JsonObject[] }
    return Number(images.find(({ image_id }) => image_id === id)?.download_count)
  })
  return Promise.all(counts)
}

it('a saved picture disappears from a chart that hides downloaded art, and raises its download count', async () => {
  await go('Popular')
  await tiles().first().waitFor()
  await choose('View options', 'Hide Downloaded')
  const id = (await firstTile())!
  const before = await downloadsOf(id)
  await tiles().first().click()
  await waitForText('1 Selected')
  await orvella.page.getByRole('button', { name: 'Download', exact: true }).first().click()
  await press('Save')
  await orvella.page.getByPlaceholder('e.g., Nature Landscapes').fill('Above the Sofa')
  await press('Create')
  await eventually(async () => expect(await firstTile()).not.toBe(id))
  await orvella.page.getByText('1 Selected').waitFor({ state: 'detached' })
  await eventually(async () => expect(await downloadsOf(id)).toEqual(before.map((count) => count + 1)))

  await orvella.restart()
  await go('Popular')
  await tiles().first().waitFor()
  expect(await orvella.page.locator(`.main-content [data-id="${id}"]`).count()).toBe(0)
})

it("a collage of two selected works offers the artist's other works, too", async () => {
  await go('Artists')
  await press(/^Clémence Aubrier/)
  await tiles().nth(1).click()
  await tiles()
    .nth(2)
    .click({ modifiers: ['Control'] })
  await press('New Collage')
  const tray = orvella.page.getByRole('region', { name: 'Photos' })
  await eventually(async () => expect(await tray.locator('[aria-pressed="true"]').count()).toBe(2))
  expect(await tray.locator('[aria-pressed="false"]').count()).toBeGreaterThan(2)
})

it('a published collection can be found, unpublished, and copied by another user with its mats', async () => {
  const { page, account } = orvella
  const [own] = account.person(guest.email).collections
  const others = account.state.people.at(-1)!.collections[0]!.images.slice(0, 6)
  own!.images.push(...others.map((row, place) => ({ ...row, id: `more ${place}` })))
  const framed = own!.images[0]!
  expect(framed.variant_key).toBeTruthy()
  await page.reload()
  await go('Community')
  await cards().first().waitFor()

  await go('Above the Sofa')
  await choose('Actions', 'Publish to Community')
  await press('Publish')
  await waitForText('Published to Community')
  await go('Community')
  await eventually(async () => expect(await cards().first().innerText()).toContain('by Guest'))
  const published = account.state.people
    .flatMap(({ collections }) => collections)
    .filter(({ publishedAt }) => publishedAt)
  await eventually(async () => {
    await page.locator('.main-content').evaluate((area) => area.scrollTo(0, area.scrollHeight))
    expect(await cards().count()).toBe(published.length)
  })
  await cards().first().getByRole('button').click()
  // The community's screen shows "Saved" for a collection that the user has published, as it does for saved collections
  // of other people.
  await page.getByRole('button', { name: 'Saved', exact: true }).waitFor()
  await go('Above the Sofa')
  await choose('Actions', 'Unpublish from Community')
  await press('Unpublish')
  await waitForText('Unpublished from Community')
  await go('Community')
  await eventually(async () => expect(await cards().first().innerText()).not.toContain('by Guest'))
  await go('Above the Sofa')
  await choose('Actions', 'Publish to Community')
  await press('Publish')
  await eventually(() => expect(own!.publishedAt).toBeTruthy())

  account.state.people.push(
    newPerson(oda.email, { displayName: 'Oda', password: saltAndHashPassword(oda.password) }),
  )
  await page.getByText('Guest', { exact: true }).last().click()
  await press('Logout')
  await press('Logout')
  await signIn(page, oda)
  const save = async () => {
    await go('Community')
    await cards().filter({ hasText: 'by Guest' }).getByRole('button').click()
    await press('Save Collection')
    await page.getByRole('button', { name: 'Saved', exact: true }).waitFor()
    await page.getByRole('link', { name: 'Above the Sofa', exact: true }).waitFor()
  }
  await save()
  const copies = () => account.person(oda.email).collections
  expect(copies()[0]!.images[0]).toMatchObject({
    variant_key: framed.variant_key,
    image_metadata: framed.image_metadata,
  })

  await go('Above the Sofa')
  await choose('Actions', 'Delete Collection')
  await press(/^Delete/)
  await eventually(() => expect(copies()).toEqual([]))
  await save()
  expect(copies()).toHaveLength(1)
})
