import { randomUUID } from 'node:crypto'
import { guest, openOrvella } from '../script/openOrvella'
import { addTvsAndSignIn } from '../script/userSteps'
import type { Automation, AutomationAction } from '../shared/bridge/automations'
import { startPhotoServer } from './batch'
import { compareWithBaseline, type Comparison } from './compareWithBaseline'
import { saveTvs } from './saveTvs'
import { compareStartWithEmptyStore } from './start'

const ROUNDS = 9
const PANEL = { width: 3840, height: 2160 }

/**
 * The time from "Run Now" until the TV shows a picture of 24 megapixels from the web. Baseline: only asking the window
 * for the current picture, and then downloading, resizing, sending and showing it.
 */
export async function measureRunNowWithLargePicture(): Promise<Comparison> {
  const orvella = await openOrvella({ tvs: [{ name: 'Salon', person: 'allows', pieces: 0 }] })
  const server = await startPhotoServer(2 * (ROUNDS + 3))
  const { host } = orvella
  try {
    const [tv] = await saveTvs(orvella)
    await host.tvConnections.reach(tv, null)
    const connection = host.tvConnections.to(tv)

    const works = server.works()
    const automations: Automation[] = []
    const type = 'display-specific-artwork'
    for (const artwork of works.splice(0, ROUNDS + 3)) {
      const action = { type, params: { collectionId: 'c', artwork } }
      const automation = { name: 'Morning', action: action as unknown as AutomationAction }
      automations.push(await host.scheduler.createWithoutTellingAccount(automation))
    }
    return await compareWithBaseline(
      ROUNDS,
      () => host.scheduler.runNow(automations.pop()!.id),
      async () => {
        await host.mainWindowRequests.ask('rebuildSteps', {
          steps: [{ type, params: { collectionId: 'c' } }],
        })
        const original = await host.pictures.downloadOriginal(works.pop()!.urls!.full!, null)
        const file = await host.pictures.resizeToFillAndDeleteSource(original, PANEL, null)
        const { content_id } = await host.tvServices.transfers.uploadToTV(file, tv, connection)
        await connection.art.selectImage(content_id!, null, true)
      },
    )
  } finally {
    await server.close()
    await orvella.end()
  }
}

/**
 * Starting Orvella with ten automations that choose among 500 pictures each. Baseline: starting Orvella without
 * automations. Needs a display.
 */
export const measureStartWithLargeAutomations = (): Promise<Comparison> =>
  compareStartWithEmptyStore((store) => {
    const address = (size: string, id: string) => `https://images.example/${id}?${size}&fit=max&q=80&fm=jpg`
    const imagePool = Array.from({ length: 500 }, (_, i) => {
      const id = `${i}`.padStart(36, '0')
      const urls = { full: address('q=85', id), regular: address('w=1080', id), thumb: address('w=400', id) }
      const from = { collectionId: randomUUID(), collectionName: 'Above the Sofa', source: 'unsplash' }
      return { kind: 'remote', id, sourceImageId: id, remoteImageId: id, title: `Work ${i}`, ...from, urls }
    })
    const params = { collectionIds: ['c'], imagePool, repeatBehavior: 'fair-rotation' }
    const deviceSchedules = Array.from({ length: 10 }, (_, i) => ({
      id: `${i}`,
      name: `Morning ${i}`,
      storageScope: 'local',
      runType: 'recurring',
      cronExpression: `${i} 8 * * *`,
      action: { type: 'display-random-artwork', params },
    }))
    return store.atomicWrite('schedulerState', { deviceSchedules, users: {} })
  })

/** Choosing a collection of 2,000 pictures in the automation wizard. Baseline: choosing one of 50 pictures. */
export async function measureWizardWithManyPictures(): Promise<Comparison> {
  const orvella = await openOrvella({ tvs: [{ name: 'Salon', person: 'allows', pieces: 0 }] })
  const { account, page } = orvella
  try {
    const [sample] = account.state.people.flatMap(({ collections }) => collections)
    const createCollection = (count: number) => {
      const images = Array.from({ length: count }, (_, i) => ({
        ...sample!.images[i % sample!.images.length]!,
        id: randomUUID(),
        image_id: `${count} ${i}`,
      }))
      return { ...sample!, id: randomUUID(), name: `Collection of ${count}`, images }
    }
    await addTvsAndSignIn(orvella)
    account.person(guest.email).collections = [createCollection(2000), createCollection(50)]
    await page.reload()
    await page.getByRole('link', { name: 'Automations' }).click()
    await page.getByRole('button', { name: 'Create Automation' }).click()
    await page.getByRole('button', { name: 'Specific Artwork' }).click()
    const dialog = page.getByRole('dialog')
    await dialog.getByText('Collection of 2000').waitFor()

    const result: Comparison = { ours: 0, baseline: 0 }
    for (let round = -3; round < 20; round++) {
      const ours = await page.evaluate(measureChoosingCollection, 'Collection of 2000')
      const baseline = await page.evaluate(measureChoosingCollection, 'Collection of 50')
      if (round < 0) continue
      result.ours += ours
      result.baseline += baseline
    }
    return result
  } finally {
    await orvella.end()
  }
}

/**
 * Clicks a collection in the automation wizard, and returns the time until its first pictures have their positions.
 * Runs in the browser, so it can't use other functions or variables of this file.
 */
async function measureChoosingCollection(name: string): Promise<number> {
  const cards = [...document.querySelectorAll<HTMLElement>('[role=dialog] button')]
  const card = cards.find(({ textContent }) => textContent.includes(name))!
  const firstTile = () => document.querySelector<HTMLElement>('[role=dialog] [data-id]')
  const before = firstTile()?.dataset.id
  const start = performance.now()
  card.click()
  while (!firstTile() || firstTile()!.dataset.id === before)
    await new Promise((resolve) => setTimeout(resolve))
  firstTile()!.getBoundingClientRect()
  const ms = performance.now() - start
  await new Promise((resolve) => setTimeout(resolve, 50))
  return ms
}
