// @vitest-environment jsdom
import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import sharp, { type Sharp } from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createToolContext } from '../host/assistant/assistantService'
import { Chat } from '../host/assistant/chat'
import { createToolHandlers } from '../host/assistant/tools/toolHandlers'
import { startScheduler } from '../host/automations/startScheduler'
import { createTestHostWithTvs } from '../host/bridge/testHostWindow'
import { computeFileHash } from '../host/storage/fileHash'
import type { Artwork } from '../shared/artwork'
import { artworkFromRecord } from '../shared/artwork/artworkRecords'
import { pictureSettings, type PicturePreferences } from '../shared/bridge/settings'
import { DEFAULT_MAT_COLOR, getTargetDimensions } from '../shared/frameMatting'
import { startArtServer } from '../simulators/art/artServer'
import { works } from '../simulators/art/works'
import { startHome } from '../simulators/home'
import { appStore } from '../ui/appStore'
import { testCollection } from '../ui/collections/testCollection'
import { renderEditorCollage } from '../ui/send/collage/saving/renderCollage'
import { initialCollageEditorState } from '../ui/send/collage/state/initialCollageEditorState'
import { savePictureToTempFile } from '../ui/send/framing/savePictureToTempFile'
import { deliver } from '../ui/send/sending/deliver'
import type { Delivery } from '../ui/send/sending/delivery'
import { readingTimes } from '../ui/send/sending/showDeliveryResult'
import { connectWindowCode } from './startTestHostAndAccount'

type SettingName = keyof PicturePreferences

/** All ways by which a picture gets to a TV. Each function sends the given picture to the TV. */
const ways = {
  'a single picture': (_, image) => sendFromWindow({ pictures: [{ image }] }),
  'a batch': (_, image) => sendFromWindow({ pictures: [{ image, framing: 'automatic' }], isBatch: true }),
  async 'a collage'(_, image) {
    const orientation = appStore.getState().orientationMode.value
    const { collage } = initialCollageEditorState({ images: [image] }, orientation)
    const { artwork } = await renderEditorCollage(collage, orientation, () => {})
    return sendFromWindow({ pictures: [{ image: artwork, framing: 'finished' }], isSendOnly: true })
  },
  'a synced collection': ({ tvKey }, picture) => syncCollection(tvKey, 'catalogue', [picture]),
  'a synced collection with files': ({ tvKey }) => syncCollection(tvKey, 'files', []),
  'an automation for one TV': (home, artwork) => runAutomation(home, { artwork }),
  'an automation for all TVs': (home, artwork) => runAutomation(home, { artwork, target: { kind: 'all' } }),
  'a scene': ({ ask, scene }) => ask('scenes.show', scene.id),
  'a picture across a wall': (home, picture) => sendToWall(home, 'split', picture),
  'a picture for each TV of a wall': (home, picture) => sendToWall(home, 'same', picture),
  'an AI app': ({ tools }, { urls }) => tools.send_art_to_tv!({ image_url: urls!.full }, new Chat()),
} satisfies Record<string, (home: Home, picture: Artwork) => Promise<unknown>>

type Way = keyof typeof ways
const wayNames = Object.keys(ways) as Way[]

/** The ways that a setting doesn't concern. Each entry needs a reason that a user would agree with. */
const unconcerned: { [Name in SettingName]?: Way[] } = {
  // On a wall, the user arranges each TV as it hangs.
  orientationMode: ['a picture across a wall', 'a picture for each TV of a wall'],
}

test('each picture setting has an effect on all ways by which pictures get to a TV', async () => {
  const home = await startHomeWithoutKnownOrientation()
  const usual = await sendOnAllWays(home)
  expect(wayNames.filter((way) => !usual[way].isNewOnTv)).toEqual([])

  for (const [key, [usualValue, ...otherValues]] of Object.entries<readonly unknown[]>(pictureSettings)) {
    const name = key as SettingName
    for (const value of otherValues) {
      await home.changeSetting(name, value)
      expectEffectOnAllWays(name, value, usual, await sendOnAllWays(home))
    }
    await home.changeSetting(name, usualValue)
  }
})

/** Photos that aren't stored as red, green and blue with 8 bits each. */
const unusualPhotos = {
  'a black and white photo': (photo) => photo.toColourspace('b-w').jpeg(),
  'a transparent picture': (photo) => photo.ensureAlpha(0.5).png(),
  'a picture with 16 bits per colour': (photo) => photo.toColourspace('rgb16').png(),
  'a picture for print': (photo) => photo.toColourspace('cmyk').jpeg(),
} satisfies Record<string, (photo: Sharp) => Sharp>

test('each picture setting changes unusual photos like usual ones with the same colours', async () => {
  const home = await startHomeWithoutKnownOrientation()
  const photo = sharp({ create: { ...getTargetDimensions('landscape'), channels: 3, background: '#b07850' } })
  const colorOnTv = async (localPath: string) => {
    for (const { contentId } of [...home.tv.gallery.pieces]) home.tv.deletePiece(contentId)
    await runAutomation(home, { artwork: { id: localPath, localPath } })
    const file = await home.tv.pictures.originalFile(home.tv.gallery.pieces[0]!)
    return [...(await sharp(file).resize(1, 1).raw().toBuffer())]
  }
  for (const [kind, encode] of Object.entries(unusualPhotos)) {
    const unusual = join(home.desktop.paths.pictures, kind)
    const usual = `${unusual}, as a usual JPEG`
    await encode(photo.clone()).toFile(unusual)
    await sharp(unusual).flatten({ background: DEFAULT_MAT_COLOR }).jpeg({ quality: 100 }).toFile(usual)
    for (const [name, values] of Object.entries<readonly unknown[]>(pictureSettings)) {
      // The default comes last, so that it is in effect for the next setting.
      for (const value of values.toReversed()) {
        await home.changeSetting(name as SettingName, value)
        const expected = (await colorOnTv(usual)).map((channel) => expect.closeTo(channel, -1))
        expect.soft(await colorOnTv(unusual), `${kind}, if ${name} is ${value}`).toEqual(expected)
      }
    }
  }
})

function expectEffectOnAllWays(name: SettingName, value: unknown, usual: Outcomes, changed: Outcomes) {
  const isSentDifferently = (way: Way) => changed[way].isNewOnTv
  const isSavedDifferently = (way: Way) => `${changed[way].saved}` !== `${usual[way].saved}`
  const changesTvs = wayNames.some(isSentDifferently)
  if (!changesTvs && !wayNames.some(isSavedDifferently)) {
    const problem = `If ${name} is ${value}, TVs get the same files as before, and the same copies are saved.`
    return expect.soft(null, `${problem} ${advice}`).toBe('an effect')
  }
  const without = changesTvs
    ? wayNames.filter((way) => !isSentDifferently(way))
    : wayNames.filter((way) => usual[way].saved.length > 0 && !isSavedDifferently(way))
  const rule = `If ${name} is ${value}, this must change the pictures on all ways.`
  const exception = "If a setting doesn't concern a way, add the reason to `unconcerned`."
  expect
    .soft(without, `${rule} It changes nothing on the ways listed here. ${advice} ${exception}`)
    .toEqual(unconcerned[name] ?? [])
}

const advice = 'The comment of `pictureSettings` (shared/bridge/settings.ts) says where its rule belongs.'

type Home = Awaited<ReturnType<typeof startHomeWithoutKnownOrientation>>

/** Starts a host, the window's code, and a TV that can't tell how it hangs, so that `orientationMode` counts. */
async function startHomeWithoutKnownOrientation() {
  Object.assign(readingTimes, { finishing: 1, beforeQuestion: 1, withoutQuestion: 1, batchDone: 1 })
  const answers = { get_current_rotation: { error: '-1' } }
  const [art, { lan, tvs, stop }] = await Promise.all([
    startArtServer(),
    startHome({ tvs: [{ kind: 'frame-2022', person: 'allows', pieces: 0, answers }] }),
  ])
  const window = createTestHostWithTvs(lan)
  onTestFinished(async () => {
    window.close()
    stop()
    await art.close()
  })
  const { host, ask, desktop } = window
  connectWindowCode(host)
  const tv = tvs[0]!
  const { id: tvKey, ip, name } = tv
  await window.saveTvs({ ip, name, deviceKey: tvKey })
  await ask('tvConnection.connect', { ip })
  await appStore.getActions().tvManagement.loadSelectedTVs()

  const library = join(desktop.paths.pictures, 'Orvella')
  mkdirSync(library)
  await ask('settings.updateLibraryPreferences', { saveFolderPath: library })
  const pictures = works.map(({ id, title }) => {
    const urls = { full: `${art.origin}/works/${id}.jpg?w=400` }
    return artworkFromRecord({ id: `row ${id}`, image_id: id, source: 'met', title, urls })
  })
  const [ofCollection, ofScene] = pictures.splice(0, 2) as [Artwork, Artwork]
  await ask('collections.appendToLocal', { collectionId: 'files', remoteImages: [ofCollection] })
  const source = {
    kind: 'remote',
    url: ofScene.urls!.full!,
    title: null,
    recipe: null,
    artwork: ofScene,
  } as const
  const scene = (await host.scenes.create('Evening', [{ tvKey, tvName: null, contentId: null, source }]))!

  // The automations use their stored pictures, because no page answers.
  vi.spyOn(host.mainWindowRequests, 'ask').mockRejectedValue(new Error('There is no page'))
  host.windows.noteOpened()
  await startScheduler(host)

  const changeSetting = async (name: SettingName, value: unknown) => {
    appStore.getActions()[name].set(value as never)
    await ask('settings.updatePicturePreferences', { [name]: value })
  }
  for (const [name, [usual]] of Object.entries(pictureSettings))
    await changeSetting(name as SettingName, usual)
  return {
    ...{ ask, desktop, tv, tvKey, scene, pictures, changeSetting },
    tools: createToolHandlers(createToolContext(host)),
    /** The hashes of all files that the TV has got so far. */
    sent: new Set<string>(),
    listSavedFiles: () =>
      readdirSync(library, { recursive: true, encoding: 'utf8' })
        .filter((file) => file.endsWith('.jpg'))
        .map((file) => join(library, file)),
  }
}

type Outcomes = Record<
  Way,
  {
    /** Whether the TV got a file that it never had before. */
    isNewOnTv: boolean
    /** The hashes of the copies that were saved on this computer. */
    saved: string[]
  }
>

/** Sends a picture on each way. Each way has its own picture, which is the same in all calls. */
async function sendOnAllWays(home: Home): Promise<Outcomes> {
  const { ask, tv, tvKey, sent, pictures, listSavedFiles } = home
  const outcomes = {} as Outcomes
  // Orvella doesn't send pictures that the TV still has.
  for (const { contentId } of [...tv.gallery.pieces]) tv.deletePiece(contentId)
  for (const [index, way] of wayNames.entries()) {
    const earlier = { sent: sent.size, saved: listSavedFiles() }
    await ways[way](home, pictures[index]!)
    for (const piece of tv.gallery.pieces)
      sent.add(
        createHash('sha1')
          .update(await tv.pictures.originalFile(piece))
          .digest('hex'),
      )
    const files = listSavedFiles()
    expect(files, `${way}: a send must not delete files of the library`).toEqual(
      expect.arrayContaining(earlier.saved),
    )
    const added = files.filter((file) => !earlier.saved.includes(file))
    const saved = await Promise.all(added.map(computeFileHash))
    const presences = await ask(
      'tvTracking.getStatuses',
      saved.map((fileHash) => ({ fileHash })),
    )
    expect(presences, `${way}: saved copies must be marked as on the TV`).toEqual(
      saved.map(() => ({ tvs: [expect.objectContaining({ tvKey })] })),
    )
    outcomes[way] = { isNewOnTv: sent.size > earlier.sent, saved }
  }
  return outcomes
}

const sendFromWindow = (delivery: Omit<Delivery, 'tv'>) =>
  deliver({ ...delivery, tv: appStore.getState().tvManagement.selectedTVs[0]! })

function syncCollection(tvKey: string, collectionId: string, remoteImages: Artwork[]) {
  const { setCollections, applyCollectionToTv } = appStore.getActions().userCollections
  setCollections([testCollection({ id: collectionId, remoteImages })])
  return applyCollectionToTv({ collectionId, tvKey })
}

async function runAutomation({ ask, tvKey }: Home, params: object) {
  const action = { type: 'display-specific-artwork', params: { collectionId: 'sea', ...params } }
  const automation = { name: 'Morning', targetType: 'specific-tv', targetDeviceKey: tvKey, action }
  const { id } = (await ask('scheduler.create', automation)) as { id: string }
  return ask('scheduler.runNow', id)
}

async function sendToWall({ ask, tvKey }: Home, mode: 'split' | 'same', artwork: Artwork) {
  const panels = [{ tvKey, x: 0, y: 0, sizeInches: 55, orientation: 'landscape' }]
  return ask('walls.send', { mode, panels, imagePath: await savePictureToTempFile(artwork), artwork })
}
