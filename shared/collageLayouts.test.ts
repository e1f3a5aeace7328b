import { describe, expect, it } from 'vitest'
import { artworkFromRecord } from './artwork/artworkRecords'
import {
  DEFAULT_COLLAGE_SETTINGS,
  adaptCropPctToAspect,
  buildCollageRecipe,
  buildCollageVariantKey,
  collageRecipeToEditorState,
  getCollageDividers,
  getCollageGeometry,
  getCollagePreviewLayout,
  getCoverCropPct,
  getSpanCellCrops,
  isPortableCollageRecipe,
  moveCollageDivider,
  normalizeCollageSettings,
  pickDefaultTemplateId,
  toUncroppedOriginalIfOnline,
  toPortableCollageRecipe,
  collagePhotoDownloadUrl,
} from './collageLayouts'
import { unwrapImageProxyUrl } from './collageLayouts/photoDownloadUrl'

const crop = (xPct: number, yPct: number, widthPct: number, heightPct: number) => ({
  xPct,
  yPct,
  widthPct,
  heightPct,
})
const noBorders = { topPct: 0, rightPct: 0, bottomPct: 0, leftPct: 0 }
const rects = (orientation: 'landscape' | 'portrait', settings: object) =>
  getCollageGeometry(orientation, settings).cells.map(({ left, top, width, height }) => [
    left,
    top,
    width,
    height,
  ])

describe('settings', () => {
  it.each([
    [undefined, {}],
    [{ templateId: 'none' }, {}],
    [{ gutterPct: 20 }, { gutterPct: 12 }],
    [{ gutterPct: 'abc' }, {}],
    [{ gutterPct: null }, { gutterPct: 0 }],
    [{ cornerPct: 3.456 }, { cornerPct: 3.46 }],
    [{ cornerPct: 0, flow: 'alt', span: { cropPct: crop(0, 0, 0, 1) } }, {}],
    [{ splits: { root: [2, 1], top: [2, 1] } }, { splits: { root: [0.6667, 0.3333] } }],
    [{ splits: { root: [1, 9] } }, {}],
    [{ splits: { root: [0.50001, 0.49999] } }, {}],
    [{ span: { cropPct: crop(-0.1, 0, 2, 0.5) } }, { span: { cropPct: crop(0, 0, 1, 0.5) } }],
    [{ span: { cropPct: crop(0.8, 0, 0.5, 1) } }, { span: { cropPct: crop(0.8, 0, 0.5, 1) } }],
  ])('%j is normalized', (given, expected) => {
    expect(normalizeCollageSettings(given)).toStrictEqual({ ...DEFAULT_COLLAGE_SETTINGS, ...expected })
  })

  it.each([
    [0, 'two-up'],
    [3, 'three-up'],
    [5, 'grid-2x2'],
    [7, 'grid-3x2'],
    [30, 'grid-4x2'],
  ])('%i photos start with the template %s', (count, templateId) => {
    expect(pickDefaultTemplateId(count)).toBe(templateId)
  })
})

describe('dividers', () => {
  const grid = { templateId: 'grid-2x2' }
  const topMoved = moveCollageDivider(grid, 'top', 0, 0.1)
  const offered = (settings: object) =>
    getCollageDividers('landscape', settings).map(({ nodeId, flow, orientation }) => [
      nodeId,
      flow,
      orientation,
    ])

  it('offers separate lines for each row and column of an aligned grid, and a full line once a row has changed', () => {
    expect(offered(grid)).toEqual([
      ['top', 'main', 'vertical'],
      ['bottom', 'main', 'vertical'],
      ['c0', 'alt', 'horizontal'],
      ['c1', 'alt', 'horizontal'],
    ])
    expect(offered(topMoved)).toEqual([
      ['top', 'main', 'vertical'],
      ['root', 'main', 'horizontal'],
      ['bottom', 'main', 'vertical'],
    ])
  })

  it.each([
    ['moves', moveCollageDivider(grid, 'top', 0, 0.1), { top: [0.6, 0.4] }],
    [
      'snaps to the divider of the other row',
      moveCollageDivider(topMoved, 'bottom', 0, 0.08),
      { top: [0.6, 0.4], bottom: [0.6, 0.4] },
    ],
    [
      'can move past the divider of the other row',
      moveCollageDivider(topMoved, 'bottom', 0, 0.2),
      { top: [0.6, 0.4], bottom: [0.7, 0.3] },
    ],
    [
      'switches to the tree with columns first',
      moveCollageDivider(grid, 'c0', 0, 0.1, 'alt'),
      { c0: [0.6, 0.4] },
    ],
    [
      'can not switch trees unless the rows are aligned',
      moveCollageDivider(topMoved, 'c0', 0, 0.1, 'alt'),
      { top: [0.6, 0.4] },
    ],
    [
      'leaves every slot its minimum share',
      moveCollageDivider(grid, 'root', 0, -0.5),
      { root: [0.15, 0.85] },
    ],
    ['of a missing divider changes nothing', moveCollageDivider(grid, 'root', 1, 0.1), undefined],
  ])('a drag %s', (_name, settings, splits) => {
    expect(settings.splits).toEqual(splits)
  })
})

describe('geometry', () => {
  it.each([
    [
      'landscape',
      {},
      [
        [384, 216, 1514, 1728],
        [1942, 216, 1514, 1728],
      ],
    ],
    [
      'portrait',
      {},
      [
        [216, 384, 1728, 1514],
        [216, 1942, 1728, 1514],
      ],
    ],
    [
      'landscape',
      { templateId: 'three-up', gutterPct: 0, mat: noBorders },
      [
        [0, 0, 1280, 2160],
        [1280, 0, 1280, 2160],
        [2560, 0, 1280, 2160],
      ],
    ],
    [
      'landscape',
      { templateId: 'grid-4x2' },
      [216, 1102].flatMap((top) => [
        [384, top, 746, 842],
        [1174, top, 724, 842],
        [1942, top, 724, 842],
        [2710, top, 746, 842],
      ]),
    ],
  ] as const)('the slots in %s with %j', (orientation, settings, expected) => {
    expect(rects(orientation, settings)).toEqual(expected)
  })

  it.each([
    [{ templateId: 'grid-2x2', cornerPct: 8 }, 173],
    [
      { templateId: 'grid-4x2', cornerPct: 8, mat: { topPct: 45, rightPct: 45, bottomPct: 45, leftPct: 45 } },
      26,
    ],
  ])('the corner radius for %j', (settings, radius) => {
    expect(getCollageGeometry('landscape', settings).cornerRadius).toBe(radius)
  })

  it('puts the handles in the middle of the gaps in a preview', () => {
    const layout = getCollagePreviewLayout(960, 640)!
    expect(layout.outer).toEqual({ left: 0, top: 50, width: 960, height: 540 })
    expect(layout.dividers).toEqual([
      { nodeId: 'root', index: 0, flow: 'main', orientation: 'vertical', x: 480, y: 320, spanPx: 768 },
    ])
  })

  it.each([
    ['fills the slot', getCoverCropPct({ width: 4000, height: 3000 }, 16 / 9), crop(0, 0.125, 1, 0.75)],
    ['is null for a photo without a width', getCoverCropPct({ width: 0, height: 100 }, 1), null],
    [
      'keeps its centre',
      adaptCropPctToAspect(crop(0, 0, 1, 1), { width: 4000, height: 3000 }, 1),
      crop(0.125, 0, 0.75, 1),
    ],
    [
      'is moved back inside the photo',
      adaptCropPctToAspect(crop(0.1, 0.1, 0.5, 0.5), { width: 4000, height: 3000 }, 0.5),
      crop(0.1625, 0, 0.375, 1),
    ],
    [
      'stays the same in a slot with the same aspect ratio',
      adaptCropPctToAspect(crop(0, 0, 0.3, 0.4), { width: 4000, height: 3000 }, 1),
      crop(0, 0, 0.3, 0.4),
    ],
  ])('a crop %s', (_name, result, expected) => {
    expect(result).toEqual(expected)
  })

  it('gives each slot the part of a photo that spans the whole collage', () => {
    expect(getSpanCellCrops('landscape', { span: { cropPct: crop(0, 0, 1, 1) } })).toEqual([
      crop(0.1, 0.1, 1514 / 3840, 0.8),
      crop(1942 / 3840, 0.1, 1514 / 3840, 0.8),
    ])
    expect(getSpanCellCrops()).toEqual([null, null])
  })
})

describe('recipes', () => {
  const proxied = (url: string) =>
    `http://192.168.1.5:5000/api/image-proxy?w=1&url=${encodeURIComponent(url)}`
  const lilies = {
    id: 'a',
    original: null,
    source: 'unsplash',
    urls: { full: proxied('https://upload.wikimedia.org/a b.jpg') },
  }
  const ownPhoto = {
    original: null,
    source: 'local',
    isLocal: true,
    localPath: '/home/mia/IMG_1.jpg',
    id: 'file:/home/mia/IMG_1.jpg',
  }

  it('give the same keys as earlier versions, because collections store them', () => {
    const key = (settings: object, ...images: object[]) =>
      buildCollageVariantKey(
        buildCollageRecipe({
          collageSettings: settings,
          cells: images.map((image) => ({ image: { original: null, ...image } })),
        }),
      )
    expect(key({}, { source: 'unsplash', id: 'a' })).toBe('collage:c9f985b8')
    const moved = moveCollageDivider({ templateId: 'three-up' }, 'root', 0, 0.18)
    expect(moved.splits).toEqual({ root: [0.5133, 0.1533, 0.3333] })
    expect(key(moved, { source: 'unsplash', id: 'a' })).toBe('collage:73f3c521')
  })

  it('keep their key when the account returns the fields in another order', () => {
    const recipe = buildCollageRecipe({
      collageSettings: { templateId: 'three-up', splits: { root: [0.5, 0.25, 0.25] }, cornerPct: 2 },
      cells: [
        { image: lilies, cropPct: crop(0.1, 0, 1 / 3, 1), imageSize: { width: 40, height: 30 } },
        null,
        { image: lilies },
      ],
    })
    const reversed = JSON.parse(
      JSON.stringify(toPortableCollageRecipe(recipe), (_key, part: unknown) =>
        part && typeof part === 'object' && !Array.isArray(part)
          ? Object.fromEntries(Object.entries(part).reverse())
          : part,
      ),
    ) as unknown
    expect(buildCollageVariantKey(reversed)).toBe(buildCollageVariantKey(recipe))
    const { settings, cells, images } = collageRecipeToEditorState(reversed)!
    expect(settings).toEqual(recipe.collage)
    expect(images).toEqual([
      {
        ...lilies,
        original: { source: 'unsplash', id: 'a' },
        urls: { full: 'https://upload.wikimedia.org/a b.jpg' },
      },
    ])
    expect(cells).toEqual([
      { image: images[0], cropPct: crop(0.1, 0, 1 / 3, 1), imageSize: { width: 40, height: 30 } },
      null,
      { image: images[0], cropPct: null, imageSize: null },
    ])
    expect(cells[2]!.image).toBe(cells[0]!.image)
  })

  it.each([
    ['catalogue photos', [lilies, lilies], true],
    ['a photo that an earlier version has uploaded', [{ ...lilies, source: 'desktop-upload' }], true],
    ['no photo', [], false],
    ['a photo that is only on this computer', [lilies, ownPhoto], false],
    ['a photo without an address', [{ id: 'a', original: null, source: 'unsplash' }], false],
    ['a photo without an id', [{ ...lilies, id: null }], false],
  ])('are portable with %s: %s', (_name, images, portable) => {
    const recipe = buildCollageRecipe({ cells: images.map((image) => ({ image })) })
    expect(isPortableCollageRecipe(recipe)).toBe(portable)
  })

  it('contain no paths of this computer when they are sent to the account', () => {
    const image = {
      ...lilies,
      title: 'File:Lilies.jpg',
      assetId: 'asset:1',
      thumbnail: '/home/mia/thumb.jpg',
      thumb_url: 'local-file://%2Fhome%2Fmia%2Fthumb.jpg',
      urls: { ...lilies.urls, thumb: 'local-file://%2Fhome%2Fmia%2Fthumb.jpg' },
    }
    const portable = toPortableCollageRecipe(buildCollageRecipe({ cells: [{ image }] }))
    expect(portable!.cells[0]!.image).toEqual({
      ...{ ...lilies, original: undefined },
      title: 'File:Lilies.jpg',
      urls: { full: 'https://upload.wikimedia.org/a b.jpg' },
    })
  })

  it('use the catalogue picture from which a local copy was made', () => {
    const copy = artworkFromRecord({
      localPath: '/library/a.jpg',
      title: 'Lilies',
      originalRemoteEntry: { ...lilies, username: 'Ada' },
    })
    expect(toUncroppedOriginalIfOnline(copy)).toMatchObject({
      id: 'a',
      source: 'unsplash',
      title: 'Lilies',
      username: 'Ada',
    })
    expect(toUncroppedOriginalIfOnline(ownPhoto)).toBe(ownPhoto)
  })
})

describe('addresses behind the image proxy', () => {
  const wrap = (url: string) => `https://api.test/api/image-proxy?url=${encodeURIComponent(url)}`
  const picture = 'https://upload.Wikimedia.org/a+b.jpg'

  it.each([
    [picture, picture],
    [wrap(wrap(picture)), picture],
    [wrap(wrap(wrap(wrap(picture)))), wrap(picture)],
    ['https://api.test/api/image-proxy?url=%E0%A4%A', 'https://api.test/api/image-proxy?url=%E0%A4%A'],
    [wrap(picture).replace('image-proxy', 'images'), wrap(picture).replace('image-proxy', 'images')],
  ])('removes the proxy from %s', (url, expected) => {
    expect(unwrapImageProxyUrl(url)).toBe(expected)
  })

  it('uses the proxy only for pictures from hosts that need it', () => {
    expect(collagePhotoDownloadUrl(wrap(picture), 'http://home/')).toBe(
      `http://home/api/image-proxy?url=${encodeURIComponent(picture)}`,
    )
    expect(collagePhotoDownloadUrl(wrap(picture))).toBe(picture)
    expect(collagePhotoDownloadUrl(wrap('https://notwikimedia.org/a.jpg'), 'http://home')).toBe(
      'https://notwikimedia.org/a.jpg',
    )
  })
})
