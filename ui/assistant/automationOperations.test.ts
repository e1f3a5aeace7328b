// @vitest-environment jsdom
import { expect, onTestFinished, test } from 'vitest'
import { createFakeBridge } from '../../shared/bridge/fake'
import { newCollection } from '../../simulators/account/accountState'
import { appStore } from '../appStore'
import { installTestBridge } from '../bridge'
import { createTestLibrary } from '../collections/store/testLibrary'
import { startTestAccountServer } from '../window/account/testAccountServer'
import { describeAutomations, loadStepsWithCurrentPictures } from './automationOperations'

async function signIn() {
  const ada = { email: 'ada@home.example', password: 'secret of Ada' }
  const server = await startTestAccountServer([ada])
  onTestFinished(() => server.close())
  installTestBridge(createFakeBridge({ collections: createTestLibrary().answers }).bridge)
  const { auth, userCollections } = appStore.getActions()
  auth.setResolvedSession(true)
  await auth.login(ada)
  await userCollections.loadUserCollections({ force: true })
  const image = { id: 'row', image_id: '42', image_source: 'met', image_url: 'https://art.example/42.jpg' }
  const party = newCollection({
    name: 'Party',
    images: [{ ...image, thumbnail_url: null, variant_key: '', image_metadata: {} }],
  })
  server.person(ada.email).collections.push(party)
  return { server, party, load: () => userCollections.loadUserCollections({ force: true }) }
}

test('an automation can sync a collection that another computer has created since the window was opened', async () => {
  const { party } = await signIn()
  const steps = [{ type: 'sync-collection', params: { collectionId: party.id, remoteImages: [] } }]
  expect(await loadStepsWithCurrentPictures({ steps })).toMatchObject([
    { params: { remoteImages: [{ image_id: '42' }] } },
  ])
})

test('if the account has ended the session, an automation isn’t told that its collection is gone', async () => {
  const { party, load } = await signIn()
  await load()
  await appStore.getActions().auth.endSession()
  const steps = [{ type: 'sync-collection', params: { collectionId: party.id, remoteImages: [] } }]
  await expect(loadStepsWithCurrentPictures({ steps })).rejects.toThrow('ended the session')
})

test.each([{ status: 500 }, { delayMs: 20_000 }])(
  'if one of its collections was deleted and the account fails (%o), an automation soon gets the pictures of the others',
  async (fault) => {
    const { server, party, load } = await signIn()
    await load()
    server.fault('GET /api/user-collections', fault)
    const params = { collectionIds: [party.id, 'deleted'], imagePool: [] }
    const begun = Date.now()
    expect(
      await loadStepsWithCurrentPictures({ steps: [{ type: 'display-random-artwork', params }] }),
    ).toMatchObject([{ params: { imagePool: [{ collectionId: party.id }] } }])
    expect(Date.now() - begun).toBeLessThan(10_000)
    expect(appStore.getState().userCollections.hasLoaded).toBe(true)
  },
)

test('an AI app can tell two automations apart that do the same on different TVs', async () => {
  const dim = { name: 'Dim', runType: 'manual', action: { type: 'set-brightness', params: { value: 1 } } }
  const on = (name: string) => ({
    ...dim,
    targetType: 'specific-tv',
    targetDeviceKey: name,
    targetTvName: name,
  })
  const schedules = [on('Bedroom'), on('Hallway'), dim]
  expect(await describeAutomations({ schedules })).toMatchObject([
    { where: 'Bedroom' },
    { where: 'Hallway' },
    { where: 'Primary TV' },
  ])
})
