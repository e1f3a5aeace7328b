// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { createFakeBridge } from '../../../shared/bridge/fake'
import type { SceneItem, SceneTvPiece } from '../../../shared/bridge/scenesAndWalls'
import { buildCollageRecipe } from '../../../shared/collageLayouts'
import { buildArtworkRecipe } from '../../../shared/frameMatting'
import { installTestBridge } from '../../bridge'
import { fitToAdjustment } from '../../send/importing/importFraming'
import {
  buildSceneItemSource,
  buildSceneSaveRequest,
  composerTvs,
  loadPictureToFrame,
  type SceneSlots,
} from './sceneForm'
import { sceneArtworkFromFile } from './SceneMacTab'
import { sortCurrentThenLatest } from './SceneTvArtTab'
import { queueThumbnailLoad } from './queueThumbnailLoad'

const hall = { ip: '10.0.0.1', deviceKey: 'hall', customName: 'Hall', orientation: 'portrait' as const }
const kept: SceneItem = {
  tvKey: 'attic',
  tvName: 'Attic',
  contentId: 'MY_F1',
  categoryId: null,
  version: '2030:01:01 10:00:00',
  thumb: '/scenes/1.jpg',
  thumbUrl: 'https://a/1.jpg',
  source: null,
}

test('editing a scene keeps its unchanged pieces, also for a TV that is no longer saved', () => {
  const slots: SceneSlots = new Map([
    ['attic', { kind: 'saved', item: kept }],
    ['hall', { kind: 'tv', contentId: 'MY_F2', categoryId: null, thumb: 'data:image/jpeg;base64,AA' }],
  ])
  const tvs = composerTvs([hall, { ...hall, ip: '10.0.0.2' }, { ip: '' }], slots)
  expect(tvs).toEqual([
    { tvKey: 'hall', name: 'Hall', orientation: 'portrait' },
    { tvKey: 'attic', name: 'Attic', orientation: 'landscape', removed: true },
  ])
  expect(
    buildSceneSaveRequest({ id: null, name: ' Evening ', emoji: null, color: null, slots }, tvs),
  ).toEqual({
    id: null,
    name: 'Evening',
    emoji: null,
    color: null,
    items: [
      expect.objectContaining({ tvKey: 'hall', contentId: 'MY_F2', thumbData: 'data:image/jpeg;base64,AA' }),
      { ...kept, orientation: 'landscape' },
    ],
  })
})

test('a painting that was cropped for an upright TV is framed anew for a landscape TV', async () => {
  const getDimensions = () => ({ width: 2160, height: 3840 })
  installTestBridge(createFakeBridge({ image: { getDimensions } }).bridge)
  const cropSelection = { xPct: 0.3, yPct: 0, widthPct: 0.4, heightPct: 1 }
  const saved = {
    localPath: '/7.jpg',
    original: { source: 'met', id: '7' },
    originalRemoteEntry: { urls: { full: 'https://museum.example/7.jpg' } },
    recipe: buildArtworkRecipe({ orientationMode: 'portrait', cropSelection }),
  }
  expect(await loadPictureToFrame(saved, 'portrait')).toBe(saved)
  const framed = await loadPictureToFrame(saved, 'landscape')
  expect(buildSceneItemSource(framed, fitToAdjustment('fill'), 'landscape')).toMatchObject({
    kind: 'remote',
    url: 'https://museum.example/7.jpg',
  })
})

test('the art in a scene is stored with its source and its framing', () => {
  const photo = sceneArtworkFromFile('C:\\Photos\\Last summer.2.jpg')
  expect(photo.title).toBe('Last summer.2')
  expect(buildSceneItemSource(photo, fitToAdjustment('mat'), 'portrait')).toMatchObject({
    kind: 'local',
    localPath: photo.localPath,
    recipe: { orientationMode: 'portrait', mat: { enabled: true } },
    artwork: { kind: 'local', trackAsDistinctVariant: true },
  })
  const museum = {
    id: 7,
    original: null,
    username: 'Met',
    urls: { full: 'https://a/7.jpg', thumb: 'https://a/7s.jpg' },
  }
  expect(buildSceneItemSource(museum, null, 'landscape')).toMatchObject({
    kind: 'remote',
    url: 'https://a/7.jpg',
    title: 'Met',
    recipe: null,
  })
  // The user hasn't framed this picture, so it has `defaultFraming`. Grids then show that the original is on the TV.
  const fitted = buildSceneItemSource(museum, fitToAdjustment('fill'), 'landscape')
  expect(fitted).toMatchObject({
    recipe: { orientationMode: 'landscape' },
    artwork: { defaultFraming: true },
  })
  // A file of the library may already contain a mat, so it isn't the original, although its recipe looks the same.
  const file = { ...museum, assetId: 'a', localPath: '/library/7.jpg' }
  const unchanged = buildSceneItemSource(file, fitToAdjustment('fill'), 'landscape')
  expect(unchanged).toMatchObject({ recipe: fitted!.recipe, artwork: { defaultFraming: false } })
  const cell = { image: { id: 1, original: null, source: 'museum', urls: museum.urls } }
  const recipe = buildCollageRecipe({ cells: [cell, cell] })
  const fromAnotherComputer = buildSceneItemSource(
    { ...museum, recipe },
    fitToAdjustment('fill'),
    'landscape',
  )
  expect(fromAnotherComputer?.recipe).toBe(recipe)
  const slots: SceneSlots = new Map([
    [
      'hall',
      { kind: 'art', image: { id: 1, original: null }, adjustment: fitToAdjustment('fill'), preview: null },
    ],
  ])
  const form = { id: null, name: '', emoji: null, color: null, slots }
  expect(() => buildSceneSaveRequest(form, composerTvs([hall], slots))).toThrow(
    'The art for Hall has no original to send.',
  )
})

test("a TV's art starts with the current piece, and continues with the latest", () => {
  const items = ['a', 'b', 'c', 'd', 'b'].map((contentId) => ({ contentId }) as SceneTvPiece)
  const order = (current: string | null) =>
    sortCurrentThenLatest({ items, current }).map(({ contentId }) => contentId)
  expect([order('c'), order(null), order('gone')]).toEqual(['cbda', 'bdca', 'bdca'].map((ids) => [...ids]))
})

test('four thumbnails load at the same time, and no more after the dialog was closed', async () => {
  let isOpen = true
  const asked: number[] = []
  const answers: (() => void)[] = []
  const loads = Array.from({ length: 8 }, (_, index) =>
    queueThumbnailLoad(
      () => {
        asked.push(index)
        return new Promise<string>((resolve, reject) =>
          answers.push(() => (index === 1 ? reject(new Error()) : resolve(`${index}`))),
        )
      },
      () => isOpen,
    ),
  )
  await Promise.resolve()
  expect(asked).toEqual([0, 1, 2, 3])
  answers.splice(0, 2).forEach((answer) => answer())
  await Promise.all(loads.slice(0, 2))
  await new Promise((resolve) => setTimeout(resolve))
  expect(asked).toEqual([0, 1, 2, 3, 4, 5])
  isOpen = false
  answers.forEach((answer) => answer())
  expect(await Promise.all(loads)).toEqual(['0', null, '2', '3', '4', '5', null, null])
  expect(asked).toHaveLength(6)
})
