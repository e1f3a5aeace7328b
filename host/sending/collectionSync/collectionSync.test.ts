import {
  copyFileSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  renameSync,
  symlinkSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import sharp from 'sharp'
import { expect, onTestFinished, test } from 'vitest'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { Artwork } from '../../../shared/artwork'
import {
  LIBRARY_AWAY_MESSAGE,
  type CollectionSyncRequest,
  type SavedDownload,
  type TvSyncStatus,
} from '../../../shared/bridge/library'
import type { Scene } from '../../../shared/bridge/scenesAndWalls'
import { buildCollageRecipe } from '../../../shared/collageLayouts'
import { createDefaultMatSettings } from '../../../shared/frameMatting'
import { startArtServer } from '../../../simulators/art/artServer'
import { works } from '../../../simulators/art/works'
import { startHome } from '../../../simulators/home'
import type { TvOptions } from '../../../simulators/tv/simulatedTv'
import { createTestHostWithTvs, type TestWindowOptions } from '../../bridge/testHostWindow'
import { plainPicture } from '../../images/testPictures'
import { writeLibrary } from '../../library/testLibrary'
import { testFolder } from '../../storage/testFolder'
import { eventually } from '../../../script/eventually'

const [first, second] = ['192.168.77.21', '192.168.77.22'] as [string, string]
const firstKey = 'uuid:5f0c1a8e-3d52-4c6b-9e7a-a4307a0b1c15'

/**
 * Connects two TVs, and makes a collection of two photos and three catalogue pictures. `sync` sends the collection to
 * the first TV.
 */
async function start(tv: TvOptions = {}, options: TestWindowOptions = {}) {
  const [home, art] = await Promise.all([
    startHome({
      tvs: [{}, {}].map((_, i) => ({ kind: 'frame-2022', person: 'allows', pieces: 3, ...(i === 0 && tv) })),
    }),
    startArtServer(),
  ])
  const window = createTestHostWithTvs(home.lan, options)
  const { host, ask, desktop } = window
  onTestFinished(async () => {
    window.close()
    home.stop()
    await art.close()
  })
  await window.saveTvs(...home.tvs.map(({ ip, name, id }) => ({ ip, name, deviceKey: id })))
  await host.library.configureLibrary((await host.settings.getSettings()).library)
  const localInputs = await Promise.all(
    [1, 2].map(async (number) => {
      const localPath = join(desktop.paths.pictures, `${number}.jpg`)
      await plainPicture(3840, 2160, [number * 90, 20, 20])
        .jpeg()
        .toFile(localPath)
      return { id: localPath, isLocal: true, localPath, title: `Photo ${number}` }
    }),
  )
  const collectionMeta = { name: 'Sea', isLocalOnly: false, isSystemCollection: false, isProtected: false }
  await ask('collections.appendToLocal', { collectionId: 'sea', localInputs, collectionMeta })
  const remoteImages: Artwork[] = works.slice(0, 3).map(({ id, title }) =>
    artworkFromRecord({
      id: `row ${id}`,
      image_id: id,
      source: 'met',
      title,
      urls: { full: `${art.origin}/works/${id}.jpg?w=400` },
    }),
  )
  return {
    ...window,
    home,
    art,
    remoteImages,
    sync: (request: Partial<CollectionSyncRequest> = {}) =>
      ask('collections.applyCollectionToConnectedTv', {
        collectionId: 'sea',
        tvKey: firstKey,
        remoteImages,
        ...request,
      }) as Promise<TvSyncStatus>,
    /** Hangs the first TV in this orientation. */
    turn: async (orientation: 'landscape' | 'portrait') => {
      // Without stored picture settings, the TV's first orientation counts as the user's choice.
      await host.settings.updatePicturePreferences({})
      home.tvs[0]!.behaviour.hangs = orientation
      await host.pool.updateOrientations([firstKey])
    },
    /** Saves a file of this size for the photo `1.jpg`, as an import does. */
    importVersion: async (width: number, height: number, color: [number, number, number], framing = {}) => {
      const imagePath = join(desktop.paths.temp, `${width}.jpg`)
      await plainPicture(width, height, color).jpeg().toFile(imagePath)
      const localPath = join(desktop.paths.pictures, '1.jpg')
      const sourceImage = { id: 'local-1', original: null, localPath, title: 'Photo', ...framing }
      const saved = await ask('collections.saveToDownloads', { imagePath, sourceImage })
      return { imagePath, sourceImage, artifact: (saved as SavedDownload).artifact }
    },
    sent: () => home.tvs.map(({ gallery }) => gallery.pieces.filter(({ work }) => !work).length),
    leftTempFiles: () => readdirSync(desktop.paths.temp).filter((name) => /\.(jpe?g|png)$/.test(name)),
    phases: () =>
      window
        .heard('collections.onTvSyncProgress')
        .map(({ phase, state }) => (state ? `${phase} ${state}` : phase)),
  }
}

test('A sync sends each picture once, and a repeated sync sends only what is missing on the TV', async () => {
  const { sync, sent, phases, leftTempFiles, home } = await start()
  expect(await sync()).toMatchObject({ state: 'completed', uploadedCount: 5, skippedDuplicateCount: 0 })
  expect(sent()).toEqual([5, 0])
  expect(phases()).toEqual(['prepare', ...Array<string>(5).fill('upload'), 'complete completed'])
  expect(await sync()).toMatchObject({ state: 'completed', uploadedCount: 0, skippedDuplicateCount: 5 })
  expect(sent()).toEqual([5, 0])

  // Deletes a synced piece from the TV. The TV then gives its id to a photo from a phone.
  const tv = home.tvs[0]!
  tv.behaviour.reusesIds = true
  const missing = tv.gallery.pieces.at(-2)!.contentId
  tv.deletePiece(missing)
  await tv.receivePictureFromPhone(await plainPicture(384, 216, [1, 2, 3]).jpeg().toBuffer())
  expect(tv.gallery.find(missing)).toBeDefined()
  expect(await sync()).toMatchObject({ uploadedCount: 1, skippedDuplicateCount: 4 })
  expect(await sync({ clearScope: 'collection' })).toMatchObject({ deletedCount: 5, uploadedCount: 5 })
  expect(tv.gallery.find(missing)).toBeDefined()
  expect(sent()).toEqual([6, 0])
  expect(leftTempFiles()).toEqual([])
})

test('If a picture can’t be made, the others are still sent, and resuming the sync only tries the failed ones', async () => {
  const { sync, sent, host, art, remoteImages } = await start()
  const [photo] = await host.library.getLocalArtifacts('sea')
  unlinkSync(photo!.localPath)
  const broken = [
    { ...remoteImages[0]!, urls: { full: `${art.origin}/works/none.jpg` } },
    ...remoteImages.slice(1),
  ]
  const status = await sync({ remoteImages: broken })
  expect(status).toMatchObject({ state: 'failed', uploadedCount: 3, failedCount: 2 })
  expect(status.lastError).toContain("This photo's file is missing from your library.")
  expect(await sync({ resume: true })).toMatchObject({ state: 'failed', uploadedCount: 1, failedCount: 1 })
  expect(sent()).toEqual([4, 0])
})

test('A picture that couldn’t be downloaded in advance is downloaded again before it counts as failed', async () => {
  const { sync, art } = await start()
  art.fault(`GET /works/${works[1]!.id}*`, { status: 404, times: 1 })
  expect(await sync()).toMatchObject({ state: 'completed', uploadedCount: 5 })
})

test('A photo that is removed from the collection during a sync doesn’t count as failed', async () => {
  const { sync, sent, ask, host, desktop } = await start({ confirmAfterMs: 150 })
  const localPath = join(desktop.paths.pictures, '1.jpg')
  await ask('collections.appendToLocal', { collectionId: 'sea', localInputs: [{ id: localPath, localPath }] })
  const [, ready, later] = await host.library.getLocalArtifacts('sea')
  const running = sync()
  await eventually(() => expect(sent()[0]).toBe(1))
  for (const { assetId } of [ready!, later!]) await ask('collections.removeLocalArtifact', 'sea', assetId)
  expect(await running).toMatchObject({
    ...{ state: 'completed', lastError: null, uploadedCount: 4, failedCount: 0 },
    ...{ totalItems: 4, uploadTotalItems: 4 },
  })
})

test('A photo of another computer doesn’t count as removed while the collection can’t be read', async () => {
  const { sync, sent, host } = await start({ confirmAfterMs: 150 })
  await host.library.updateLibraryPreferences({ saveFolderPath: testFolder() })
  const [, photo] = await host.library.getLocalArtifacts('sea')
  const folder = dirname(photo!.localPath)
  const manifest = join(folder, '..', 'manifest.json')
  const { localArtifacts, ...others } = JSON.parse(readFileSync(manifest, 'utf8'))
  const added = ['a', 'b'].map((assetId) => ({
    ...photo,
    assetId,
    localPath: join(folder, `${assetId}.jpg`),
  }))
  for (const { localPath } of added) copyFileSync(photo!.localPath, localPath)
  writeFileSync(manifest, JSON.stringify({ ...others, localArtifacts: [...localArtifacts, ...added] }))

  const running = sync()
  await eventually(() => expect(sent()[0]).toBe(1))
  unlinkSync(manifest)
  // Replaces the manifest by a link to itself. It then exists, but can't be read.
  symlinkSync(manifest, manifest)
  expect(await running).toMatchObject({ state: 'failed', totalItems: 7 })
})

test('A sync deletes old pieces only after a new picture is ready, and only on the TV that the user has confirmed', async () => {
  const { sync, sent, home, host, art, ask, phases } = await start()
  const pieces = () => home.tvs.map(({ gallery }) => gallery.pieces.length)
  for (const { localPath } of await host.library.getLocalArtifacts('sea')) unlinkSync(localPath)
  const mend = art.fault('GET /*', { status: 404 })
  expect(await sync({ clearScope: 'all' })).toMatchObject({
    state: 'failed',
    failedCount: 5,
    deletedCount: 0,
  })
  expect(pieces()).toEqual([3, 3])
  expect(phases()).not.toContain('delete')
  mend()

  await ask('tvConnection.connect', { ip: second })
  await expect(sync({ clearScope: 'all', tvKey: 'removed' })).rejects.toThrow(
    'Connect to a TV before syncing a collection',
  )
  expect(pieces()).toEqual([3, 3])
  expect(await sync({ clearScope: 'all' })).toMatchObject({ deletedCount: 3, uploadedCount: 3 })
  expect(pieces()).toEqual([3, 3])
  expect(sent()).toEqual([3, 0])
})

test('If the library’s drive is disconnected while a collection is re-sent, the TV keeps the photos that can’t be sent', async () => {
  const { sync, sent, ask, home } = await start()
  const drive = testFolder()
  const saveFolderPath = join(drive, 'connected')
  mkdirSync(saveFolderPath)
  await ask('settings.updateLibraryPreferences', { saveFolderPath })
  await sync({ remoteImages: [] })
  expect(sent()).toEqual([2, 0])

  const { eventLog } = home.tvs[0]!
  const running = sync({ remoteImages: [], clearScope: 'collection' })
  await eventLog.waitUntil(() => eventLog.events.filter(({ what }) => what === 'picture').length === 3)
  renameSync(saveFolderPath, join(drive, 'disconnected'))
  expect(await running).toMatchObject({ state: 'failed', failedCount: 1, lastError: LIBRARY_AWAY_MESSAGE })
  expect(sent()).toEqual([2, 0])
})

test('While a shared library’s drive is disconnected, no re-send deletes another computer’s photos from the TV', async () => {
  const { sync, sent, ask, home } = await start()
  const drive = testFolder()
  const saveFolderPath = join(drive, 'connected')
  mkdirSync(saveFolderPath)
  await writeLibrary(saveFolderPath, { trip: { photos: [1, 2], type: 'local' } })
  await ask('settings.updateLibraryPreferences', { saveFolderPath })
  await sync({ collectionId: 'trip' })
  expect(sent()).toEqual([5, 0])

  const { eventLog } = home.tvs[0]!
  const resend = () => sync({ collectionId: 'trip', clearScope: 'collection' })
  const running = resend()
  await eventLog.waitUntil(() => eventLog.events.filter(({ what }) => what === 'picture').length === 6)
  renameSync(saveFolderPath, join(drive, 'disconnected'))
  await running
  expect(sent()).toEqual([5, 0])
  await expect(resend()).rejects.toThrow(LIBRARY_AWAY_MESSAGE)
  expect(sent()).toEqual([5, 0])
})

test('If a sync deletes the picture on the wall, its new copy or another picture of the collection takes its place', async () => {
  const { sync, home } = await start()
  const { gallery, pictures, art } = home.tvs[0]!
  const shownFile = () => pictures.originalFile(gallery.find(gallery.current)!)
  await sync({ clearScope: 'all' })
  expect(gallery.pieces.map(({ contentId }) => contentId)).toContain(gallery.current)

  gallery.current = gallery.pieces[3]!.contentId
  const chosen = await shownFile()
  for (const clearScope of ['collection', 'all'] as const) {
    expect(await sync({ clearScope })).toMatchObject({ uploadedCount: 5 })
    expect((await shownFile()).equals(chosen)).toBe(true)
  }

  art.setArtMode(false)
  await sync({ clearScope: 'all' })
  expect(art.artMode, 'The sync has interrupted a programme').toBe(false)
  expect((await shownFile()).equals(chosen)).toBe(true)
})

test('A slideshow continues after a sync that has deleted the picture on the wall', async () => {
  const { sync, home } = await start()
  const { art } = home.tvs[0]!
  const slideshow = { value: '60', type: 'shuffleslideshow', category_id: 'MY-C0008' }
  art.setSlideshow(slideshow)
  expect(await sync({ clearScope: 'all' })).toMatchObject({ uploadedCount: 5 })
  expect(art).toMatchObject({ isSlideshowRunning: true, slideshow })
})

test('A sync that deletes the picture on the wall doesn’t replace a scene that is being sent', async () => {
  const { sync, ask, heard, desktop, home } = await start({ confirmAfterMs: 500 })
  const { gallery, pictures } = home.tvs[0]!
  const localPath = join(desktop.paths.pictures, 'scene.png')
  await plainPicture(1600, 900, [0, 200, 0]).png().toFile(localPath)
  const source = { kind: 'local', localPath, recipe: null, title: 'Meadow' }
  const { id } = (await ask('scenes.save', { name: 'Day', items: [{ tvKey: firstKey, source }] })) as Scene
  const showing = ask('scenes.show', id)
  await eventually(() => expect(heard('scenes.onShowProgress')).not.toEqual([]))
  expect(await sync({ clearScope: 'all' })).toMatchObject({ state: 'completed' })
  expect(await showing).toMatchObject([{ success: true }])
  const { dominant } = await sharp(await pictures.originalFile(gallery.find(gallery.current)!)).stats()
  expect(dominant.g).toBeGreaterThan(150)
})

test('If a TV doesn’t delete the picture that it shows, a sync leaves this picture on the wall', async () => {
  const { sync, home } = await start({}, { limits: { artList: 1000 } })
  const { gallery } = home.tvs[0]!
  await sync()
  const shown = gallery.pieces[3]!
  gallery.current = shown.contentId
  shown.ignoresDeletion = true
  expect(await sync({ clearScope: 'collection' })).toMatchObject({ uploadedCount: 4, failedCount: 1 })
  expect(gallery.current).toBe(shown.contentId)
})

test('A sync is interrupted if its TV is switched off just before old pieces are deleted', async () => {
  const { sync, home } = await start({}, { poolLimits: { startUp: 0, reach: 200, silence: 200 } })
  const tv = home.tvs[0]!
  const questions = () => tv.receivedRequests('get_current_artwork').length
  const before = questions()
  tv.behaviour.answers = { get_current_artwork: { silent: true } }
  const running = sync({ clearScope: 'all' })
  await eventually(() => expect(questions()).toBeGreaterThan(before))
  tv.setPower('off')
  tv.servers.cutAllConnections()
  expect(await running).toMatchObject({ state: 'interrupted' })
})

test('A stopped sync ends after the current picture, and a second collection can’t be synced until then', async () => {
  const { sync, ask, sent, leftTempFiles } = await start({ confirmAfterMs: 150 })
  const running = sync()
  await eventually(() => expect(sent()[0]).toBe(1))
  await expect(sync({ collectionId: 'other' })).rejects.toThrow(
    'Another collection is already syncing to Living Room. Wait for it to finish or stop it first.',
  )
  await ask('collections.cancelCollectionTvSync', { collectionId: 'sea', tvKey: firstKey })
  const status = await running
  expect(status).toMatchObject({ state: 'interrupted', failedCount: 0 })
  expect(await sync({ resume: true })).toMatchObject({ state: 'completed' })
  expect(sent()).toEqual([5, 0])
  expect(leftTempFiles()).toEqual([])
})

test('A sync that is stopped while its TV is being woken ends at once, without a message about the TV', async () => {
  const { sync, ask, home, host, desktop } = await start({}, { limits: { probe: 100 } })
  home.tvs[0]!.setPower('off')
  host.pool.reconnectAfterSleep()
  const running = sync()
  await ask('collections.cancelCollectionTvSync', { collectionId: 'sea', tvKey: firstKey })
  expect(await running).toMatchObject({ state: 'cancelled' })
  expect(desktop.callsTo('showMessageBox')).toEqual([])
})

test('A sync is interrupted if its TV is switched off, and can be resumed when the TV is back', async () => {
  const { sync, sent, home, host, desktop } = await start(
    { confirmAfterMs: 100 },
    { poolLimits: { silence: 200 } },
  )
  const running = sync()
  await eventually(() => expect(sent()[0]).toBeGreaterThan(0))
  home.tvs[0]!.setPower('off')
  home.tvs[0]!.servers.cutAllConnections()
  expect(await running).toMatchObject({
    state: 'interrupted',
    lastError: expect.stringContaining('Lost the connection to Living Room.'),
  })
  expect(desktop.callsTo('showMessageBox')).toEqual([])
  // The failed sync must end although the user doesn't close the dialog. Otherwise, later syncs would wait for it.
  desktop.script.onMessageBox = () => new Promise(() => {})
  await expect(sync({ resume: true })).rejects.toThrow('TV is not reachable')
  expect(desktop.callsTo('showMessageBox')).toHaveLength(1)
  home.tvs[0]!.setPower('on')
  await eventually(() => host.tvConnections.reach({ ip: first }, null))
  expect(await sync({ resume: true })).toMatchObject({ state: 'completed' })
  expect(sent()).toEqual([5, 0])
})

test('A portrait TV gets portrait pictures, also if the general setting is landscape', async () => {
  const { sync, ask, home, host, desktop, remoteImages } = await start({ hangs: 'portrait' })
  const { selectedTVs } = host.settings.current().tv
  await host.settings.updateTvPreferences({
    selectedTVs: selectedTVs.map((tv) => ({ ...tv, orientation: 'portrait' })),
  })
  // Two pictures have a crop and a mat for a landscape TV, but the TV hangs upright.
  const crop = { xPct: 0, yPct: 0.2, widthPct: 1, heightPct: 0.5 }
  const recipe = { recipeVersion: 1, orientationMode: 'landscape', cropPct: crop } as const
  const inMat = { ...recipe, mat: { ...createDefaultMatSettings(), enabled: true } }
  const [cropped, matted, plain] = remoteImages as [Artwork, Artwork, Artwork]
  // Two collages were made for a landscape TV: one of catalogue art, which has no file, and one of the user's photos.
  const collageOf = (...photos: Artwork[]) =>
    buildCollageRecipe({ cells: photos.map((image) => ({ image })) })
  const localPath = join(desktop.paths.pictures, 'collage.jpg')
  await plainPicture(3840, 2160, [20, 20, 90]).jpeg().toFile(localPath)
  const photo = { original: null, localPath: join(desktop.paths.pictures, '1.jpg') }
  const ownCollage = { id: localPath, localPath, recipe: collageOf(photo, photo), processingMode: 'collage' }
  await ask('collections.appendToLocal', { collectionId: 'sea', localInputs: [ownCollage] })
  await sync({
    orientationMode: 'landscape',
    remoteImages: [
      { ...cropped, recipe },
      { ...matted, recipe: inMat },
      { ...plain, source: 'collage', recipe: collageOf(cropped, plain) },
    ],
  })
  const sizes = home.tvs[0]!.gallery.pieces.filter(({ work }) => !work).map(
    ({ width, height }) => `${width} × ${height}`,
  )
  expect(sizes).toEqual(Array(6).fill('2160 × 3840'))
})

test.each([
  ['its original', 'works/sea-01.jpg?w=400', false],
  ['the file in the library, if its original is gone', 'works/none.jpg', true],
])(
  'Art that was saved in a mat for a landscape TV comes to an upright one from %s',
  async (_, url, isRed) => {
    const { sync, ask, home, desktop, art } = await start({ hangs: 'portrait' })
    const localPath = join(desktop.paths.pictures, 'in a mat.jpg')
    // The saved file is red, and no work of art on the server is.
    await plainPicture(3840, 2160, [230, 0, 0]).jpeg().toFile(localPath)
    const saved = {
      original: { source: 'met', id: 'sea-01' },
      source: 'met',
      variantKey: 'frame-mat:1',
      recipe: {
        recipeVersion: 1,
        orientationMode: 'landscape',
        mat: { ...createDefaultMatSettings(), enabled: true },
      },
    } as const
    const pictureArea = { xPct: 0.3, yPct: 0.1, widthPct: 0.4, heightPct: 0.8 }
    const file = { ...saved, id: localPath, localPath, pictureArea, processingMode: 'custom-mat' }
    await ask('collections.appendToLocal', { collectionId: 'art', localInputs: [file] })
    const row = { ...saved, id: 'row', urls: { full: `${art.origin}/${url}` } }
    expect(await sync({ collectionId: 'art', remoteImages: [row] })).toMatchObject({ uploadedCount: 1 })
    const { gallery, pictures } = home.tvs[0]!
    const sent = sharp(await pictures.originalFile(gallery.pieces.at(-1)!))
    expect(await sent.metadata()).toMatchObject({ width: 2160, height: 3840 })
    const [red, green] = (await sent.stats()).channels
    expect(red!.mean > green!.mean + 200).toBe(isRed)
  },
)

test.each([
  ['landscape', 'portrait', [2160, 3840]],
  ['portrait', 'landscape', [3840, 2160]],
] as const)(
  'A TV that was turned from %s to %s gets the pictures again, in its new orientation',
  async (before, after, size) => {
    const { sync, home, turn, remoteImages } = await start()
    const [plain, other] = remoteImages as [Artwork, Artwork]
    const cropPct = { xPct: 0, yPct: 0.2, widthPct: 1, heightPct: 0.5 }
    const cropped = { ...other, recipe: { recipeVersion: 1, orientationMode: 'landscape', cropPct } } as const
    const request = { remoteImages: [plain, cropped] }
    await turn(before)
    expect(await sync(request)).toMatchObject({ uploadedCount: 4 })
    await turn(after)
    expect(await sync(request)).toMatchObject({ uploadedCount: 4 })
    const sizes = home.tvs[0]!.gallery.pieces.slice(-4).map(({ width, height }) => [width, height])
    expect(sizes).toEqual(Array(4).fill(size))
    expect(await sync(request)).toMatchObject({ uploadedCount: 0, skippedDuplicateCount: 4 })
    await turn(before)
    expect(await sync(request)).toMatchObject({ uploadedCount: 0, skippedDuplicateCount: 4 })
  },
)

test('Photos that an AI app has added arrive in the size of the panel, in a format that TVs can show, and once', async () => {
  const { sync, ask, home, desktop, leftTempFiles } = await start()
  const photo = (name: string) => join(desktop.paths.pictures, name)
  copyFileSync(new URL('../../images/phonePhoto.heic', import.meta.url), photo('phone.heic'))
  await plainPicture(1536, 1024).webp().toFile(photo('generated.webp'))
  const localInputs = ['phone.heic', 'generated.webp'].map((name) => ({ id: name, localPath: photo(name) }))
  await ask('collections.appendToLocal', { collectionId: 'holiday', localInputs })
  const request = { collectionId: 'holiday', remoteImages: [] }
  expect(await sync(request)).toMatchObject({ state: 'completed', uploadedCount: 2 })
  const { gallery, pictures } = home.tvs[0]!
  for (const piece of gallery.pieces.slice(-2)) {
    const file = await sharp(await pictures.originalFile(piece)).metadata()
    expect(file).toMatchObject({ format: 'jpeg', width: 3840, height: 2160 })
  }
  expect(await sync(request)).toMatchObject({ uploadedCount: 0, skippedDuplicateCount: 2 })
  expect(leftTempFiles()).toEqual([])
})

test('An upright TV keeps the version of a photo that was imported for it, also if its collection is sent again', async () => {
  const { sync, ask, home, importVersion } = await start({ hangs: 'portrait' })
  const { artifact } = await importVersion(3840, 2160, [20, 90, 20])
  await ask('collections.appendToLocal', { collectionId: 'hills', localInputs: [artifact] })
  const { imagePath, sourceImage } = await importVersion(2160, 3840, [20, 20, 230])
  await ask('image.upload', imagePath, { ip: first, deviceKey: firstKey }, sourceImage, {})
  const before = home.tvs[0]!.gallery.pieces.length
  const request = { collectionId: 'hills', remoteImages: [] }
  expect(await sync(request)).toMatchObject({ uploadedCount: 0, skippedDuplicateCount: 1 })
  for (const clearScope of ['collection', 'collection'] as const) {
    expect(await sync({ ...request, clearScope })).toMatchObject({ uploadedCount: 1 })
    const { gallery, pictures } = home.tvs[0]!
    expect(gallery.pieces).toHaveLength(before)
    const [, , blue] = (await sharp(await pictures.originalFile(gallery.pieces.at(-1)!)).stats()).channels
    expect(blue!.mean).toBeGreaterThan(200)
  }
})

test('A TV that was turned gets the version of a cropped photo that was imported for its new orientation', async () => {
  const { sync, ask, home, turn, importVersion } = await start()
  const cropPct = { xPct: 0, yPct: 0.2, widthPct: 1, heightPct: 0.5 }
  const cropFor = (orientationMode: 'landscape' | 'portrait') => ({
    processingMode: 'crop',
    recipe: { recipeVersion: 1, orientationMode, cropPct },
  })
  const { artifact } = await importVersion(3840, 2160, [20, 90, 20], cropFor('landscape'))
  await ask('collections.appendToLocal', { collectionId: 'hills', localInputs: [artifact] })
  const upright = await importVersion(2160, 3840, [20, 20, 230], cropFor('portrait'))
  const request = { collectionId: 'hills', remoteImages: [] }
  expect(await sync(request)).toMatchObject({ uploadedCount: 1 })
  await turn('portrait')
  expect(await sync(request)).toMatchObject({ uploadedCount: 1 })
  const { gallery, pictures } = home.tvs[0]!
  expect(await pictures.originalFile(gallery.pieces.at(-1)!)).toEqual(
    readFileSync(upright.artifact.localPath),
  )
  expect(await sync(request)).toMatchObject({ uploadedCount: 0, skippedDuplicateCount: 1 })
})

test('Deleting a collection ends its sync and deletes the status', async () => {
  const { sync, ask, sent, host } = await start({ confirmAfterMs: 150 })
  const running = sync()
  await eventually(() => expect(sent()[0]).toBe(1))
  await ask('collections.deleteDesktopState', 'sea')
  expect(await running).toMatchObject({ state: 'cancelled' })
  expect(await host.library.listTvSyncStatuses()).toEqual([])
})

test('If two TVs exchange their addresses during a sync, it continues with the same TV', async () => {
  const { sync, sent, host, home } = await start({ confirmAfterMs: 150 })
  const running = sync()
  await eventually(() => expect(sent()[0]).toBe(1))
  const [one, other] = home.tvs as [(typeof home.tvs)[0], (typeof home.tvs)[0]]
  one.changeIp(second)
  other.changeIp(first)
  for (const tv of home.tvs) tv.servers.cutAllConnections()
  expect(await running).toMatchObject({ state: 'completed', tvName: one.name })
  expect(sent()).toEqual([5, 0])
  expect(await host.library.listTvSyncStatuses()).toMatchObject([{ tvKey: firstKey, state: 'completed' }])
})
