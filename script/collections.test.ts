// @vitest-environment jsdom
import { existsSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { startLibrary } from '../host/library/testLibrary'
import type { Artwork } from '../shared/artwork'
import { artistOf } from '../shared/artwork/artworkReaders'
import type { AccountServer } from '../simulators/account/accountServer'
import { addToCollectionAndShowResult } from '../ui/collections/adding/addToCollectionAndShowResult'
import { getCollectionDisplayImages } from '../ui/collections/records/collectionDisplayImages'
import { pictureCountToShow } from '../ui/collections/records/notFullyLoaded'
import { createAppStore } from '../ui/appStore'
import { makeSavedImageRecord } from '../ui/send/sending/savedImageRecord'
import { startTestHostAndAccount } from './startTestHostAndAccount'

const ada = { email: 'ada@home.example', password: 'secret of Ada' }

let server: AccountServer
let store: ReturnType<typeof createAppStore>
let photo: Artwork
let saveFolder: string

/** Connects the window's store to a real library and a simulated account server. */
beforeEach(async () => {
  const library = await startTestHostAndAccount([ada])
  server = library.server
  saveFolder = library.host.settings.current().library.saveFolderPath!
  const localPath = join(library.pictures, 'photo.jpg')
  await sharp({ create: { width: 64, height: 36, channels: 3, background: '#2F6B80' } }).toFile(localPath)
  photo = { original: null, id: 'local-1', localPath }
  store = createAppStore()
  await store.getActions().auth.loadUser()
})
afterEach(async () => {
  await server.close()
})

const actions = () => store.getActions().userCollections
const collectionNamed = (name: string) =>
  store.getState().userCollections.collections.find((one) => one.name === name)
const filesOf = (name: string) =>
  getCollectionDisplayImages(collectionNamed(name)).map(({ localPath }) => localPath!)

test("a guest's collection moves to the account at sign-in, and can be restored after another device has deleted it", async () => {
  const sea = { name: 'Sea', emoji: '🌊', color: '#2F6B80' }
  const { id } = await actions().saveCollection(sea)
  await actions().addImageThunk({ collectionId: id, imageData: photo })

  await store.getActions().auth.login(ada)
  await actions().loadUserCollections()
  const [onAccount] = server.person(ada.email).collections
  expect([collectionNamed('Sea')?.id, onAccount?.name]).toEqual([onAccount?.id, 'Sea'])
  expect(filesOf('Sea').map(existsSync)).toEqual([true])

  server.person(ada.email).collections = []
  await actions().refreshCollectionsFromAccount()
  expect(collectionNamed('Sea')?.missingFromAccount).toBe('deleted')
  await actions().restoreMissingCollection(collectionNamed('Sea')!.id)
  expect(collectionNamed('Sea')?.id).toBe(server.person(ada.email).collections[0]?.id)
  expect(filesOf('Sea').map(existsSync)).toEqual([true])
})

test("a collection with another computer's photo isn't called empty while the library's drive is disconnected", async () => {
  await store.getActions().auth.login(ada)
  const { id } = await actions().saveCollection({ name: 'Sea', emoji: '🌊', color: '#2F6B80' })
  const { library, photos, pictures: imageProcessor } = await startLibrary({ saveFolder })
  await library.appendToLocalCollection({ collectionId: id, localInputs: await photos(1), imageProcessor })

  renameSync(saveFolder, `${saveFolder} away`)
  await actions().loadUserCollections()
  expect(pictureCountToShow(collectionNamed('Sea')!)).toBeNull()
  renameSync(`${saveFolder} away`, saveFolder)
  await actions().refreshCollectionsFromAccount()
  expect(pictureCountToShow(collectionNamed('Sea')!)).toBe(1)
})

test('a collection that is renamed while the library’s drive is disconnected keeps its new name', async () => {
  await store.getActions().auth.login(ada)
  const sea = { name: 'Sea', emoji: '🌊', color: '#2F6B80' }
  const { id } = await actions().saveCollection(sea)
  await actions().addImageThunk({ collectionId: id, imageData: photo })
  await actions().loadUserCollections()

  renameSync(saveFolder, `${saveFolder} away`)
  await actions().saveCollection({ ...sea, id, name: 'Ocean' })
  await actions().refreshCollectionsFromAccount([id])
  expect(collectionNamed('Ocean')?.isLibraryAway).toBe(true)
  renameSync(`${saveFolder} away`, saveFolder)
  await actions().refreshCollectionsFromAccount()
  expect(collectionNamed('Ocean')?.isLibraryAway).toBe(false)
})

test('a crop is stored on the account as a recipe, survives malformed answers, and is deleted with its row', async () => {
  await store.getActions().auth.login(ada)
  const { id } = await actions().saveCollection({ name: 'Trips', emoji: '🧳', color: '#4E637D' })
  const crop: Artwork = {
    ...photo,
    original: { source: 'met', id: '42' },
    originalRemoteEntry: {},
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
    const endFault = server.fault('/api/user-collections*', { body })
    await actions().loadUserCollections({ force: true })
    await actions().refreshCollectionsFromAccount()
    endFault()
  }
  await actions().loadUserCollections({ force: true })
  const [file] = filesOf('Trips')
  expect([filesOf('Trips').length, existsSync(file!)]).toEqual([1, true])

  trips!.images = []
  await actions().loadUserCollections()
  expect([filesOf('Trips'), existsSync(file!)]).toEqual([[], false])
  expect(existsSync(photo.localPath!)).toBe(true)
})

test('museum art keeps its title and artist in a collection, whether it was added directly or saved first', async () => {
  await store.getActions().auth.login(ada)
  const { id } = await actions().saveCollection({ name: 'Trips', emoji: '🧳', color: '#4E637D' })
  const artwork = (number: string): Artwork => ({
    id: number,
    original: { source: 'met', id: number },
    source: 'met',
    title: `Boats ${number}`,
    metadata: { artist_name: 'Ida Holm' },
    urls: { full: `https://met.example/${number}` },
  })
  const saved = makeSavedImageRecord(photo.localPath!, artwork('2'))
  const painting: Artwork = { id: '3', original: null, source: 'ai-art', title: 'My secret prompt' }
  await addToCollectionAndShowResult(id, artwork('1'), store)
  await actions().addImageThunk({ collectionId: id, imageData: painting })
  await actions().addImagesBulkThunk({ collectionId: id, imagesArray: [saved] })

  await actions().loadUserCollections({ force: true })
  const texts = getCollectionDisplayImages(collectionNamed('Trips')).map((one) => [one.title, artistOf(one)])
  expect(texts).toEqual([
    ['Boats 2', 'Ida Holm'],
    [undefined, null],
    ['Boats 1', 'Ida Holm'],
  ])
  expect(JSON.stringify(server.person(ada.email).collections)).not.toContain('secret')
})
