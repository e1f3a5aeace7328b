// @vitest-environment jsdom
import { expect, onTestFinished, test, vi } from 'vitest'
import { createFakeBridge } from '../../shared/bridge/fake'
import { newCollection } from '../../simulators/account/accountState'
import { appStore } from '../appStore'
import { installBridge } from '../bridge'
import { createTestLibrary } from '../collections/store/testLibrary'
import { startTestAccountServer } from '../window/account/testAccountServer'
import { loadStepsWithCurrentPictures } from './automationOperations'

for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})

test('an automation can sync a collection that another computer has created since the window was opened', async () => {
  const ada = { email: 'ada@home.example', password: 'secret of Ada' }
  const server = await startTestAccountServer([ada])
  onTestFinished(() => server.close())
  installBridge(createFakeBridge({ collections: createTestLibrary().answers }).bridge)
  const { auth, userCollections } = appStore.getActions()
  auth.setResolvedSession(true)
  await auth.login(ada)
  await userCollections.loadUserCollections()

  const image = { id: 'row', image_id: '42', image_source: 'met', image_url: 'https://art.example/42.jpg' }
  const party = newCollection({
    name: 'Party',
    images: [{ ...image, thumbnail_url: null, variant_key: '', image_metadata: {} }],
  })
  server.person(ada.email).collections.push(party)
  const steps = [{ type: 'sync-collection', params: { collectionId: party.id, remoteImages: [] } }]
  expect(await loadStepsWithCurrentPictures({ steps })).toMatchObject([
    { params: { remoteImages: [{ image_id: '42' }] } },
  ])
})
