import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { Artwork } from '../../../shared/artwork'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { ArtworkPresence, UploadResult } from '../../../shared/bridge/sending'
import { startAccountServer } from '../../../simulators/account/accountServer'
import { startSession } from '../../../simulators/account/sessions'
import { startHome } from '../../../simulators/home'
import type { TvOptions } from '../../../simulators/tv/simulatedTv'
import { createTestHostWithTvs } from '../../bridge/testHostWindow'
import { plainPicture } from '../../images/testPictures'
import { testFolder } from '../../storage/testFolder'
import { eventually } from '../../../script/eventually'

const hills = artworkFromRecord({ id: 7, image_id: '7', source: 'met', title: 'Hills' })
const lakes = artworkFromRecord({ id: 8, image_id: '8', source: 'met', title: 'Lakes' })

/** Starts a TV to which a laptop has sent "Hills", and an account that has recorded this. */
async function start(options: TvOptions = {}) {
  const home = await startHome({ tvs: [{ kind: 'frame-2022', person: 'allows', pieces: 2, ...options }] })
  const server = await startAccountServer({ people: [{ email: 'ada@example.com' }] })
  onTestFinished(async () => {
    home.stop()
    await server.close()
  })
  const tv = home.tvs[0]!
  const ada = server.person('ada@example.com')
  const folder = testFolder()
  const record = { ip: tv.ip, name: tv.name, deviceKey: tv.id }
  async function computer(root?: string) {
    const options = { accountServer: server.origin, root }
    const { host, desktop, ask, saveTvs, close } = createTestHostWithTvs(home.lan, options)
    onTestFinished(close)
    host.sentArt.setListener(host.sentArtCloudSync)
    host.account.setSession(
      { id: ada.id, email: ada.email },
      startSession(server.state, ada, 60).access_token,
    )
    await saveTvs(record)
    return {
      async send(shade: number, artwork: object | null = null) {
        const path = join(folder, `${shade}.jpg`)
        await plainPicture(384, 216, [shade, 0, 0]).jpeg().toFile(path)
        return ask('image.upload', path, record, artwork) as Promise<UploadResult>
      },
      remove: (contentId?: string | null) => ask('tvArt.deleteArt', record, contentId),
      readArtList: () => ask('tvArt.getArtList', record),
      isHeld: async (artwork: Artwork) => {
        const [{ tvs }] = (await ask('tvTracking.getStatuses', [artwork])) as [ArtworkPresence]
        return tvs.length > 0
      },
      close,
      reopen: () => computer(dirname(desktop.paths.userData)),
      untilAccountIsTold: () => host.sentArtCloudSync.flush(),
    }
  }
  const laptop = await computer()
  const { content_id: id } = await laptop.send(10, hills)
  const known = () => Object.values(ada.tvArt).flatMap((list) => list.map(({ title }) => title))
  await eventually(() => expect(known()).toEqual(['Hills']))
  return { tv, computer, laptop, id, known, server, fail: () => server.fault('/api/*', { status: 503 }) }
}

test('the account is told later about pieces that were sent or deleted while it didn’t answer', async () => {
  const { laptop, computer, id, known, fail, server } = await start()
  const mend = fail()
  await laptop.remove(id)
  // The TV gives this photo the id of the deleted piece.
  expect(await laptop.send(20)).toMatchObject({ content_id: id })
  await laptop.send(30, lakes)
  await laptop.untilAccountIsTold()
  mend()
  await laptop.readArtList()
  await eventually(() => expect(known()).toEqual(['Lakes']))
  const desk = await computer()
  expect(await desk.send(40, hills)).toMatchObject({ skippedDuplicate: false })

  fail()
  await laptop.untilAccountIsTold()
  await laptop.send(50, hills)
  await laptop.untilAccountIsTold()
  server.requests.length = 0
  for (let i = 0; i < 20; i++) await laptop.readArtList()
  await laptop.untilAccountIsTold()
  expect(server.requests.length).toBeLessThan(5)
})

test('a picture that was deleted on the TV and sent again isn’t sent once more by another computer', async () => {
  const { laptop, computer, tv, id, known } = await start({ reusesIds: false })
  tv.deletePiece(id!)
  const again = await laptop.send(10, hills)
  await eventually(() => expect(known()).toEqual(['Hills', 'Hills']))
  const desk = await computer()
  expect(await desk.send(11, hills)).toMatchObject({
    skippedDuplicate: true,
    content_id: again.content_id,
  })
})

test('an artwork that was deleted on the TV is sent again, also if its id was given to two photos since', async () => {
  const { laptop, tv, id } = await start()
  const own = artworkFromRecord({
    id: 'local-1',
    isLocal: true,
    localPath: '/home/ada/a.jpg',
    source: 'local',
  })
  tv.deletePiece(id!)
  // The account isn't told about own photos, so it still lists "Hills" under this id.
  expect(await laptop.send(20, own)).toMatchObject({ content_id: id })
  tv.deletePiece(id!)
  const photo = await plainPicture(384, 216, [0, 0, 200]).jpeg().toBuffer()
  expect(await tv.receivePictureFromPhone(photo)).toMatchObject({ contentId: id })
  await laptop.readArtList()
  expect(await laptop.send(11, hills)).toMatchObject({ skippedDuplicate: false })
})

test('a computer that was off doesn’t take a phone’s photo for the deleted artwork of another computer', async () => {
  const { computer, tv, id, known, laptop } = await start()
  const desk = await computer()
  await eventually(async () => {
    await desk.readArtList()
    expect(await desk.isHeld(hills)).toBe(true)
  })
  await desk.untilAccountIsTold()
  desk.close()

  await laptop.remove(id)
  tv.behaviour.clockOffBySeconds += 2 * 24 * 3600
  const photo = await plainPicture(384, 216, [0, 0, 200]).jpeg().toBuffer()
  expect(await tv.receivePictureFromPhone(photo)).toMatchObject({ contentId: id })

  const reopened = await desk.reopen()
  await reopened.readArtList()
  expect(await reopened.isHeld(hills)).toBe(false)
  await reopened.untilAccountIsTold()
  expect(known()).toEqual([])
})

test('on a TV that lists no dates, a phone’s photo isn’t taken for the deleted piece whose id it has', async () => {
  const { laptop, tv } = await start({ kind: 'frame-2019', dates: 'none' })
  const { content_id: id } = await laptop.send(40)
  tv.deletePiece(id!)
  const photo = await plainPicture(384, 216, [0, 0, 200]).jpeg().toBuffer()
  expect(await tv.receivePictureFromPhone(photo)).toMatchObject({ contentId: id })
  await laptop.readArtList()
  expect(await laptop.send(40)).toMatchObject({ skippedDuplicate: false })
})
