// @vitest-environment jsdom
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setupIpcHandlers } from '../host/bridge/handlers'
import { createTestHost } from '../host/testHost'
import type { Artwork } from '../shared/artwork'
import { createBridgeClient } from '../shared/bridge/client'
import type { AccountServer } from '../simulators/account/server'
import { installBridge } from '../ui/bridge'
import { getCollectionDisplayImages } from '../ui/collections/collectionDisplayImages'
import { startTestAccount } from '../ui/window/account/testAccount'
import { createAppStore } from '../ui/window/store/appStore'

const ada = { email: 'ada@home.example', password: 'secret of Ada' }

let server: AccountServer
let store: ReturnType<typeof createAppStore>
let photo: Artwork

/** The window's store on a real library, with an account server beside them. */
beforeEach(async () => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  localStorage.clear()
  server = await startTestAccount([ada])
  const host = createTestHost({}, { accountServer: server.origin })
  setupIpcHandlers(host)
  const context = { page: null, fromAssistant: false }
  const connection = {
    ask: async (name: string, args: unknown[]) =>
      structuredClone(await host.handlers.call(name, context, structuredClone(args))),
    askBlocking: (name: string, args: unknown[]) => host.handlers.callSynchronous(name, args),
    tell: () => {},
    listen: () => () => {},
    removeListeners: () => {},
  }
  installBridge(
    createBridgeClient(connection, {
      flags: { onboardingComplete: true },
      isMAS: false,
      isWindowsStore: false,
      isStoreBuild: false,
    }),
  )
  const { pictures } = host.desktop.paths
  await host.library.updateLibraryPreferences({ saveFolderPath: join(pictures, 'Orvella') })
  const localPath = join(pictures, 'photo.jpg')
  await sharp({ create: { width: 64, height: 36, channels: 3, background: '#2F6B80' } }).toFile(localPath)
  photo = { id: 'local-1', isLocal: true, localPath }
  store = createAppStore()
  await store.getActions().auth.loadUser()
})
afterEach(async () => {
  await server.close()
  vi.restoreAllMocks()
})

const actions = () => store.getActions().userCollections
const named = (name: string) => store.getState().userCollections.collections.find((one) => one.name === name)
const filesOf = (name: string) => getCollectionDisplayImages(named(name)).map(({ localPath }) => localPath!)

test("a guest's collection moves to the account with its photos, and comes back after it was deleted elsewhere", async () => {
  const sea = { name: 'Sea', emoji: '🌊', color: '#2F6B80' }
  const { id } = await actions().saveCollection(sea)
  await actions().addImageThunk({ collectionId: id, imageData: photo })

  await store.getActions().auth.login(ada)
  await actions().loadUserCollections()
  const [onAccount] = server.person(ada.email).collections
  expect([named('Sea')?.id, onAccount?.name]).toEqual([onAccount?.id, 'Sea'])
  expect(filesOf('Sea').map(existsSync)).toEqual([true])

  server.person(ada.email).collections = []
  await actions().loadUserCollections()
  expect(named('Sea')?.missingFromAccount).toBe('deleted')
  await actions().restoreMissingCollection(named('Sea')!.id)
  expect(named('Sea')?.id).toBe(server.person(ada.email).collections[0]?.id)
  expect(filesOf('Sea').map(existsSync)).toEqual([true])
})

test('a crop goes to the account as a recipe, outlives odd answers, and goes with its row', async () => {
  await store.getActions().auth.login(ada)
  const { id } = await actions().saveCollection({ name: 'Trips', emoji: '🧳', color: '#4E637D' })
  const crop: Artwork = {
    ...photo,
    originalRemoteEntry: { id: '42', source: 'met' },
    remoteImageId: '42',
    recipe: { recipeVersion: 1 } as Artwork['recipe'],
    variantKey: 'orvella:1',
    processingMode: 'crop',
  }
  await actions().addImageThunk({ collectionId: id, imageData: crop })
  const [trips] = server.person(ada.email).collections
  expect(trips?.images).toMatchObject([{ image_id: '42', variant_key: 'orvella:1' }])
  const picture = await fetch(trips!.images[0]!.thumbnail_url!)
  expect((await sharp(await picture.arrayBuffer()).metadata()).width).toBe(64)

  for (const body of ['html', 'ok', 'empty'] as const) {
    const mend = server.fault('/api/user-collections*', { body })
    await actions().loadUserCollections({ force: true })
    await actions().refreshExternalCollectionImages()
    mend()
  }
  await actions().loadUserCollections({ force: true })
  const [file] = filesOf('Trips')
  expect([filesOf('Trips').length, existsSync(file!)]).toEqual([1, true])

  trips!.images = []
  await actions().loadUserCollections()
  expect([filesOf('Trips'), existsSync(file!)]).toEqual([[], false])
  expect(existsSync(photo.localPath!)).toBe(true)
})
