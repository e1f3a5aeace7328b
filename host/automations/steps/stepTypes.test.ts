import { expect, onTestFinished, test, vi } from 'vitest'
import type { AutomationAction, AutomationStep } from '../../../shared/bridge/automations'
import type { CollectionState } from '../../../shared/bridge/library'
import type { Scene } from '../../../shared/bridge/scenesAndWalls'
import type { SimulatedTv } from '../../../simulators/tv/simulatedTv'
import { startWebServer } from '../../../simulators/web/webServer'
import { BLUE, isSimilarColor, plainPicture, readPixels, RED } from '../../images/testPictures'
import { createColoredPhotos, startHostWithSavedTvs } from '../testAutomations'
import { findStepTypeDefinition } from './stepTypes'

interface Example {
  /** Returns the step's parameters. */
  params(started: Awaited<ReturnType<typeof startHostWithSavedTvs>>): object | Promise<object>
  /** Returns what the step changes on a TV. At first, the TV shows the first of its two pieces. */
  read(tv: SimulatedTv): unknown
  after: unknown
  needsSingleTv?: boolean
}

const examples: Record<AutomationStep['type'], Example> = {
  'set-slideshow-status': {
    params: () => ({ mode: 'shuffled', duration: '60' }),
    read: ({ art }) => art.slideshow.value,
    after: '60',
  },
  'set-brightness': {
    params: () => ({ value: 3 }),
    read: ({ art }) => art.settings.brightness,
    after: '3',
  },
  'set-color-temperature': {
    params: () => ({ value: -2 }),
    read: ({ art }) => art.settings.color_temperature,
    after: '-2',
  },
  'display-specific-artwork': {
    params: async () => ({ collectionId: 'sea', artwork: (await createColoredPhotos([200, 0, 0]))[0] }),
    read: ({ gallery }) => gallery.current,
    after: 'MY_F0003',
  },
  'display-random-artwork': {
    params: async () => ({ collectionIds: ['sea'], imagePool: await createColoredPhotos([200, 0, 0]) }),
    read: ({ gallery }) => gallery.current,
    after: 'MY_F0003',
  },
  'sync-collection': {
    async params({ host, ask }) {
      await host.library.configureLibrary((await host.settings.getSettings()).library)
      const localInputs = (await createColoredPhotos([200, 0, 0])).map((photo) => ({
        ...photo,
        id: 'red',
        isLocal: true,
      }))
      await ask('collections.appendToLocal', { collectionId: 'sea', localInputs })
      return { collectionId: 'sea' }
    },
    read: ({ gallery }) => gallery.pieces.length,
    after: 3,
    needsSingleTv: true,
  },
  'show-scene': {
    async params({ host }) {
      const item = { tvKey: 'tv 1', tvName: null, contentId: 'MY_F0002' }
      return { sceneId: (await host.scenes.create('Evening', [item]))!.id }
    },
    read: ({ gallery }) => gallery.current,
    after: 'MY_F0002',
  },
}

const cases = Object.entries(examples).flatMap(([type, example]) =>
  (example.needsSingleTv ? ['one TV'] : ['one TV', 'all TVs']).map((target) => ({
    type,
    target,
    ...example,
  })),
)

async function createExample({ type, target, params }: (typeof cases)[number]) {
  const started = await startHostWithSavedTvs()
  const action = {
    type,
    params: { ...(await params(started)), ...(target === 'all TVs' && { target: { kind: 'all' } }) },
  }
  const automation = await started.create(action as AutomationAction)
  return { host: started.host, tv: started.home.tvs[1]!, run: () => started.run(automation) }
}

test.each(cases)('The step $type changes $target', async (example) => {
  const { type, read, after } = example
  const { tv, run } = await createExample(example)
  expect(read(tv), 'Choose an example that changes the TV').not.toEqual(after)
  await run()
  expect(read(tv)).toEqual(after)
  const isArtShown = ['select_image', 'send_image'].some((name) => tv.receivedRequests(name).length > 0)
  const hint = 'A step that shows no art needs `changeSetting`, or planned runs would switch TVs on for it'
  expect('showArt' in findStepTypeDefinition({ type })!, hint).toBe(isArtShown)
})

test.each(cases)(
  'The step $type on $target replaces no art that is chosen during the run, and interrupts no programme',
  async (example) => {
    const { host, tv, run } = await createExample(example)
    const { artChoices } = host
    const begin = artChoices.begin.bind(artChoices)
    const beginBeforeUser = vi.spyOn(artChoices, 'begin').mockImplementation(() => {
      const claim = begin()
      begin()('tv 1')
      return claim
    })
    const chosen = tv.gallery.current
    await run()
    expect(tv.gallery.current, 'See `ArtChoices`').toBe(chosen)
    beginBeforeUser.mockRestore()

    tv.art.setArtMode(false)
    await run()
    expect(tv.art.artMode, 'See `isInArtMode`').toBe(false)
  },
)

test.each([
  {},
  { target: { kind: 'all' }, spread: 'same' },
  { target: { kind: 'all' }, spread: 'different' },
])(
  'Random artwork shows a new picture even if some pictures are no longer on their websites: %j',
  async (targetAndSpread) => {
    const { home, host, create, run } = await startHostWithSavedTvs()
    const picture = await plainPicture(400, 300, [200, 0, 0]).jpeg().toBuffer()
    const website = await startWebServer(({ path }) =>
      path === '/deleted' ? { status: 404 } : { body: picture },
    )
    onTestFinished(() => website.close())
    const imagePool = ['deleted', 'there'].map((id) => ({ id, urls: { full: `${website.origin}/${id}` } }))
    const params = { collectionIds: ['sea'], imagePool, repeatBehavior: 'fair-rotation', ...targetAndSpread }
    const automation = await create({ type: 'display-random-artwork', params } as AutomationAction)
    // Fair rotation picks both pictures within two runs.
    for (let runs = 0; runs < 2; runs++) {
      await run(automation)
      expect(await host.scheduler.getAutomations()).toMatchObject([
        { lastRunStatus: 'success', lastError: null },
      ])
    }
    expect(website.requests.map(({ path }) => path)).toContain('/deleted')
    expect(home.tvs[1]!.gallery.current).toBe('MY_F0003')
  },
)

test.each([
  { where: 'a landscape TV', target: undefined, spread: undefined },
  { where: 'each TV', target: { kind: 'all' }, spread: 'same' },
  { where: 'a whole wall', target: { kind: 'wall', wallId: 'wall' }, spread: 'split' },
])(
  'On $where, a painting that was cropped for an upright TV is made anew from the whole one, if possible',
  async ({ target, spread }) => {
    const { home, host, ask, create, run } = await startHostWithSavedTvs()
    const { library, settings } = host
    const { library: preferences } = await settings.getSettings()
    await library.configureLibrary(preferences)
    const panels = [0, 1].map((i) => ({ tvKey: `tv ${i}`, x: i * 150, y: 0, sizeInches: 55 }))
    await ask('settings.replaceWalls', [{ id: 'wall', name: 'Wall', gapCm: 5, panels }])
    const [red, blue] = await Promise.all(
      [RED, BLUE].map((color) => plainPicture(1600, 900, color).jpeg().toBuffer()),
    )
    let isSaved = false
    const website = await startWebServer(({ path }) => {
      if (!isSaved) return { body: red }
      return path === '/whole' ? { body: blue } : { status: 404 }
    })
    onTestFinished(() => website.close())

    for (const [path, color] of [
      ['whole', BLUE],
      ['deleted', RED],
    ] as const) {
      isSaved = false
      const { localArtifacts } = (await ask('collections.appendToLocal', {
        collectionId: path,
        remoteImages: [{ id: path, source: 'met', urls: { full: `${website.origin}/${path}` } }],
        orientationMode: 'portrait',
      })) as CollectionState
      isSaved = true
      const artwork = { id: path, localPath: localArtifacts[0]!.localPath }
      const params = { collectionId: 'sea', artwork, target, spread }
      await run(await create({ type: 'display-specific-artwork', params } as unknown as AutomationAction))
      const { gallery, pictures } = home.tvs[1]!
      const isColorShown = async () => {
        const shown = await readPixels(await pictures.originalFile(gallery.find(gallery.current)!))
        return isSimilarColor(shown.at(1000, 1000), color)
      }
      expect(await isColorShown()).toBe(true)

      const items = [
        { tvKey: 'tv 1', contentId: gallery.current, version: gallery.find(gallery.current)!.imageDate },
      ]
      const scene = (await ask('scenes.save', { name: 'Evening', items })) as Scene
      home.tvs[1]!.deletePiece(gallery.current!)
      expect(await ask('scenes.show', scene.id)).toMatchObject([{ reuploaded: true }])
      expect(await isColorShown()).toBe(true)
    }
  },
)
