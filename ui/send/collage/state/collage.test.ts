// @vitest-environment jsdom
import { describe, expect, test } from 'vitest'
import { artworkFromRecord } from '../../../../shared/artwork/artworkRecords'
import type { Artwork } from '../../../../shared/artwork'
import {
  adaptCollageToOrientation,
  buildCollageRecipe,
  buildCollageVariantKey,
  getCollageDividers,
  getCollageTemplates,
  normalizeCollageSettings,
} from '../../../../shared/collageLayouts'
import { isImageFileDrag, isImportableImage } from '../../importing/importableImages'
import {
  addPhotosToTrayAndSlots,
  changeMat,
  changeSettings,
  chooseTemplateIfEnoughPhotos,
  togglePhotoInSlots,
  selectSlotAndFinishSwap,
  setSlotCrop,
  endSpreadAndFillSlots,
  spreadPhoto,
  beginOrCancelSwap,
  type Collage,
} from './collage'
import { trayPhotoFromFile } from './collagePictures'
import { collageWithMovedDivider, collageWithNudgedDivider } from './collageWithMovedDivider'
import { withCurrentLibraryPaths } from './withCurrentLibraryPaths'
import { initialCollageEditorState } from './initialCollageEditorState'
import { limitPosition } from '../ZoomablePreview'

const photos = (count: number): Artwork[] =>
  Array.from('abcdefghij'.slice(0, count), (id) =>
    artworkFromRecord({ id, source: 'met', urls: { full: `https://a/${id}` } }),
  )
const open = (count: number) => initialCollageEditorState({ images: photos(count) }, 'landscape').collage
const laid = ({ slots }: Pick<Collage, 'slots'>) => slots.map((slot) => slot?.image.id ?? '-').join('')
const idsIn = (collage: Collage) => [collage.settings.templateId, laid(collage)]

const size = { width: 4000, height: 3000 }
const whole = { xPct: 0, yPct: 0, widthPct: 1, heightPct: 1 }
const leftHalf = { ...whole, widthPct: 0.5 }

describe('opening', () => {
  const [a, b, c] = photos(3) as [Artwork, Artwork, Artwork]
  const savedCopyOfB = {
    ...{ id: 'local-asset:7', original: b.original, localPath: '/b.jpg' },
    originalRemoteEntry: b,
  }
  test.each([
    ['without photos, all slots are empty', null, ['two-up', '--']],
    [
      'the largest default template has four slots for five photos',
      { images: photos(5) },
      ['grid-2x2', 'abcd'],
    ],
    [
      'only the chosen photos of a collection are placed',
      { images: [a, savedCopyOfB, c], placed: [c, savedCopyOfB] },
      ['two-up', 'cb'],
    ],
    ['a photo that will be spread is in every slot', { images: [a], spread: true }, ['three-up', 'aaa']],
  ])('%s', (_, entry, expected) => {
    expect(idsIn(initialCollageEditorState(entry, 'landscape').collage)).toEqual(expected)
  })

  test('a saved collage opens unchanged, also if the library has moved', () => {
    const own = {
      original: null,
      assetId: '7',
      isLocal: true,
      localPath: '/old/a.jpg',
      urls: { full: 'local-file:///old/a.jpg' },
    }
    const made = setSlotCrop(initialCollageEditorState({ images: [own, b] }, 'landscape').collage, 0, {
      cropPct: leftHalf,
      imageSize: size,
    })
    const recipeOf = (collage: Collage) => {
      const { settings, slots } = adaptCollageToOrientation(collage, 'landscape')
      return buildCollageRecipe({ collageSettings: settings, cells: [...slots] })
    }
    const recipe = recipeOf(made)
    const edit = { recipe, collectionId: 'sea', image: { original: null } }
    const reopened = initialCollageEditorState({ edit }, 'landscape').collage
    const moved = { ...own, localPath: '/new/a.jpg', urls: { full: 'local-file:///new/a.jpg' } }
    const found = withCurrentLibraryPaths(reopened, [{ localArtifacts: [moved] }])
    expect(found.slots[0]?.image).toBe(found.tray[0])
    expect(found.tray[0]).toMatchObject({ localPath: '/new/a.jpg', urls: moved.urls })
    expect(buildCollageVariantKey(recipeOf(found))).toBe(buildCollageVariantKey(recipe))
    expect(withCurrentLibraryPaths(found, [{ localArtifacts: [moved] }])).toBe(found)
  })
})

describe('templates', () => {
  test('a new template gets the photos in the same order without gaps, if there are enough photos for it', () => {
    const six = togglePhotoInSlots(
      chooseTemplateIfEnoughPhotos(open(6), 'grid-3x2'),
      artworkFromRecord({ id: 'b', source: 'met' }),
    )
    expect(laid(six)).toBe('a-cdef')
    expect(idsIn(chooseTemplateIfEnoughPhotos(six, 'two-up'))).toEqual(['two-up', 'ac'])
    expect(chooseTemplateIfEnoughPhotos(six, 'grid-4x2')).toBe(six)
  })

  test('after a smaller template, a larger one has all photos again, except those that the user has removed', () => {
    const three = togglePhotoInSlots(chooseTemplateIfEnoughPhotos(open(4), 'grid-2x2'), open(4).tray[1]!)
    const cropped = setSlotCrop(three, 3, { cropPct: leftHalf, imageSize: size })
    const again = chooseTemplateIfEnoughPhotos(chooseTemplateIfEnoughPhotos(cropped, 'two-up'), 'grid-2x2')
    expect(laid(again)).toBe('acd-')
    expect(again.slots[2]?.cropPct).toEqual(leftHalf)
  })

  test('choosing the same template again resets the dividers and keeps the photos', () => {
    const before = open(2)
    const moved = collageWithMovedDivider(before, { nodeId: 'root', index: 0, flow: 'main' }, 0.2)
    expect(moved.settings.splits).toEqual({ root: [0.7, 0.3] })
    expect(chooseTemplateIfEnoughPhotos(moved, 'two-up')).toEqual(before)
  })
})

test('a photo keeps its chosen crop after it was in a narrow slot', () => {
  const divider = { nodeId: 'root', index: 0, flow: 'main' } as const
  const cropped = setSlotCrop(open(2), 0, { cropPct: leftHalf, imageSize: size })
  const shown = (collage: Collage) => adaptCollageToOrientation(collage, 'landscape').slots[0]?.cropPct
  const narrow = collageWithMovedDivider(cropped, divider, -1)
  expect(shown(narrow)!.widthPct).toBeLessThan(0.3)
  expect(shown(collageWithMovedDivider(narrow, divider, 0.35))).toEqual(shown(cropped))
})

test.each(['landscape', 'portrait'] as const)(
  'each press of an arrow key moves a divider of every %s template',
  (hangs) => {
    for (const { id } of getCollageTemplates(hangs)) {
      const collage = { ...open(8), settings: normalizeCollageSettings({ templateId: id }) }
      for (const divider of getCollageDividers(hangs, collage.settings)) {
        const positionIn = ({ settings }: Collage) =>
          getCollageDividers(hangs, settings).find(
            ({ nodeId, index, flow }) =>
              nodeId === divider.nodeId && index === divider.index && flow === divider.flow,
          )!.position
        for (const direction of [1, -1] as const) {
          const nudged = collageWithNudgedDivider(collage, divider, direction, hangs)
          expect((positionIn(nudged) - divider.position) * direction).toBeGreaterThan(0.015)
          const back = collageWithNudgedDivider(nudged, divider, -direction as 1 | -1, hangs)
          expect(positionIn(back)).toBeCloseTo(divider.position, 3)
        }
      }
    }
  },
)

test('a click on a photo puts it into the selected or an empty slot, or removes it', () => {
  const four = chooseTemplateIfEnoughPhotos(open(6), 'grid-2x2')
  const [, , c, , e, f] = four.tray as [Artwork, Artwork, Artwork, Artwork, Artwork, Artwork]
  const without = togglePhotoInSlots(four, c)
  expect(laid(without)).toBe('ab-d')
  expect(laid(togglePhotoInSlots(without, e))).toBe('abed')
  expect(laid(togglePhotoInSlots(selectSlotAndFinishSwap(four, 3), f))).toBe('abcf')
})

test('works of two museums with the same number are two photos', () => {
  const [met] = photos(1) as [Artwork]
  const cleveland = { ...met, original: { source: 'cleveland', id: 'a' }, source: 'cleveland' }
  const { collage } = initialCollageEditorState(
    { images: [met, cleveland], placed: [cleveland, met] },
    'landscape',
  )
  expect(collage.slots.map((slot) => slot?.image)).toEqual([cleveland, met])
  expect(togglePhotoInSlots(collage, met).slots.map((slot) => slot?.image)).toEqual([cleveland, undefined])
})

test('a photo can be swapped with another slot, also with an empty one', () => {
  const three = togglePhotoInSlots(open(4), photos(4)[3]!)
  expect(laid(selectSlotAndFinishSwap(beginOrCancelSwap(three, 0), 3))).toBe('-bca')
  expect(selectSlotAndFinishSwap(beginOrCancelSwap(three, 0), 0)).toEqual(three)
})

test.each([
  ['fill empty slots', 2, ['two-up', 'ab'], 1, ['three-up', 'abx']],
  ['lead to a larger template', 4, ['grid-2x2', 'abcd'], 2, ['grid-3x2', 'abcdxx']],
  [
    'stay in the tray if there is no larger template',
    8,
    ['grid-4x2', 'abcdefgh'],
    1,
    ['grid-4x2', 'abcdefgh'],
  ],
])('new photos %s', (_, count, before, added, after) => {
  const collage = open(count)
  expect(idsIn(collage)).toEqual(before)
  const next = addPhotosToTrayAndSlots(collage, Array(added).fill({ id: 'x' }))
  expect(idsIn(next)).toEqual(after)
  expect(next.tray).toHaveLength(count + added)
})

test('a photo for which there was no slot gets one when another photo leads to a larger template', () => {
  const six = addPhotosToTrayAndSlots(open(5), [photos(6)[5]!])
  expect(idsIn(six)).toEqual(['grid-3x2', 'abcdef'])
  const oneByOne = photos(6)
    .slice(4)
    .reduce((collage, photo) => addPhotosToTrayAndSlots(collage, [photo]), open(4))
  expect(idsIn(oneByOne)).toEqual(['grid-3x2', 'abcdef'])
  const ofTwo = addPhotosToTrayAndSlots(chooseTemplateIfEnoughPhotos(open(6), 'two-up'), [photos(7)[6]!])
  expect(idsIn(ofTwo)).toEqual(['three-up', 'abg'])
})

test('new photos get a template without empty slots, also if the tray has many other photos', () => {
  const collage = initialCollageEditorState({ images: photos(10), placed: [] }, 'landscape').collage
  expect(idsIn(addPhotosToTrayAndSlots(collage, Array(3).fill({ id: 'x' })))).toEqual(['three-up', 'xxx'])
})

test('each opening shows another part of a spread photo, without stretching it in the other orientation', () => {
  const crop = { xPct: 0.2, yPct: 0, widthPct: 0.5, heightPct: 0.375 }
  const four = open(4)
  const spread = spreadPhoto(four, four.tray[1]!, size, crop)
  const { slots } = adaptCollageToOrientation(spread, 'landscape')
  expect([laid({ slots }), new Set(slots.map((slot) => slot?.cropPct?.xPct)).size]).toEqual(['bbbb', 2])
  const upright = adaptCollageToOrientation(spread, 'portrait').settings.span!.cropPct
  expect((upright.widthPct * size.width) / (upright.heightPct * size.height)).toBeCloseTo(9 / 16)
  expect(adaptCollageToOrientation(spread, 'landscape').settings.span).toEqual({ cropPct: crop })
  expect(idsIn(endSpreadAndFillSlots(spread))).toEqual(['grid-2x2', 'bacd'])
})

test('an unchanged mat stays the same object, and a linked mat adapts to the orientation', () => {
  const collage = open(2)
  const { mat } = collage.settings
  expect(changeSettings(collage, { gutterPct: 5 }).settings.mat).toBe(mat)
  expect(changeMat(collage, 'landscape', (now) => ({ ...now, color: '#123456' })).settings.mat).not.toBe(mat)
  const { topPct, leftPct } = adaptCollageToOrientation(collage, 'portrait').settings.mat
  expect([topPct * 3840, leftPct * 2160].map(Math.round)).toEqual([21600, 21600])
})

test('the title of a photo from the disk is its file name', () => {
  expect(trayPhotoFromFile('C:\\Photos\\sea.heic')).toMatchObject({ title: 'sea.heic' })
})

test.each([
  ['a picture file', [{ kind: 'file', type: 'image/png' }], ['Files', 'text/uri-list'], true],
  ['a file of unknown type', [], ['Files'], true],
  ['a link', [{ kind: 'string', type: 'text/uri-list' }], ['text/uri-list', 'text/plain'], false],
  ['a picture of a web page', [], ['Files', 'text/uri-list'], false],
])('only dragged picture files can be dropped: %s', (_, items, types, isImage) => {
  expect(isImageFileDrag({ items, types } as never)).toBe(isImage)
})

test('only files of supported picture formats are imported', () => {
  expect(['a.b.JPG', 'web.jfif', 'sea.heic', 'notes.txt', 'jpg.exe'].filter(isImportableImage)).toEqual([
    'a.b.JPG',
    'web.jfif',
    'sea.heic',
  ])
})

test('a zoomed preview can’t be moved out of its frame', () => {
  expect(limitPosition({ zoom: 2, x: 999, y: -50 }, 400, 300)).toEqual({ zoom: 2, x: 200, y: -50 })
  expect(limitPosition({ zoom: 1, x: 9, y: 9 }, 400, 300)).toEqual({ zoom: 1, x: 0, y: 0 })
})
