import { readdirSync } from 'node:fs'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { artworkFromRecord } from '../../shared/artwork/artworkRecords'
import type { Scene, WallSendRequest } from '../../shared/bridge/scenesAndWalls'
import type { WallPanel } from '../../shared/bridge/settings'
import { splitImageAcrossWall } from '../../shared/walls/wallGeometry'
import type { SimulatedTv } from '../../simulators/tv/simulatedTv'
import { readPixels } from '../images/testPictures'
import { eventually } from '../../script/eventually'
import { createGradientPicture, createHostWithThreeTvWall, panels } from '../testWall'

const shownOn = async (tv: SimulatedTv) =>
  readPixels(await tv.pictures.originalFile(tv.gallery.find(tv.gallery.current)!))
const shownAt = (tv: SimulatedTv) =>
  tv.eventLog.events.filter(({ request }) => request?.request === 'select_image').map(({ at }) => at)

test('a picture is split across all TVs, which show it together once the slowest TV has its part', async () => {
  const { tvs, send, listScenesAndSends, heard, host, desktop } = await createHostWithThreeTvWall(
    {},
    { confirmAfterMs: 400 },
  )
  const framing = { zoom: 1.5, cx: 0.4, cy: 0.6 }
  const results = await send({ imagePath: await createGradientPicture(), framing, setupName: 'Evening' })
  expect(results.map(({ success }) => success)).toEqual([true, true, true])

  const moments = tvs.flatMap(shownAt)
  expect(moments).toHaveLength(3)
  expect(Math.max(...moments) - Math.min(...moments)).toBeLessThan(50)

  for (const [index, box] of splitImageAcrossWall(panels, 1600, 900, framing).entries()) {
    const picture = await shownOn(tvs[index]!)
    const isUpright = panels[index]!.orientation === 'portrait'
    expect([picture.width, picture.height]).toEqual(isUpright ? [2160, 3840] : [3840, 2160])
    const [red, green] = picture.at(picture.width / 2, picture.height / 2)
    expect(red / 255).toBeCloseTo((box.left + box.width / 2) / 1600, 1.7)
    expect(green / 255).toBeCloseTo((box.top + box.height / 2) / 900, 1.7)
  }

  expect(await listScenesAndSends()).toMatchObject([{ name: 'Evening', tvs: [{ tvKey: 'left' }, {}, {}] }])
  expect(heard('walls.onSendProgress')).toContainEqual({ tvKey: 'middle', status: 'done' })
  expect(host.multiTvDiagnostics.recentSends).toMatchObject([{ via: 'Wall', ok: true }, {}, {}])
  await eventually(() =>
    expect(readdirSync(desktop.paths.temp).filter((name) => /wall/.test(name))).toEqual([]),
  )
})

test('a picture that must be cut for its TVs is cut without the mat with which it was saved', async () => {
  const { tvs, send } = await createHostWithThreeTvWall()
  const pictureArea = { xPct: 0.25, yPct: 0.25, widthPct: 0.5, heightPct: 0.5 }
  const artwork = { ...artworkFromRecord({ id: 'own', localPath: '/own.jpg' }), pictureArea }
  await send({ imagePath: await createGradientPicture(), artwork })
  const [first] = splitImageAcrossWall(panels, 800, 450)
  const [red] = (await shownOn(tvs[0]!)).at(0, 1080)
  expect(red / 255).toBeCloseTo((400 + first!.left) / 1600, 1.7)

  // If each TV gets the whole picture, the mat is left out too, because the file doesn't fit the TVs. Panels have no
  // places here, as in the requests of automations.
  const withoutPlaces = panels.map(({ tvKey, orientation }) => ({ tvKey, orientation }) as WallPanel)
  const imagePath = await createGradientPicture()
  const assignments = panels.map(({ tvKey }) => ({ tvKey, imagePath, artwork }))
  for (const request of [
    { mode: 'same', panels: withoutPlaces, imagePath, artwork },
    { mode: 'assign', assignments },
  ] as const) {
    await send(request)
    for (const [index, { orientation }] of panels.entries()) {
      // An upright TV shows the middle of the picture, which is 800 pixels wide and 450 high.
      const left = orientation === 'landscape' ? 400 : 400 + (800 - (450 * 9) / 16) / 2
      expect((await shownOn(tvs[index]!)).at(0, 1080)[0] / 255).toBeCloseTo(left / 1600, 1.7)
    }
  }
})

test('a failure on one TV doesn’t affect the others, and a retry sends only what is missing', async () => {
  const { tvs, send, reconnect } = await createHostWithThreeTvWall({}, { uploadFault: 'drops the channel' })
  const request: WallSendRequest = { mode: 'same', imagePath: await createGradientPicture() }
  const sent = await send(request)
  expect(sent.map(({ success }) => success)).toEqual([true, false, true])
  expect(shownAt(tvs[1]!)).toEqual([])

  tvs[1]!.behaviour.uploadFault = null
  await reconnect()
  expect((await send(request)).map(({ success }) => success)).toEqual([true, true, true])
  expect(tvs.map((tv) => tv.gallery.pieces.length)).toEqual([3, 3, 3])
})

test('each TV gets the pictures assigned to it and shows the first; a TV without any keeps its picture', async () => {
  const { tvs, send, host, ask } = await createHostWithThreeTvWall()
  const hills = artworkFromRecord({ id: 7, source: 'met', title: 'Hills' })
  const imagePath = await createGradientPicture()
  const results = await send({
    mode: 'assign',
    assignments: [
      { tvKey: 'right', imagePath, artwork: hills },
      { tvKey: 'right', imagePath, framing: { zoom: 2 } },
      { tvKey: 'middle', imagePath },
      { tvKey: 'middle', imagePath: '/gone.jpg' },
      { tvKey: 'elsewhere', imagePath },
    ],
  })
  expect(results).toMatchObject([
    { tvKey: 'middle', success: false },
    { tvKey: 'right', success: true, contentId: 'MY_F0003' },
  ])
  expect(tvs.map(({ gallery }) => [gallery.pieces.length, gallery.current])).toEqual([
    [2, 'MY_F0001'],
    [3, 'MY_F0001'],
    [4, 'MY_F0003'],
  ])
  const [status] = (await ask('tvTracking.getStatuses', [hills])) as { tvs: unknown[] }[]
  expect(status!.tvs).toHaveLength(1)
  expect(host.multiTvDiagnostics.recentSends).toHaveLength(3)
})

test('a recent send is shown again without an upload, and fails on TVs that no longer have their part', async () => {
  const { tvs, send, listScenesAndSends, ask } = await createHostWithThreeTvWall()
  const first = await send({ imagePath: await createGradientPicture(), setupName: 'First' })
  await send({ mode: 'same', imagePath: await createGradientPicture(800, 600), setupName: 'Second' })
  const pieces = () => tvs.map(({ gallery }) => gallery.pieces.length)
  const [left, middle, right] = tvs as [SimulatedTv, SimulatedTv, SimulatedTv]

  // A picture from a phone gets the id of the deleted piece.
  middle.deletePiece('MY_F0003')
  await middle.receivePictureFromPhone(await sharp(await createGradientPicture(90, 160)).jpeg().toBuffer()) // prettier-ignore
  right.setPower('off')
  const before = pieces()
  const { id } = (await listScenesAndSends()).find(({ name }) => name === 'First')!
  expect(await ask('walls.showSetup', id)).toEqual([
    { tvKey: 'left', success: true },
    { tvKey: 'middle', success: false, error: expect.stringContaining('no longer on the TV') },
    { tvKey: 'right', success: false, error: 'Not connected' },
  ])
  expect(left.gallery.current).toBe((first[0] as { contentId: string }).contentId)
  expect(middle.gallery.current).toBe('MY_F0004')
  expect(pieces()).toEqual(before)
})

test('a recent send that is kept as a scene can be shown after a TV has deleted its piece', async () => {
  const { ask, send, tvs, listScenesAndSends } = await createHostWithThreeTvWall()
  const imagePath = await createGradientPicture()
  const artwork = artworkFromRecord({ id: 'sea', localPath: imagePath, title: 'Sea' })
  await send({ mode: 'assign', assignments: [{ tvKey: 'left', imagePath, artwork }] })
  const [recent] = await listScenesAndSends()
  const scene = (await ask('walls.keepSetup', recent!.id, 'Kept')) as Scene
  tvs[0]!.deletePiece(scene.items[0]!.contentId!)
  expect(await ask('scenes.show', scene.id)).toMatchObject([{ success: true, reuploaded: true }])
})
