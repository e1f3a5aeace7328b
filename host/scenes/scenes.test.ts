import { readFileSync, rmSync } from 'node:fs'
import sharp from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'
import { artworkFromRecord } from '../../shared/artwork/artworkRecords'
import type { LocalArtifact, SavedDownload } from '../../shared/bridge/library'
import type { CropPct } from '../../shared/bridge/pictures'
import type {
  Scene,
  SceneSaveItem,
  SceneSaveRequest,
  SceneShowResult,
} from '../../shared/bridge/scenesAndWalls'
import type { Wall } from '../../shared/bridge/settings'
import { buildCollageRecipe } from '../../shared/collageLayouts'
import { buildArtworkRecipe, buildArtworkVariantKey } from '../../shared/frameMatting'
import type { SimulatedTv } from '../../simulators/tv/simulatedTv'
import { startWebServer } from '../../simulators/web/webServer'
import { startScheduler } from '../automations/startScheduler'
import { readPixels } from '../images/testPictures'
import { writeLibrary } from '../library/testLibrary'
import { testFolder } from '../storage/testFolder'
import { createGradientPicture, createHostWithThreeTvWall, panels } from '../testWall'
import { keepWallOrFindOneWithSameTvs } from './saveScene'
import { showSceneForAutomation } from './showScene'
import { makeTvFileFromSource } from './sceneSources'

/** A wall that shows three of the user's photos, saved as a scene. */
async function openScene() {
  const wall = await createHostWithThreeTvWall()
  const photos = await Promise.all(
    ['left', 'middle', 'right'].map(async (tvKey) => {
      const localPath = await createGradientPicture()
      const artwork = artworkFromRecord({ id: tvKey, isLocal: true, localPath, title: `For the ${tvKey}` })
      return { tvKey, imagePath: localPath, artwork }
    }),
  )
  await wall.send({ mode: 'assign', assignments: photos })
  const { setup: scene } = (await wall.ask('walls.saveCurrent', 'wall', 'Evening')) as { setup: Scene }
  return {
    ...wall,
    photos,
    scene,
    tvs: wall.tvs as [SimulatedTv, SimulatedTv, SimulatedTv],
    show: () => wall.ask('scenes.show', scene.id) as Promise<SceneShowResult[]>,
  }
}

test('a scene knows where its pieces came from, also if a TV is off when it is saved', async () => {
  const { ask, scene, switchOff } = await openScene()
  await switchOff(0)
  const items = scene.items.map(({ tvKey, contentId }) => ({
    tvKey,
    tvName: null,
    contentId,
    thumbData: null,
  }))
  const { items: saved } = (await ask('scenes.save', { name: 'Copy', items })) as Scene
  expect(saved.map(({ source }) => source?.title)).toEqual([
    'For the left',
    'For the middle',
    'For the right',
  ])
})

test('a TV that was removed from Orvella doesn’t count as a TV of the wall that gave no answer', async () => {
  const { ask, host } = await openScene()
  const selectedTVs = host.settings.current().tv.selectedTVs.slice(1)
  await ask('settings.updateTvPreferences', { selectedTVs })
  const saved = await ask('walls.saveCurrent', 'wall', 'Without the left TV')
  expect(saved).toMatchObject({ missing: 0, setup: { items: [{ tvKey: 'middle' }, { tvKey: 'right' }] } })
})

test("an automation shows the scene that Ben has made of Anna's", async () => {
  const { ask, scene, host } = await openScene()
  await host.scenes.synced.setMissingOwners('anna', () => true)
  await host.scenes.synced.markSynced(scene.id, [], new Date().toISOString())
  await startScheduler(host)
  await ask('auth.syncSession', { user: { id: 'ben', email: null } })
  const action = { type: 'show-scene', params: { sceneId: scene.id } }
  await ask('scheduler.create', { name: 'Good evening', action, cronExpression: '0 20 * * *' })
  const items = [{ tvKey: 'left', tvName: null, contentId: 'MY_F0009' }]
  const { id } = (await ask('scenes.save', { id: scene.id, name: 'Mine', items })) as Scene
  expect(id).not.toBe(scene.id)
  expect(await ask('scheduler.getSchedules')).toMatchObject([{ action: { params: { sceneId: id } } }])
})

const aPhonesPicture = () =>
  sharp({ create: { width: 90, height: 160, channels: 3, background: '#fff' } })
    .jpeg()
    .toBuffer()

test('showing a scene again sends the pieces that TVs have lost; a TV that was off can get its piece later', async () => {
  const { tvs, show, scene, ask, reconnect, heard } = await openScene()
  const [left, , right] = tvs
  expect(scene.items.map(({ source }) => source?.title)).toEqual([
    'For the left',
    'For the middle',
    'For the right',
  ])

  const { contentId } = scene.items[0]!
  left.deletePiece(contentId!)
  expect((await left.receivePictureFromPhone(await aPhonesPicture())).contentId).toBe(contentId)
  right.setPower('off')
  expect(await show()).toEqual([
    { tvKey: 'left', success: true, reuploaded: true, firstSend: false },
    { tvKey: 'middle', success: true },
    { tvKey: 'right', success: false, offline: true, error: 'Not connected' },
  ])
  const shown = await readPixels(await left.pictures.originalFile(left.gallery.find(left.gallery.current)!))
  expect(shown.at(shown.width / 2, shown.height / 2)[2]).toBeLessThan(80)
  expect(heard('scenes.onShowProgress')).toContainEqual({
    sceneId: scene.id,
    tvKey: 'left',
    status: 'uploading',
    firstSend: false,
  })

  right.setPower('on')
  await reconnect()
  const before = tvs.map(({ gallery }) => gallery.pieces.length)
  expect((await show()).every(({ success, reuploaded }) => success && !reuploaded)).toBe(true)
  expect(tvs.map(({ gallery }) => gallery.pieces.length)).toEqual(before)
  const [listed] = (await ask('scenes.list')) as Scene[]
  expect(listed!.shownAt).not.toBeNull()
})

test('a scene of an earlier version, which stored no dates, doesn’t show a phone’s photo either', async () => {
  const { tvs, show, scene, host } = await openScene()
  const [left] = tvs
  const items = scene.items.map(({ version: _notStored, ...item }) => item)
  await host.storage.atomicWrite('scenes', { scenes: [{ ...scene, items }] })
  expect(await show()).toMatchObject([{ success: true }, { success: true }, { success: true }])

  const { contentId } = scene.items[0]!
  left.deletePiece(contentId!)
  expect((await left.receivePictureFromPhone(await aPhonesPicture())).contentId).toBe(contentId)
  expect(await show()).toMatchObject([{ reuploaded: true }, { success: true }, { success: true }])
  expect(left.gallery.current).not.toBe(contentId)
})

test('a TV that lists nothing for a moment after it has woken up doesn’t get its piece of a scene again', async () => {
  const { tvs, show, host } = await openScene()
  host.tvServices.limits!.emptyArtList = 1000
  const [left] = tvs
  const { answers } = left.behaviour
  left.behaviour.answers = { ...answers, get_content_list: { fields: { content_list: '[]' } } }
  setTimeout(() => (left.behaviour.answers = answers), 500)
  expect((await show())[0]).toEqual({ tvKey: 'left', success: true })
})

test('an upright TV that has lost its photo gets the same part of it again', async () => {
  const { tvs, show, scene } = await openScene()
  const [, middle] = tvs
  const shown = async () => {
    const picture = await readPixels(
      await middle.pictures.originalFile(middle.gallery.find(middle.gallery.current)!),
    )
    return [picture.at(5, 5), picture.at(picture.width - 5, picture.height - 5)].flat()
  }
  const before = await shown()
  middle.deletePiece(scene.items[1]!.contentId!)
  expect(await show()).toMatchObject([{}, { reuploaded: true }, {}])
  const change = (await shown()).map((value, at) => Math.abs(value - before[at]!))
  expect(Math.max(...change)).toBeLessThan(4)
})

test('each TV gets its own framing of the same photo, every time', async () => {
  const { ask, tvs } = await createHostWithThreeTvWall()
  const localPath = await createGradientPicture()
  const save = (item: SceneSaveItem) => ask('scenes.save', { name: 'One', items: [item] }) as Promise<Scene>
  const show = async ({ id }: Scene) => {
    await ask('scenes.show', id)
    const shown = ((await ask('scenes.list')) as Scene[]).find((scene) => scene.id === id)!.items[0]!
    const tv = tvs[panels.findIndex(({ tvKey }) => tvKey === shown.tvKey)]!
    const picture = await readPixels(await tv.pictures.originalFile(tv.gallery.find(shown.contentId)!))
    return { ...shown, tv, redness: picture.at(picture.width / 2, picture.height / 2)[0] }
  }
  const frame = (tvKey: string, cropSelection?: CropPct) => {
    const recipe = cropSelection ? buildArtworkRecipe({ cropSelection }) : null
    const variantKey = buildArtworkVariantKey(recipe)
    const artwork = artworkFromRecord({
      localPath,
      recipe,
      variantKey,
      trackAsDistinctVariant: recipe !== null,
    })
    return save({ tvKey, tvName: null, source: { kind: 'local', localPath, recipe, title: null, artwork } })
  }
  const part = { yPct: 0, widthPct: 0.25, heightPct: 0.25 }
  let hanging = [
    await show(await frame('right')),
    await show(await frame('left', { ...part, xPct: 0 })),
    await show(await frame('left', { ...part, xPct: 0.75 })),
  ]
  const framings = hanging.map(({ redness }) => redness)
  expect(new Set(framings).size).toBe(3)
  for (let time = 1; time <= 2; time++) {
    const scenes = []
    for (const { tvKey, contentId } of hanging) {
      scenes.push(await save({ tvKey, tvName: null, contentId, thumbData: null }))
    }
    for (const { tv, contentId } of hanging) tv.deletePiece(contentId!)
    hanging = []
    for (const scene of scenes) hanging.push(await show(scene))
    expect(hanging.map(({ redness }) => redness)).toEqual(framings)
  }
})

test('a collage from another computer is made from its recipe, not from its thumbnail', async () => {
  const { host } = await createHostWithThreeTvWall()
  const art = await aPhonesPicture()
  const museum = await startWebServer(({ path }) => (path === '/art' ? { body: art } : { status: 404 }))
  onTestFinished(() => museum.close())
  const cell = { image: { id: 1, original: null, source: 'museum', urls: { full: `${museum.origin}/art` } } }
  const recipe = buildCollageRecipe({ orientationMode: 'landscape', cells: [cell, cell] })
  const source = { kind: 'remote', url: `${museum.origin}/thumbnail`, recipe, title: null } as const
  for (const [orientation, width] of [
    ['landscape', 3840],
    ['portrait', 2160],
  ] as const) {
    const file = await makeTvFileFromSource(host, source, { orientation })
    expect((await sharp(file).metadata()).width).toBe(width)
  }
})

test('an upright TV that has lost a photo with a landscape mat gets the photo without parts of the mat', async () => {
  const { ask, host, send, tvs } = await createHostWithThreeTvWall()
  const pictureArea = { xPct: 0.25, yPct: 0.25, widthPct: 0.5, heightPct: 0.5 }
  const sourceImage = { id: 'local-1', original: null, title: 'Lake', pictureArea }
  const request = { imagePath: await createGradientPicture(), sourceImage }
  const { artifact } = (await ask('collections.saveToDownloads', request)) as SavedDownload
  const { localPath } = artifact
  await send({ mode: 'same', imagePath: localPath, artwork: { ...sourceImage, localPath } })
  const { setup: scene } = (await ask('walls.saveCurrent', 'wall', 'Evening')) as { setup: Scene }
  const middle = tvs[1]!
  middle.deletePiece(scene.items[1]!.contentId!)
  expect(await ask('scenes.show', scene.id)).toMatchObject([{}, { reuploaded: true }, {}])
  const shown = middle.gallery.find(host.scenes.get(scene.id)!.items[1]!.contentId)!
  const [, green] = (await readPixels(await middle.pictures.originalFile(shown))).at(5, 5)
  expect(green / 255).toBeCloseTo(pictureArea.yPct, 1)
})

test.each(['photo with a mat', 'museum picture'])(
  'TVs that have lost their part of a %s get the same part again, also after the wall was rearranged',
  async (kind) => {
    const { ask, host, send, tvs } = await createHostWithThreeTvWall()
    const imagePath = await createGradientPicture()
    const museum = await startWebServer(() => ({ body: readFileSync(imagePath) }))
    onTestFinished(() => museum.close())
    const pictureArea = { xPct: 0.25, yPct: 0.25, widthPct: 0.5, heightPct: 0.5 }
    const artwork =
      kind === 'museum picture'
        ? artworkFromRecord({ id: 7, source: 'met', title: 'Sea', urls: { full: `${museum.origin}/sea` } })
        : artworkFromRecord({ id: 'own', isLocal: true, localPath: imagePath, title: 'Sea', pictureArea })
    await send({ imagePath, artwork, framing: { zoom: 1.5, cx: 0.4, cy: 0.6 } })
    const readCorners = () =>
      Promise.all(
        tvs.map(async ({ gallery, pictures }) => {
          const picture = await readPixels(await pictures.originalFile(gallery.find(gallery.current)!))
          return [picture.at(5, 5), picture.at(picture.width - 5, picture.height - 5)].flat()
        }),
      )
    const before = await readCorners()
    const rearranged = panels.map((panel) => ({ ...panel, x: -2 * panel.x }))
    const [wall] = host.settings.current().walls
    const replaceParts = async (name: string) => {
      const { setup: scene } = (await ask('walls.saveCurrent', 'wall', name)) as { setup: Scene }
      await host.settings.replaceWalls([{ ...wall!, panels: rearranged }])
      for (const [index, { contentId }] of scene.items.entries()) tvs[index]!.deletePiece(contentId!)
      const reuploaded = { success: true, reuploaded: true }
      expect(await ask('scenes.show', scene.id)).toMatchObject([reuploaded, reuploaded, reuploaded])
      const changes = (await readCorners()).flat().map((value, at) => Math.abs(value - before.flat()[at]!))
      expect(Math.max(...changes)).toBeLessThan(4)
      await ask('scenes.delete', scene.id)
    }
    await replaceParts('Evening')
    // A scene has sent the three parts of the picture again. They can be saved in another scene too.
    await replaceParts('Night')
    // No TV has the whole picture, so a sync would still send it.
    expect(await host.sentArt.findTvsWithAnyFraming([artwork])).toMatchObject([{ tvs: [] }])
  },
)

test('a catalogue picture that was framed for another orientation is made for the way the TV hangs now', async () => {
  const { host } = await createHostWithThreeTvWall()
  const art = await aPhonesPicture()
  const museum = await startWebServer(() => ({ body: art }))
  onTestFinished(() => museum.close())
  const recipe = buildArtworkRecipe({ orientationMode: 'landscape', matSettings: { enabled: true } })
  const source = { kind: 'remote', url: `${museum.origin}/art`, recipe, title: null } as const
  const file = await makeTvFileFromSource(host, source, { orientation: 'portrait' })
  expect((await sharp(file).metadata()).width).toBe(2160)
})

test('a photo that a TV has already isn’t sent again for a scene if the user keeps all of it', async () => {
  const { ask, tvs } = await createHostWithThreeTvWall()
  const localPath = await createGradientPicture(3840, 2160)
  const artwork = artworkFromRecord({ id: 'own', isLocal: true, localPath, title: 'Sea' })
  const [tv] = tvs
  await ask('image.upload', localPath, { ip: tv!.ip }, artwork)
  const before = tv!.gallery.pieces.length
  const cropSelection = { xPct: 0, yPct: 0, widthPct: 1, heightPct: 1 }
  const recipe = buildArtworkRecipe({ orientationMode: 'landscape', cropSelection })
  const source = { kind: 'local', localPath, recipe, title: 'Sea', artwork: { ...artwork, recipe } }
  const { id } = (await ask('scenes.save', { name: 'Evening', items: [{ tvKey: 'left', source }] })) as Scene
  expect(await ask('scenes.show', id)).toMatchObject([{ success: true }])
  expect(tv!.gallery.pieces).toHaveLength(before)
})

test.each([
  ['their own scene, their account learns', 'ben', true],
  ['another user’s scene, their account doesn’t learn', 'anna', false],
])('when users show %s which painting was sent', async (_, owner, isTold) => {
  const { host, ask } = await createHostWithThreeTvWall()
  const painting = await aPhonesPicture()
  const server = await startWebServer(() => ({ body: painting }))
  onTestFinished(() => server.close())
  const url = `${server.origin}/painting`
  const artwork = artworkFromRecord({ id: 'p', source: 'ai-art', title: 'Our garden', urls: { full: url } })
  const source = { kind: 'remote', url, recipe: null, title: null, artwork } as const
  host.account.setSession({ id: owner, email: null }, 'token')
  const items = [{ tvKey: 'left', tvName: null, source }]
  const { id } = (await ask('scenes.save', { name: 'Evening', items })) as Scene
  host.account.setSession({ id: 'ben', email: null }, 'token')
  const request = vi.spyOn(host.account, 'request').mockResolvedValue({})

  expect(await ask('scenes.show', id)).toMatchObject([{ success: true }])
  await host.sentArtCloudSync.flush()
  expect(JSON.stringify(request.mock.calls).includes('Our garden')).toBe(isTold)
})

test('an automation’s scene appears on a TV after a film, and a missing photo file is reported', async () => {
  const { tvs, photos, scene, host } = await openScene()
  const [left, middle] = tvs
  left.art.setArtMode(false)
  middle.deletePiece(scene.items[1]!.contentId!)
  rmSync(photos[1]!.imagePath)
  const shown = left.gallery.current
  left.gallery.current = 'MY_F0001'
  expect(await showSceneForAutomation(host, scene.id, null)).toEqual([
    { tvKey: 'left', success: true, reason: 'waits-for-art-mode' },
    { tvKey: 'middle', success: false, error: 'The original file is no longer on this computer.' },
    { tvKey: 'right', success: true },
  ])
  expect(left.art.artMode).toBe(false)
  expect(left.gallery.current).toBe(shown)
})

test('a scene can send a photo again after the photo’s collection was deleted', async () => {
  const { ask, host, tvs } = await createHostWithThreeTvWall()
  const saveFolder = testFolder()
  await writeLibrary(saveFolder, { trip: { photos: [1] } })
  await host.settings.updateLibraryPreferences({ saveFolderPath: saveFolder })
  await host.library.configureLibrary(host.settings.current().library)
  const [{ localPath }] = (await host.library.getLocalArtifacts('trip')) as [LocalArtifact]
  const source = { kind: 'local', localPath, recipe: null, title: 'Trip' }
  const { id } = (await ask('scenes.save', { name: 'Trip', items: [{ tvKey: 'left', source }] })) as Scene
  await ask('scenes.show', id)
  await host.library.deleteCollection('trip')
  tvs[0]!.deletePiece(tvs[0]!.gallery.current!)
  expect(await ask('scenes.show', id)).toEqual([
    { tvKey: 'left', success: true, reuploaded: true, firstSend: false },
  ])
})

test('a scene can contain pieces that its TVs have already and art that is sent at the first showing', async () => {
  const { ask, tvs, photos } = await openScene()
  const tvArt = (await ask('scenes.tvLibrary', 'left')) as {
    current: string
    items: { contentId: string }[]
  }
  expect(tvArt.items).toHaveLength(tvs[0].gallery.pieces.length)
  expect(tvArt.items.at(-1)).toMatchObject({ contentId: tvArt.current, title: 'For the left' })

  const { imagePath: localPath } = photos[0]!
  const request: SceneSaveRequest = {
    name: 'Mixed',
    emoji: '🌙',
    color: 'red',
    items: [
      { tvKey: 'left', tvName: null, contentId: 'MY_F0001' },
      { tvKey: 'right', tvName: null, source: { kind: 'local', localPath, recipe: null, title: 'New' } },
      { tvKey: 'middle', tvName: null },
    ],
  }
  const scene = (await ask('scenes.save', request)) as Scene
  expect(scene).toMatchObject({ name: 'Mixed', emoji: '🌙', color: null, wallId: null, items: [{}, {}] })
  expect(scene.items[1]).toMatchObject({
    tvName: 'right',
    contentId: null,
    thumb: expect.stringMatching(/jpg$/),
  })

  const show = () => ask('scenes.show', scene.id)
  expect(await show()).toMatchObject([{ success: true }, { success: true, firstSend: true }])
  expect(await show()).toEqual([
    { tvKey: 'left', success: true },
    { tvKey: 'right', success: true },
  ])
  await expect(ask('scenes.save', { ...request, items: [{ tvKey: 'left' }] })).rejects.toThrow('Choose art')
})

const panelsOf = (...tvKeys: string[]) => tvKeys.map((tvKey) => ({ tvKey }))
const walls = [
  { id: 'single', panels: panelsOf('den') },
  { id: 'three', panels: panelsOf('a', 'b', 'c') },
] as Wall[]
test.each([
  ['on every TV of a wall', 'abc', null, 'three'],
  ['on only some of them', 'ab', null, null],
  ['on only some of them, when it was that wall’s before', 'ab', 'three', 'three'],
  ['on a TV that isn’t on its wall', 'abcd', 'three', null],
  ['on a TV that was removed from Orvella and its wall', 'abx', 'three', 'three'],
  ['whose wall was deleted', 'ab', 'two', null],
])('keepWallOrFindOneWithSameTvs returns the right wall for a scene %s', (_, tvKeys, before, wallId) => {
  const home = { walls, savedTvKeys: ['a', 'b', 'c', 'd', 'den'] }
  expect(keepWallOrFindOneWithSameTvs(new Set(tvKeys), home, before)).toBe(wallId)
  expect(keepWallOrFindOneWithSameTvs(new Set(['den']), home)).toBeNull()
})
