import { readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'
import type {
  AutomationStep,
  RandomArtworkStep,
  Automation,
  AutomationAction,
} from '../../../shared/bridge/automations'
import { automationFailureText } from '../../../shared/bridge/failures'
import type { LocalArtifact } from '../../../shared/bridge/library'
import type { UploadResult } from '../../../shared/bridge/sending'
import { buildCollageRecipe } from '../../../shared/collageLayouts'
import { startArtServer } from '../../../simulators/art/artServer'
import { works } from '../../../simulators/art/works'
import { plainPicture } from '../../images/testPictures'
import { writeLibrary } from '../../library/testLibrary'
import { testFolder } from '../../storage/testFolder'
import { eventually } from '../../../script/eventually'
import { fetchStepWithCurrentPictures } from '../steps/currentPictures'
import { ipOfTvAtIndex, createColoredPhotos, startHostWithSavedTvs } from '../testAutomations'

/** Lets a host notice after a second that a TV has lost its power. */
const shortLimits = { answer: 1000, heartbeatInterval: 200, heartbeatSilent: 1000 }

const fromPool = (imagePool: object[]): RandomArtworkStep =>
  ({
    type: 'display-random-artwork',
    params: { repeatBehavior: 'fair-rotation', collectionIds: ['c'], imagePool },
  }) as RandomArtworkStep

test('Fair rotation shows each picture once before any repeats, and sends each one to the TV only once', async () => {
  const { home, ask, create, run } = await startHostWithSavedTvs()
  const [first, second] = home.tvs as [(typeof home.tvs)[0], (typeof home.tvs)[0]]
  const morning = await create(fromPool(await createColoredPhotos([200, 0, 0], [0, 200, 0], [0, 0, 200])))
  const shown: (string | null)[] = []
  for (let day = 0; day < 6; day++) {
    expect(await run(morning)).toMatchObject({ ok: true, result: { displayed: true } })
    shown.push(second.gallery.current)
  }
  expect(new Set(shown.slice(0, 3)).size).toBe(3)
  expect(new Set(shown.slice(3)).size).toBe(3)
  expect(second.gallery.pieces).toHaveLength(5)
  expect(first.gallery.pieces).toHaveLength(2)
  expect(await ask('tvConnection.getStatus')).toMatchObject({ state: 'authorized', ip: ipOfTvAtIndex(0) })
})

test('With "Different on each TV", shuffled pictures also differ from each other', async () => {
  const { home, create, run } = await startHostWithSavedTvs()
  const imagePool = await createColoredPhotos([200, 0, 0], [0, 200, 0])
  const target = { kind: 'all' }
  const params = {
    collectionIds: ['c'],
    imagePool,
    repeatBehavior: 'allow-repeat',
    spread: 'different',
    target,
  }
  const morning = await create({ type: 'display-random-artwork', params } as AutomationAction)
  for (let day = 0; day < 12; day++) {
    await run(morning)
    const [one, other] = await Promise.all(
      home.tvs.map(({ gallery, pictures }) => pictures.originalFile(gallery.find(gallery.current)!)),
    )
    expect(one!.equals(other!), `Both TVs show the same picture on day ${day}`).toBe(false)
  }
})

test('A run uses the current pictures of its collections, and doesn’t store them', async () => {
  const { host, askWindow, create, run, ask } = await startHostWithSavedTvs()
  const [old, added] = await createColoredPhotos([200, 0, 0], [0, 200, 0])
  const random = fromPool([old!])
  const twice = { type: 'sequence', params: { steps: [random, random] } } as AutomationAction
  const morning = await create(twice)
  const sent = vi.spyOn(host.uploads, 'sendUnlessOnTv')
  askWindow.mockResolvedValueOnce([fromPool([added!]), null])
  await run(morning)
  expect(sent.mock.calls.map(([, , options]) => options?.artwork?.title)).toEqual(['Photo 1', 'Photo 0'])
  expect(await ask('scheduler.getSchedules')).toMatchObject([{ action: twice }])
})

test('The window is asked for the current pictures when the TV is connected, because both need the network', async () => {
  const { host, create, run, loseTv, askWindow } = await startHostWithSavedTvs()
  const random = await create(fromPool(await createColoredPhotos([200, 0, 0])))
  await loseTv(1)
  const wasConnected: boolean[] = []
  askWindow.mockImplementation(async () => {
    wasConnected.push(host.tvConnections.isConnected({ ip: ipOfTvAtIndex(1) }))
  })
  await run(random)
  expect(wasConnected).toEqual([true])
})

test('A TV in portrait orientation gets a picture in portrait orientation', async () => {
  const { home, create, run } = await startHostWithSavedTvs([{}, { hangs: 'portrait' }])
  await run(await create(fromPool(await createColoredPhotos([200, 0, 0]))))
  expect(home.tvs[1]!.gallery.pieces.at(-1)).toMatchObject({ width: 2160, height: 3840 })
})

test.each(['one', 'all'])(
  'A collage is arranged for a portrait TV, and not cropped, if an automation runs on %s of the TVs',
  async (target) => {
    const { home, create, run } = await startHostWithSavedTvs([{}, { hangs: 'portrait' }])
    const [red, blue, collage] = await createColoredPhotos([200, 0, 0], [0, 0, 200], [0, 200, 0])
    await plainPicture(3840, 2160, [0, 200, 0]).jpeg().toFile(collage!.localPath)
    const cells = [red, blue].map((photo) => ({ image: { ...photo, original: null } }))
    const recipe = buildCollageRecipe({ cells })
    const artwork = { ...collage, recipe }
    const params = { collectionId: 'c', artwork, ...(target === 'all' && { target: { kind: 'all' } }) }
    await run(await create({ type: 'display-specific-artwork', params } as unknown as AutomationAction))
    const { gallery, pictures } = home.tvs[1]!
    const { data, info } = await sharp(await pictures.originalFile(gallery.find(gallery.current)!))
      .raw()
      .toBuffer({ resolveWithObject: true })
    expect(info).toMatchObject({ width: 2160, height: 3840 })
    const colorAt = (x: number, y: number) => data.subarray((y * info.width + x) * 3).subarray(0, 3)
    for (const x of [400, 1700]) {
      expect(colorAt(x, 1000)[0]).toBeGreaterThan(150)
      expect(colorAt(x, 2800)[2]).toBeGreaterThan(150)
    }
  },
)

test('A run doesn’t interrupt a programme; the TV shows the new picture afterwards', async () => {
  const { home, create, run } = await startHostWithSavedTvs()
  const tv = home.tvs[1]!
  tv.art.setArtMode(false)
  const [artwork] = await createColoredPhotos([9, 9, 9])
  const action = {
    type: 'display-specific-artwork',
    params: { collectionId: 'c', artwork },
  } as unknown as AutomationAction
  expect(await run(await create(action))).toMatchObject({ result: { displayed: false } })
  expect(tv.art.artMode).toBe(false)
  expect(tv.gallery.current).toBe(tv.gallery.pieces.at(-1)!.contentId)
})

test.each(['a random piece', 'a scene'])(
  'After %s was shown on a TV that never says whether it is in Art Mode, the result doesn’t say that it wasn’t',
  async (what) => {
    const { home, host, ask, create, run } = await startHostWithSavedTvs([{}, { kind: 'frame-2019' }], {
      limits: { answer: 500 },
    })
    const item = { tvKey: 'tv 1', tvName: null, contentId: 'MY_F0002' }
    const { id: sceneId } = (await host.scenes.create('Evening', [item]))!
    const action: AutomationAction =
      what === 'a scene'
        ? { type: 'show-scene', params: { sceneId, sceneName: 'Evening' } }
        : {
            type: 'display-random-artwork',
            params: { randomSource: 'tv-tracking', repeatBehavior: 'allow-repeat' },
          }
    await run(await create(action))
    expect(home.tvs[1]!.gallery.current).toBe('MY_F0002')
    expect(await ask('scheduler.getSchedules')).toMatchObject([{ lastError: null }])
  },
)

test.each([
  ['all TVs', "Bedroom doesn't say whether it's in Art Mode, so it keeps its picture."],
  ['a wall', "A TV of the wall doesn't say whether it's in Art Mode, so nothing was changed."],
])(
  'The result of a run on %s doesn’t say that a TV wasn’t in Art Mode if this is unknown',
  async (where, sentence) => {
    const { home, ask, create, run } = await startHostWithSavedTvs([{}, { kind: 'frame-2019' }], {
      limits: { answer: 500 },
    })
    const panels = home.tvs.map((_, i) => ({ tvKey: `tv ${i}`, x: i * 150, y: 0, sizeInches: 55 }))
    await ask('settings.replaceWalls', [{ id: 'wall', name: 'Wall', gapCm: 5, panels }])
    const [artwork] = await createColoredPhotos([200, 0, 0])
    const target = where === 'a wall' ? { kind: 'wall', wallId: 'wall' } : { kind: 'all' }
    const params = { collectionId: 'c', artwork, target }
    await run(await create({ type: 'display-specific-artwork', params } as unknown as AutomationAction))
    expect(await ask('scheduler.getSchedules')).toMatchObject([{ lastError: sentence }])
  },
)

test('A photo can still be shown after its collection was deleted', async () => {
  const { home, host, create, run } = await startHostWithSavedTvs()
  const saveFolder = testFolder()
  await writeLibrary(saveFolder, { trip: { photos: [1] } })
  await host.settings.updateLibraryPreferences({ saveFolderPath: saveFolder })
  await host.library.configureLibrary(host.settings.current().library)
  const [artwork] = await host.library.getLocalArtifacts('trip')
  const params = { collectionId: 'trip', artwork }
  const morning = await create({ type: 'display-specific-artwork', params } as unknown as AutomationAction)
  await host.library.deleteCollection('trip')
  await run(morning)
  expect(home.tvs[1]!.gallery.pieces).toHaveLength(3)
})

test('A random piece from the TV is never the one that the TV shows already', async () => {
  const { home, create, run } = await startHostWithSavedTvs()
  const action = {
    type: 'display-random-artwork',
    params: { randomSource: 'tv-tracking', repeatBehavior: 'allow-repeat' },
  } as const
  await run(await create(action, { targetType: 'primary-tv' }))
  expect(home.tvs[0]!.gallery.current).toBe('MY_F0002')
})

test('A step on all TVs reports the TVs that are off, and a new picture interrupts no programme', async () => {
  const { home, host, create, run } = await startHostWithSavedTvs([], { limits: shortLimits })
  home.tvs[1]!.art.setArtMode(false)
  const everywhere = { target: { kind: 'all' } } as const
  const both = await create({
    type: 'sequence',
    params: {
      ...everywhere,
      steps: [
        { type: 'set-brightness', params: { value: 1 } },
        {
          type: 'display-random-artwork',
          params: { randomSource: 'tv-tracking', repeatBehavior: 'allow-repeat' },
        },
      ],
    },
  })
  expect(await run(both)).toMatchObject({ result: { total: 2, failed: 0, skipped: 1 } })
  expect(home.tvs.map(({ art }) => art.settings.brightness)).toEqual(['1', '1'])
  expect(home.tvs[1]!.art.artMode).toBe(false)

  home.tvs[1]!.setPower('off')
  await eventually(() => expect(host.tvConnections.isConnected({ ip: ipOfTvAtIndex(1) })).toBe(false))
  // Right after the start of the host, runs wait for TVs without power. This test is about later runs, so it skips the
  // wait.
  vi.spyOn(host.pool, 'tryToReachAll').mockResolvedValue()
  const dim = await create({ type: 'set-brightness', params: { ...everywhere, value: 2 } })
  expect(await run(dim)).toMatchObject({
    result: { failed: 1, results: [{ success: true }, { offline: true, error: 'Not connected' }] },
  })
})

test('An automation for all TVs, or one that shows a scene, wakes TVs that somebody has just switched off', async () => {
  const { home, host, create, run } = await startHostWithSavedTvs([{}, { wakesAfterMs: 10 }])
  const [, second] = home.tvs
  const item = { tvKey: 'tv 1', tvName: null, contentId: 'MY_F0002' }
  const { id: sceneId } = (await host.scenes.create('Morning', [item]))!
  const actions: AutomationAction[] = [
    { type: 'set-brightness', params: { value: 3, target: { kind: 'all' } } },
    { type: 'show-scene', params: { sceneId, sceneName: 'Morning' } },
  ]
  for (const action of actions) {
    await eventually(() =>
      expect(host.tvServices.waker.getMac({ deviceKey: 'tv 1', ip: ipOfTvAtIndex(1) })).toBe(second!.mac),
    )
    second!.setPower('standby')
    await eventually(() => expect(host.pool.getConnectionIfReady('tv 1')).toBeNull())
    expect(await run(await create(action))).toMatchObject({ result: { failed: 0 } })
  }
  expect(second!.gallery.current).toBe('MY_F0002')
})

test('A scene goes to its own TVs, whatever the target of the automation is', async () => {
  const { home, host, create, run } = await startHostWithSavedTvs()
  const item = { tvKey: 'tv 0', tvName: null, contentId: 'MY_F0002' }
  const { id: sceneId } = (await host.scenes.create('Evening', [item]))!
  const steps: AutomationStep[] = [
    { type: 'set-brightness', params: { value: 4 } },
    { type: 'show-scene', params: { sceneId, sceneName: 'Evening' } },
  ]
  await run(await create({ type: 'sequence', params: { steps } }))
  expect(home.tvs.map(({ gallery }) => gallery.current)).toEqual(['MY_F0002', 'MY_F0001'])
  expect(home.tvs[1]!.art.settings.brightness).toBe('4')

  home.tvs[0]!.gallery.current = 'MY_F0001'
  const target = { kind: 'wall', wallId: 'deleted', wallName: null } as const
  await run(await create({ type: 'show-scene', params: { sceneId, sceneName: 'Evening', target } }))
  expect(home.tvs[0]!.gallery.current).toBe('MY_F0002')
})

test('Each TV of a wall gets its part of a picture, but none changes while one of them shows a programme', async () => {
  const { home, host, ask, create, run, desktop } = await startHostWithSavedTvs()
  const panels = home.tvs.map((_, i) => ({
    tvKey: `tv ${i}`,
    x: i * 150,
    y: 0,
    sizeInches: 55,
    orientation: 'landscape',
  }))
  await ask('settings.replaceWalls', [{ id: 'wall', name: 'Wall', gapCm: 5, panels }])
  const [artwork] = await createColoredPhotos([9, 9, 9])
  const params = { collectionId: 'c', artwork, target: { kind: 'wall', wallId: 'wall' } }
  const across = await create({ type: 'display-specific-artwork', params } as unknown as AutomationAction)
  home.tvs[1]!.art.setArtMode(false)
  expect(await run(across)).toMatchObject({ result: { total: 2, skipped: 2 } })
  expect(home.tvs.map(({ gallery }) => gallery.pieces.length)).toEqual([2, 2])

  home.tvs[1]!.art.setArtMode(true)
  const { connection } = host.pool.getConnectionIfReady('tv 1')!
  await eventually(async () =>
    expect(await connection.settings.getArtmodeStatusOrLastKnown()).toMatchObject({ value: 'on' }),
  )
  expect(await run(across)).toMatchObject({ result: { total: 2, failed: 0, skipped: 0 } })
  expect(home.tvs.map(({ gallery }) => [gallery.pieces.length, gallery.current])).toEqual([
    [3, 'MY_F0003'],
    [3, 'MY_F0003'],
  ])

  // The wall keeps a TV that was removed from Orvella. The other TV then gets the whole picture, not only a part of it.
  const { selectedTVs } = host.settings.current().tv
  await ask('settings.updateTvPreferences', { selectedTVs: selectedTVs.slice(0, 1) })
  const shortfall = 'One of its TVs was removed from Orvella.'
  expect(await run(across)).toMatchObject({ result: { total: 2, failed: 1, shortfall } })
  expect(await host.sentArt.getArtworksOnTv({ deviceKey: 'tv 0' })).toMatchObject([{ title: artwork!.title }])
  await eventually(() =>
    expect(readdirSync(desktop.paths.temp).filter((name) => name.endsWith('.jpg'))).toEqual([]),
  )
})

test.each(['a picture for all TVs', 'a scene'])(
  'A programme that begins while an automation sends %s goes on, and the picture follows it',
  async (what) => {
    const { home, host, create, run } = await startHostWithSavedTvs([{}, { confirmAfterMs: 300 }])
    const [, tv] = home.tvs
    const [artwork] = await createColoredPhotos([9, 9, 9])
    const source = { kind: 'local', localPath: artwork!.localPath, recipe: null, title: null } as const
    const { id: sceneId } = (await host.scenes.create('Evening', [{ tvKey: 'tv 1', tvName: null, source }]))!
    const action = (what === 'a scene'
      ? { type: 'show-scene', params: { sceneId, sceneName: 'Evening' } }
      : {
          type: 'display-specific-artwork',
          params: { collectionId: 'c', artwork, target: { kind: 'all' } },
        }) as unknown as AutomationAction
    const running = run(await create(action))
    await eventually(() => expect(tv!.receivedRequests('send_image')).toHaveLength(1))
    tv!.art.setArtMode(false)
    expect(await running).toMatchObject({ result: { failed: 0 } })
    expect([tv!.art.artMode, tv!.gallery.current]).toEqual([false, 'MY_F0003'])
  },
)

test('If the TV can’t be reached, the run fails with the reason, and a later run works', async () => {
  const { home, host, create, run, ask, loseTv } = await startHostWithSavedTvs([], {
    limits: shortLimits,
    poolLimits: { silence: 200 },
  })
  home.tvs[1]!.setPower('off')
  await loseTv(1)
  const dim = await create({ type: 'set-brightness', params: { value: 3 } })
  await expect(run(dim)).rejects.toThrow('TV is not reachable')
  expect(await ask('scheduler.getSchedules')).toMatchObject([{ lastRunStatus: 'failed' }])
  home.tvs[1]!.setPower('on')
  await eventually(() => host.tvConnections.reach({ ip: ipOfTvAtIndex(1) }, null))
  expect(await run(dim)).toMatchObject({ ok: true })

  home.tvs[1]!.setPower('off')
  await expect(run(dim)).rejects.toThrow()
})

test('If the TV refuses a setting, the automation’s card doesn’t show the TV’s error code', async () => {
  const { create, run, ask } = await startHostWithSavedTvs([
    {},
    { answers: { set_brightness: { error: -7 } } },
  ])
  await expect(run(await create({ type: 'set-brightness', params: { value: 3 } }))).rejects.toThrow()
  const [dim] = (await ask('scheduler.getSchedules')) as [Automation]
  expect(automationFailureText(dim.lastError!)).toMatch(/^The TV refused this\. /)
})

test('After somebody chose Deny on a TV, automations don’t make the TV ask again', async () => {
  const { home, create, run, loseTv } = await startHostWithSavedTvs()
  const tv = home.tvs[1]!
  const questions = () => tv.eventLog.events.filter(({ what }) => what === 'prompt').length
  const before = questions()
  tv.forgetClients()
  tv.behaviour.person = 'denies'
  await loseTv(1)
  const dim = await create({ type: 'set-brightness', params: { value: 3 } })
  await expect(run(dim)).rejects.toThrow('Could not authorize')
  await expect(run(dim)).rejects.toThrow('choose Allow on the TV')
  expect(questions()).toBe(before + 1)
})

test('A picture can be sent to one TV while an automation syncs a collection to another', async () => {
  const { home, host, ask, create, run } = await startHostWithSavedTvs([{}, {}, {}])
  await host.library.configureLibrary((await host.settings.getSettings()).library)
  const [sent, ...chosen] = await createColoredPhotos([9, 200, 9], [200, 0, 0], [0, 200, 0], [0, 0, 200])
  const localInputs = chosen.map((photo) => ({ ...photo, id: photo.localPath, isLocal: true }))
  await ask('collections.appendToLocal', { collectionId: 'sea', localInputs })
  const params = { collectionId: 'sea', clearScope: 'all' }
  const weekly = await create({ type: 'sync-collection', params } as AutomationAction)

  const { transfers } = host.tvServices
  const transfer = transfers.uploadToTV.bind(transfers)
  vi.spyOn(transfers, 'uploadToTV').mockImplementationOnce(async (...firstOfSync) => {
    await ask('tvConnection.connect', { ip: ipOfTvAtIndex(2) })
    await ask('image.upload', sent!.localPath, { ip: ipOfTvAtIndex(2) }, sent)
    return transfer(...firstOfSync)
  })
  expect(await run(weekly)).toMatchObject({
    result: { state: 'completed', deletedCount: 2, uploadedCount: 3 },
  })
  expect(home.tvs.map(({ gallery }) => gallery.pieces.length)).toEqual([2, 3, 3])
})

const syncOf = (imagePool: object[]) =>
  ({
    type: 'sync-collection',
    params: { collectionId: 'sea', clearExisting: true, remoteImages: imagePool },
  }) as unknown as AutomationAction

test('An automation’s sync waits until the user’s sync of another collection has ended', async () => {
  const { home, host, ask, create, run } = await startHostWithSavedTvs([{ confirmAfterMs: 300 }])
  await host.library.configureLibrary((await host.settings.getSettings()).library)
  for (const [i, photo] of (await createColoredPhotos([200, 0, 0], [0, 200, 0])).entries()) {
    const localInputs = [{ ...photo, id: photo.localPath, isLocal: true }]
    await ask('collections.appendToLocal', { collectionId: ['hills', 'sea'][i], localInputs })
  }
  const byUser = ask('collections.applyCollectionToConnectedTv', { collectionId: 'hills', tvKey: 'tv 0' })
  await eventually(() => expect(host.activeCollectionSync.getActiveRun()).toBeTruthy())
  const byAutomation = run(await create(syncOf([])))
  expect(await Promise.all([byUser, byAutomation])).toMatchObject([{ state: 'completed' }, { ok: true }])
  expect(home.tvs[1]!.gallery.pieces).toHaveLength(1)
})

test('While an automation’s sync waits for another sync, other automations can use its TV', async () => {
  const { home, host, create, run } = await startHostWithSavedTvs()
  const other = { collectionId: 'hills', tvKey: 'tv 0', tvName: null, startedAt: '' }
  const endOther = host.activeCollectionSync.registerActiveRun(other)
  const waiting = run(await create(syncOf([]))).catch(() => {})
  await run(await create({ type: 'set-brightness', params: { value: 3 } }))
  expect(home.tvs[1]!.receivedRequests('set_brightness')).toHaveLength(1)
  endOther()
  await waiting
})

test('A TV gets a file of the library only once, whoever sends it', async () => {
  const { home, host, ask, create, run } = await startHostWithSavedTvs()
  await host.library.configureLibrary((await host.settings.getSettings()).library)
  const folder = testFolder()
  const localInputs = await Promise.all(
    [0, 80, 160, 240].map(async (red) => {
      const localPath = join(folder, `${red}.jpg`)
      await plainPicture(3840, 2160, [red, 0, 0]).jpeg().toFile(localPath)
      return { id: localPath, isLocal: true, localPath }
    }),
  )
  await ask('collections.appendToLocal', { collectionId: 'sea', localInputs })
  const [first, sentEarlier, framed, ...others] = await host.library.getLocalArtifacts('sea')
  const { gallery } = home.tvs[1]!
  const show = async (artwork: object, target?: object) => {
    const params = { collectionId: 'sea', artwork, target }
    await run(await create({ type: 'display-specific-artwork', params } as unknown as AutomationAction))
    return gallery.current
  }
  const send = async ({ localPath }: LocalArtifact, artwork: object) => {
    const copy = await host.files.copyToTemp(localPath)
    const file = await host.panelFiles.frameAndAlwaysDeleteSource(copy, null, {})
    return ask('image.upload', file.path, host.settings.current().tv.selectedTVs[1], artwork)
  }
  await show(first!)
  // Earlier versions encoded library files again before sending them, even if the files already had the size of the
  // TV's panel.
  const { content_id: earlier } = (await send(sentEarlier!, sentEarlier!)) as UploadResult
  expect(await show(sentEarlier!)).toBe(earlier)
  const variant = { variantKey: 'orvella:1', trackAsDistinctVariant: true }
  const { content_id: withOtherCrop } = (await send(framed!, { ...framed, ...variant })) as UploadResult
  expect(await show(framed!)).not.toBe(withOtherCrop)
  expect(gallery.pieces).toHaveLength(2 + 4)

  await ask('collections.applyCollectionToConnectedTv', { collectionId: 'sea', tvKey: 'tv 1' })
  for (const file of [first!, sentEarlier!, framed!, ...others]) await show(file)
  await show(others[0]!, { kind: 'all' })
  expect(gallery.pieces).toHaveLength(2 + 4 + others.length)
})

test('After an automation has shown a photo on an upright TV, a sync doesn’t send the photo there again', async () => {
  const { home, host, ask, create, run } = await startHostWithSavedTvs([{}, { hangs: 'portrait' }])
  await host.library.configureLibrary((await host.settings.getSettings()).library)
  const localPath = join(testFolder(), 'red.jpg')
  await plainPicture(3840, 2160).jpeg().toFile(localPath)
  const localInputs = [{ id: 'red', isLocal: true, localPath }]
  await ask('collections.appendToLocal', { collectionId: 'sea', localInputs })
  const [artwork] = await host.library.getLocalArtifacts('sea')
  const params = { collectionId: 'sea', artwork, target: { kind: 'all' } }
  await run(await create({ type: 'display-specific-artwork', params } as unknown as AutomationAction))
  await ask('collections.applyCollectionToConnectedTv', { collectionId: 'sea', tvKey: 'tv 1' })
  expect(home.tvs[1]!.gallery.pieces).toHaveLength(2 + 1)
})

test('If a collection is deleted while its sync waits for another one, the TV keeps its art', async () => {
  const { home, host, askWindow, create, run } = await startHostWithSavedTvs()
  await host.library.configureLibrary((await host.settings.getSettings()).library)
  const sync = syncOf(await createColoredPhotos([200, 0, 0]))
  askWindow.mockImplementationOnce(async () => {
    const other = { collectionId: 'hills', tvKey: 'tv 0', tvName: null, startedAt: '' }
    setTimeout(host.activeCollectionSync.registerActiveRun(other), 300)
    return [sync]
  })
  askWindow.mockResolvedValueOnce([null])
  await expect(run(await create(sync))).rejects.toThrow("collection isn't available")
  expect(home.tvs[1]!.gallery.pieces).toHaveLength(2)
})

test('On several TVs, fair rotation shows each picture once, and the result names a TV that was left out', async () => {
  const { home, ask, create, run } = await startHostWithSavedTvs()
  const random = fromPool(await createColoredPhotos([200, 0, 0], [0, 200, 0], [0, 0, 200], [200, 200, 0]))
  const target = { kind: 'all' } as const
  const morning = await create({ ...random, params: { ...random.params, target } })
  await run(morning)
  await run(morning)
  expect(home.tvs.map(({ gallery }) => gallery.pieces.length)).toEqual([4, 4])
  expect(await ask('scheduler.getSchedules')).toMatchObject([{ lastRunStatus: 'success', lastError: null }])
  home.tvs[1]!.art.setArtMode(false)
  await run(morning)
  const [{ lastError }] = (await ask('scheduler.getSchedules')) as [Automation]
  expect(lastError).toContain(`${home.tvs[1]!.name} wasn't in Art Mode`)
})

test('A picture that the TV has already is shown even if its file was deleted', async () => {
  const { home, create, run } = await startHostWithSavedTvs()
  const pictures = await createColoredPhotos([200, 0, 0], [0, 200, 0])
  const show = (artwork: object) =>
    create({ type: 'display-specific-artwork', params: { collectionId: 'c', artwork } } as AutomationAction)
  const [red, green] = [await show(pictures[0]!), await show(pictures[1]!)]
  await run(red)
  const shown = home.tvs[1]!.gallery.current
  await run(green)
  rmSync((pictures[0] as { localPath: string }).localPath)
  await run(red)
  expect(home.tvs[1]!.gallery.current).toBe(shown)
})

test('If only one of all TVs has a museum picture already, only the others get it, and all show it', async () => {
  const art = await startArtServer()
  onTestFinished(() => art.close())
  const { home, ask, create, run } = await startHostWithSavedTvs()
  const urls = { full: `${art.origin}/works/${works[0]!.id}.jpg?w=1600` }
  const picture = { id: '1', source: 'met', original: { id: '1', source: 'met' }, urls }
  await ask('collections.applyCollectionToConnectedTv', {
    collectionId: 'c',
    tvKey: 'tv 0',
    remoteImages: [picture],
  })
  const artwork = { id: '1', source: 'met', sourceImageId: '1', remoteImageId: '1', urls }
  const params = { collectionId: 'c', artwork, target: { kind: 'all' } }
  await run(await create({ type: 'display-specific-artwork', params } as unknown as AutomationAction))
  expect(home.tvs.map(({ gallery }) => gallery.pieces.length)).toEqual([3, 3])
  expect(home.tvs.map(({ gallery }) => gallery.current)).toEqual(['MY_F0003', 'MY_F0003'])
})

test('A sync changes nothing on the TV if the collection is gone, and a planned one deletes nothing if the window doesn’t answer', async () => {
  const { home, host, ask, askWindow, create, run } = await startHostWithSavedTvs()
  await host.library.configureLibrary((await host.settings.getSettings()).library)
  const { gallery } = home.tvs[1]!
  const sync = await create(syncOf([]))
  askWindow.mockResolvedValueOnce([null])
  await expect(run(sync)).rejects.toThrow("collection isn't available")
  expect(gallery.pieces).toHaveLength(2)

  const [photo] = await createColoredPhotos([200, 0, 0])
  await ask('collections.appendToLocal', {
    collectionId: 'sea',
    localInputs: [{ ...photo, id: photo!.localPath, isLocal: true }],
  })
  await create(syncOf([]), { scheduled: true, runType: 'one-time', oneTimeAt: new Date().toISOString() })
  await eventually(() => expect(gallery.pieces).toHaveLength(3))
})

test.each([true, false])(
  'If the window doesn’t answer, "Run Now" clears the TV only if the account can be reached (%s)',
  async (isReachable) => {
    const { host } = await startHostWithSavedTvs()
    const answer = isReachable ? Promise.resolve([]) : Promise.reject(new Error('No internet'))
    vi.spyOn(host.account, 'getAutomations').mockReturnValue(answer)
    const step = syncOf([{ id: 'sea' }]) as AutomationStep
    expect(await fetchStepWithCurrentPictures(host, step, 'manual')).toMatchObject({
      params: { clearExisting: isReachable, remoteImages: [{ id: 'sea' }] },
    })
  },
)

test('Each step with fair rotation shows all of its own pictures', async () => {
  const { host, create, run } = await startHostWithSavedTvs()
  const [red, green, blue, grey] = await createColoredPhotos([200, 0, 0], [0, 200, 0], [0, 0, 200], [9, 9, 9])
  const steps = [fromPool([red!, green!]), fromPool([blue!, grey!])]
  const both = await create({ type: 'sequence', params: { steps } })
  const sent = vi.spyOn(host.uploads, 'sendUnlessOnTv')
  await run(both)
  await run(both)
  expect(new Set(sent.mock.calls.map(([, , options]) => options?.artwork?.title)).size).toBe(4)
})

test('An automation runs at its time, but not if the clock is set to a later time', async () => {
  const { home, create } = await startHostWithSavedTvs()
  const tv = home.tvs[1]!
  const dim = { type: 'set-brightness', params: { value: 1 } } as const
  const recurring = { scheduled: true, runType: 'recurring' } as const
  await create(dim, { ...recurring, cronExpression: '0 22 * * *' })
  await create({ ...dim, params: { value: 9 } }, { ...recurring, cronExpression: '0 8 * * *' })
  home.advanceClockTo('21:59')
  home.advanceClockTo('08:30')
  home.advanceClockTo('21:59')
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(tv.receivedRequests('set_brightness')).toEqual([])
  home.advanceClockTo('22:00')
  await eventually(() => expect(tv.art.settings.brightness).toBe('1'))
})

test('A picture that somebody chooses while an automation is sending one stays on the TV', async () => {
  const { home, host, ask, create, run } = await startHostWithSavedTvs([{}, { confirmAfterMs: 1000 }])
  const { gallery } = home.tvs[1]!
  const running = run(await create(fromPool(await createColoredPhotos([200, 0, 0]))))
  await eventually(() => expect(home.tvs[1]!.receivedRequests('send_image')).toHaveLength(1))
  await ask('tvArt.selectImage', host.settings.current().tv.selectedTVs[1], 'MY_F0002')
  await running
  expect([gallery.pieces.length, gallery.current]).toEqual([3, 'MY_F0002'])
})

test.each(['a random piece of one TV', 'a random piece of each TV', 'a picture that all TVs have'])(
  'A piece that somebody chooses while an automation looks for %s stays on the TV',
  async (what) => {
    const { home, host, ask, create, run } = await startHostWithSavedTvs()
    const [artwork] = await createColoredPhotos([200, 0, 0])
    const target = { kind: 'all' }
    const isOnAllTvs = what === 'a picture that all TVs have'
    const automation = await create(
      (isOnAllTvs
        ? { type: 'display-specific-artwork', params: { collectionId: 'c', artwork, target } }
        : {
            type: 'display-random-artwork',
            params: { randomSource: 'tv-tracking', ...(what === 'a random piece of each TV' && { target }) },
          }) as unknown as AutomationAction,
    )
    if (isOnAllTvs) {
      await run(automation)
      // Without the file, the run shows the pieces that the TVs have already.
      rmSync(artwork!.localPath)
    }
    const selections = () => home.tvs[1]!.receivedRequests('select_image').length
    const before = selections()
    const { connection, tv } = host.pool.getConnectionIfReady('tv 1')!
    const getArtList = connection.art.getArtListOrThrow.bind(connection.art)
    vi.spyOn(connection.art, 'getArtListOrThrow').mockImplementationOnce(async (options) => {
      const list = await getArtList(options)
      await ask('tvArt.selectImage', tv, 'MY_F0002')
      return list
    })
    await run(automation)
    expect(selections()).toBe(before + 1)
  },
)
