import { mkdirSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { createToolContext } from '../host/assistant/assistantService'
import { Chat } from '../host/assistant/chat'
import { addressWithIds } from '../host/assistant/tools/ownArtwork'
import { createToolHandlers } from '../host/assistant/tools/toolHandlers'
import { startScheduler } from '../host/automations/startScheduler'
import { createTestHostWithTvs } from '../host/bridge/testHostWindow'
import type { Artwork } from '../shared/artwork'
import type { SceneItemSource } from '../shared/bridge/scenesAndWalls'
import { largestNonThumbnailUrlOf } from '../shared/artwork/artworkReaders'
import { startHome } from '../simulators/home'
import type { TvOptions } from '../simulators/tv/simulatedTv'
import { appStore } from '../ui/appStore'
import { makeArtworkSnapshot } from '../ui/automations/form/makeArtworkSnapshot'
import { toReproducibleReference } from '../ui/collections/records/accountImageRecords'
import { testCollection } from '../ui/collections/testCollection'
import { buildSceneItemSource, loadPictureToFrame } from '../ui/scenes/composer/sceneForm'
import { fitToAdjustment } from '../ui/send/importing/importFraming'
import { renderEditorCollage } from '../ui/send/collage/saving/renderCollage'
import { initialCollageEditorState } from '../ui/send/collage/state/initialCollageEditorState'
import { deliver } from '../ui/send/sending/deliver'
import type { Delivery } from '../ui/send/sending/delivery'
import { readingTimes } from '../ui/send/sending/showDeliveryResult'
import { noArt } from '../ui/walls/art/wallArt'
import { buildWallSendRequest } from '../ui/walls/art/wallSend'
import { createStagedArt, withVersionForOtherOrientation } from '../ui/walls/art/tray/createStagedArt'
import { connectWindowCode } from './startTestHostAndAccount'

/**
 * All ways by which a picture gets to a TV. Each function sends the given picture to the TV. The picture is one of a
 * catalogue, or a file of the library in a collection of its own.
 */
export const ways = {
  'a single picture': (_, image) =>
    sendFromWindow({ pictures: [{ image, framing: image.localPath ? 'fitted' : 'automatic' }] }),
  'a batch': (_, image) => sendFromWindow({ pictures: [{ image }], isBatch: true }),
  async 'a collage'(home, image) {
    const orientation = home.hangs ?? appStore.getState().orientationMode.value
    const { collage } = initialCollageEditorState({ images: [image] }, orientation)
    const { artwork } = await renderEditorCollage(collage, orientation, () => {})
    return sendFromWindow({ pictures: [{ image: artwork, framing: 'finished' }], isSendOnly: true })
  },
  'a synced collection': ({ tvKey }, picture) =>
    syncCollection(tvKey, collectionOf(picture) ?? 'catalogue', accountRowsOf(picture)),
  'a synced collection with files': ({ tvKey }, picture) =>
    syncCollection(tvKey, collectionOf(picture) ?? 'files', []),
  'an automation for one TV': (home, picture) => runAutomation(home, picture),
  'an automation for all TVs': (home, picture) => runAutomation(home, picture, { target: { kind: 'all' } }),
  'a scene': (home, picture) => showInScene(home, sourceOf(picture)),
  async 'a new scene'(home, picture) {
    const orientation = home.hangs ?? 'landscape'
    const image = await loadPictureToFrame(picture, orientation)
    // If the file contains a mat, the crop dialog starts with only the picture inside the mat, so this does, too.
    const adjustment = fitToAdjustment('fill', image.pictureArea ?? undefined)
    return showInScene(home, buildSceneItemSource(image, adjustment, orientation)!)
  },
  'a picture across a wall': (home, picture) => sendToWall(home, 'split', picture),
  'a picture for each TV of a wall': (home, picture) => sendToWall(home, 'same', picture),
  'an AI app': ({ askWindow, tools }, picture) => {
    const address = picture.urls!.full!
    const send = (image_url: string) => tools.send_art_to_tv!({ image_url }, new Chat())
    if (!picture.localPath) return send(address)
    askWindow.mockResolvedValueOnce(picture)
    return send(addressWithIds(address, { collectionId: 'sea', artworkId: 'painting' }))
  },
} satisfies Record<string, (home: Home, picture: Artwork) => Promise<unknown>>

export type Way = keyof typeof ways
export const wayNames = Object.keys(ways) as Way[]

export type Home = Awaited<ReturnType<typeof startHomeWithLibrary>>

/** Starts a host with an empty library, the window's code, and a TV. */
export async function startHomeWithLibrary(options: TvOptions) {
  Object.assign(readingTimes, { finishing: 1, beforeQuestion: 1, withoutQuestion: 1, batchDone: 1 })
  const { lan, tvs, stop } = await startHome({
    tvs: [{ kind: 'frame-2022', person: 'allows', pieces: 0, ...options }],
  })
  const window = createTestHostWithTvs(lan)
  onTestFinished(() => {
    window.close()
    stop()
  })
  const { host, ask, desktop } = window
  connectWindowCode(host)
  const tv = tvs[0]!
  const { id: tvKey, ip, name } = tv
  await window.saveTvs({ ip, name, deviceKey: tvKey, orientation: options.hangs })
  await ask('tvConnection.connect', { ip })
  await appStore.getActions().tvManagement.loadSelectedTVs()

  const library = join(desktop.paths.pictures, 'Orvella')
  mkdirSync(library)
  await ask('settings.updateLibraryPreferences', { saveFolderPath: library })

  // The automations use their stored pictures, because no page answers.
  const askWindow = vi.spyOn(host.mainWindowRequests, 'ask').mockRejectedValue(new Error('There is no page'))
  host.windows.noteOpened()
  await startScheduler(host)
  return {
    ...{ host, ask, desktop, tv, tvKey, library, askWindow, hangs: options.hangs },
    tools: createToolHandlers(createToolContext(host)),
  }
}

const sendFromWindow = (delivery: Omit<Delivery, 'tv'>) =>
  deliver({ ...delivery, tv: appStore.getState().tvManagement.selectedTVs[0]! })

/** The library names the folder of a file's collection after the collection's id. */
const collectionOf = ({ localPath }: Artwork) => localPath && basename(dirname(dirname(localPath)))

/** What the account has of a file: its catalogue picture with the framing, or nothing if it is a user's own photo. */
const accountRowsOf = (picture: Artwork): Artwork[] =>
  picture.localPath ? [toReproducibleReference(picture) ?? []].flat() : [picture]

function syncCollection(tvKey: string, collectionId: string, remoteImages: Artwork[]) {
  const { setCollections, applyCollectionToTv } = appStore.getActions().userCollections
  setCollections([testCollection({ id: collectionId, remoteImages })])
  return applyCollectionToTv({ collectionId, tvKey })
}

async function runAutomation({ ask, tvKey }: Home, picture: Artwork, params?: object) {
  const artwork = makeArtworkSnapshot(picture)
  const action = { type: 'display-specific-artwork', params: { collectionId: 'sea', artwork, ...params } }
  const automation = { name: 'Morning', targetType: 'specific-tv', targetDeviceKey: tvKey, action }
  const { id } = (await ask('scheduler.create', automation)) as { id: string }
  return ask('scheduler.runNow', id)
}

function sourceOf(artwork: Artwork): SceneItemSource {
  const { localPath, title = null, recipe = null } = artwork
  const shared = { title, recipe, artwork }
  return localPath
    ? { kind: 'local', localPath, ...shared }
    : { kind: 'remote', url: largestNonThumbnailUrlOf(artwork)!, ...shared }
}

async function showInScene({ host, ask, tvKey }: Home, source: SceneItemSource) {
  const scene = await host.scenes.create('Evening', [{ tvKey, tvName: null, contentId: null, source }])
  return ask('scenes.show', scene!.id)
}

async function sendToWall(
  { ask, tvKey, hangs = 'landscape' }: Home,
  arrangement: 'split' | 'same',
  artwork: Artwork,
) {
  const panels = [{ tvKey, x: 0, y: 0, sizeInches: 55, orientation: hangs }]
  const staged = [await withVersionForOtherOrientation((await createStagedArt(artwork))!, artwork)]
  const wall = { id: 'wall', name: 'Hall', gapCm: 5, bezel: 'gray', panels } as const
  return ask('walls.send', buildWallSendRequest(wall, { ...noArt, staged, arrangement }))
}
