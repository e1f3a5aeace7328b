import { expect, onTestFinished, test } from 'vitest'
import { startHome } from '../../../simulators/home'
import type { TvArtItem } from '../../../shared/bridge/tv'
import type { TvOptions } from '../../../simulators/tv/simulatedTv'
import { eventually } from '../../../script/eventually'
import { createTestTvServices } from '../testTvServices'
import type { TvTimeLimits } from '../timeLimits'
import { parseArtList } from './artOnTv'

const first = { ip: '192.168.77.21', name: 'Living Room' }
const unavailable = { code: 'ART_LIST_UNAVAILABLE' }

async function pair(options: TvOptions = {}, limits?: Partial<TvTimeLimits>) {
  const allows = { kind: 'frame-2022', person: 'allows' } as const
  const home = await startHome({
    tvs: [
      { ...allows, pieces: 4, ...options },
      { ...allows, pieces: 2 },
    ],
  })
  onTestFinished(() => home.stop())
  const link = createTestTvServices(home.lan, limits)
  const clock = { time: 0 }
  link.services.now = () => clock.time
  const connection = await link.connection().pair(first)
  return { clock, connection, tv: home.tvs[0]!, otherTv: home.tvs[1]! }
}

const idsOf = (items: { content_id: string }[]) => [...new Set(items.map((item) => item.content_id))]

test('simultaneous requests get their own answers, in any order', async () => {
  const { connection, tv } = await pair()
  const [one, two, three] = tv.gallery.pieces.map((piece) => piece.contentId) as [string, string, string]
  tv.planAnswer('get_content_list', { delayMs: 60 })
  tv.planAnswer('get_content_list', { delayMs: 5 })
  tv.planAnswer('delete_image_list', { delayMs: 40 })
  tv.planAnswer('delete_image_list', { delayMs: 20, error: '-10' })
  const answers = await Promise.allSettled([
    connection.art.getArtListOrThrow(),
    connection.art.tryToReadPieceDetails(one),
    connection.art.deleteArtList([two]),
    connection.art.deleteArtList([three]),
  ])
  const [list, details, deleted, refused] = answers.map((answer) =>
    answer.status === 'fulfilled' ? answer.value : (answer.reason as Error).message,
  )
  expect(idsOf(list as { content_id: string }[])).toContain(three)
  expect(details).toMatchObject({ content_id: one })
  expect(deleted).toEqual({ deleted: [two], failed: [] })
  expect(refused).toBe('This image cannot be deleted. It may be protected or in use.')
})

test.each([
  { httpArtList: 'list', asksTheChannel: false },
  { httpArtList: 'text', asksTheChannel: false },
  { httpArtList: 'data', asksTheChannel: false },
  { httpArtList: 'missing', asksTheChannel: true },
  { httpArtList: 'not json', asksTheChannel: true },
] as const)(
  'the art list is read over HTTP or, if that fails, over the art channel: $httpArtList',
  async ({ httpArtList, asksTheChannel }) => {
    const { connection, tv } = await pair({ httpArtList })
    expect(idsOf(await connection.art.getArtListOrEmpty())).toEqual(
      tv.gallery.pieces.map((piece) => piece.contentId),
    )
    expect(tv.receivedRequests('get_content_list')).toHaveLength(asksTheChannel ? 1 : 0)
  },
)

test('an answer without a list counts as an empty library, but getArtListOrThrow also asks the art channel', async () => {
  const { connection, tv } = await pair({ httpArtList: 'without list' })
  expect(await connection.art.getArtListOrEmpty()).toEqual([])
  expect(tv.receivedRequests('get_content_list')).toEqual([])

  const both = await Promise.all([connection.art.getArtListOrThrow(), connection.art.getArtListOrThrow()])
  expect(both.map((list) => idsOf(list).length)).toEqual([4, 4])
  expect(tv.receivedRequests('get_content_list')).toHaveLength(1)

  tv.behaviour.answers.get_content_list = { fields: { content_list: 'not a list' } }
  await expect(connection.art.getArtListOrThrow({ forceRefresh: true })).rejects.toMatchObject({
    ...unavailable,
    message:
      "Couldn't read the TV's art library (The TV did not answer the art list request). Make sure the TV is on and try again.",
  })
})

test('a piece whose id is a number stays in the list, and the others with it', () => {
  const list = [{ content_id: 7, category_id: 'MY-C0002' }, null, { content_id: 'MY_F0001' }]
  expect(parseArtList({ content_list: JSON.stringify(list) }).items).toEqual([
    { content_id: '7', category_id: 'MY-C0002' },
    { content_id: 'MY_F0001' },
  ])
})

test('the art list is cached for some seconds, and updated with our own changes', async () => {
  const { clock, connection, tv } = await pair()
  await Promise.all([connection.art.getArtListOrEmpty(), connection.art.getArtListOrThrow()])
  const [one, two] = tv.gallery.pieces.map((piece) => piece.contentId) as [string, string]
  await connection.art.deleteArtOrThrow(one)
  await connection.art.changeMatte(two, 'modern_polar')
  connection.art.addCachedArtListItem({ content_id: 'MY_F0099' })
  const list = await connection.art.getArtListOrEmpty()
  expect(idsOf(list)).not.toContain(one)
  expect(list.find((item) => item.content_id === two)).toMatchObject({
    matte_id: 'modern_polar',
    portrait_matte_id: 'modern_polar',
  })
  expect(idsOf(list)).toContain('MY_F0099')
  expect(tv.receivedRequests('get_content_list')).toHaveLength(1)

  clock.time += 5001
  expect(idsOf(await connection.art.getArtListOrEmpty())).not.toContain('MY_F0099')
  expect(tv.receivedRequests('get_content_list')).toHaveLength(2)
})

test('if a TV doesn’t confirm a deletion, its list shows which pieces are deleted', async () => {
  const { connection, tv } = await pair({}, { artList: 250 })
  const ids = tv.gallery.pieces.slice(0, 3).map((piece) => piece.contentId)
  tv.gallery.pieces[1]!.ignoresDeletion = true
  expect(await connection.art.deleteArtList(ids)).toEqual({ deleted: [ids[0], ids[2]], failed: [ids[1]] })

  tv.behaviour.answers.get_content_list = { silent: true }
  await expect(connection.art.deleteArtList([ids[1]!])).rejects.toMatchObject(unavailable)
  expect(await connection.art.deleteArtList([])).toEqual({ deleted: [], failed: [] })
})

test('requests fail at once when the connection closes', async () => {
  const { connection, tv } = await pair()
  for (const name of ['get_current_artwork', 'delete_image_list']) tv.planAnswer(name, { silent: true })
  const requests = [connection.art.getSelectedPiece(), connection.art.deleteArtList(['MY_F0001'])]
  const failed = requests.map((request) => expect(request).rejects.toMatchObject({ code: 'NOT_CONNECTED' }))
  await eventually(() => expect(tv.receivedRequests('delete_image_list')).toHaveLength(1))
  tv.servers.cutAllConnections()
  await Promise.all(failed)
})

test('a TV has more time to delete many pieces', async () => {
  const { connection, tv } = await pair({}, { artList: 100, deletionPerPiece: 300 })
  const ids = tv.gallery.pieces.slice(0, 3).map((piece) => piece.contentId)
  tv.planAnswer('delete_image_list', { delayMs: 300 })
  expect(await connection.art.deleteArtList(ids)).toEqual({ deleted: ids, failed: [] })
})

test('requests for a deleted piece don’t affect a new piece with the same id', async () => {
  const { connection, tv } = await pair()
  const [kept, old] = (await connection.art.getArtListOrEmpty()) as [TvArtItem, TvArtItem]
  const id = old.content_id
  await connection.art.changeMatte(id, 'modern_polar', old.image_date)
  await connection.art.selectImage(id, null, true, old.image_date)
  // The TV's list is read only once. After that, the cached list shows that the piece is still the same.
  expect(tv.receivedRequests('get_content_list')).toHaveLength(1)

  tv.deletePiece(id)
  expect(await tv.receivePictureFromPhone(Buffer.from('from a phone'))).toMatchObject({ contentId: id })
  const gone = 'That piece is no longer on the TV.'
  await expect(connection.art.selectImage(id, null, true, old.image_date)).rejects.toThrow(gone)
  await expect(connection.art.changeMatte(id, 'modern_navy', old.image_date)).rejects.toThrow(gone)
  await expect(connection.art.setPhotoFilter(id, 'Ink', old.image_date)).rejects.toThrow(gone)
  await expect(connection.art.deleteArtOrThrow(id, old.image_date)).rejects.toThrow(gone)
  const versions = { [kept.content_id]: kept.image_date, [id]: old.image_date }
  expect(await connection.art.deleteArtList([kept.content_id, id], versions)).toEqual({
    deleted: [kept.content_id],
    failed: [],
    gone: [id],
  })
  expect(tv.gallery.find(id)).toMatchObject({ matteId: 'none', photoFilter: null })
  expect(tv.gallery.current).not.toBe(id)
})

test('a deletion is confirmed only by an answer with its id or, if the TV sends no ids, by the TV’s list', async () => {
  const { connection, tv } = await pair()
  const [one, two, three] = tv.gallery.pieces.map((piece) => piece.contentId) as [string, string, string]
  tv.planAnswer('delete_image_list', { delayMs: 100, error: '-10' })
  const refused = connection.art.deleteArtList([one])
  refused.catch(() => {})
  await eventually(() => expect(tv.receivedRequests('delete_image_list')).toHaveLength(1))
  tv.deletePiece(two)
  await expect(refused).rejects.toThrow('This image cannot be deleted')

  tv.planAnswer('delete_image_list', { id: null })
  expect(await connection.art.deleteArtList([three])).toEqual({ deleted: [three], failed: [] })
})

test('a list from the address that a TV had before is ignored, because another TV may have this address now', async () => {
  const { connection, tv, otherTv } = await pair()
  otherTv.behaviour.httpArtList = 'list'
  tv.changeIp('192.168.77.23')
  otherTv.changeIp(first.ip)
  const reading = connection.art.getArtListOrThrow()
  connection.dropConnection()
  const reconnected = connection.connect({ ...first, ip: tv.ip })
  await expect(reading).rejects.toMatchObject(unavailable)
  await reconnected
  expect(idsOf(await connection.art.getArtListOrThrow())).toHaveLength(4)
})

test.each([
  { answer: {}, versions: ['4.1.0.0', '4.1.0.0'], assumed: false, questions: 1 },
  { answer: { error: '-9' }, versions: ['2.03', '2.03'], assumed: true, questions: 1 },
  { answer: { silent: true }, versions: ['2.03', '2.03'], assumed: true, questions: 2 },
])(
  'getApiVersionOrAssumed when the TV’s answer is $answer',
  async ({ answer, versions, assumed, questions }) => {
    const { connection, tv } = await pair({ answers: { api_version: answer } }, { answer: 200 })
    expect([
      await connection.art.getApiVersionOrAssumed(),
      await connection.art.getApiVersionOrAssumed(),
    ]).toEqual(versions)
    expect(connection.art.apiVersionAssumed).toBe(assumed)
    expect(tv.receivedRequests('api_version')).toHaveLength(questions)
  },
)

test('a request to show a piece contains only categories that TVs accept', async () => {
  const { connection, tv } = await pair()
  const [one] = tv.gallery.pieces.map((piece) => piece.contentId) as [string]
  await connection.art.selectImage(one, 'MY-C0008')
  await connection.art.selectImage(one, 'MY-C0002', false)
  const [shown, notShown] = tv.receivedRequests('select_image')
  expect(shown).toMatchObject({ category_id: null, show: true })
  expect(notShown).toMatchObject({ category_id: 'MY-C0002' })
  expect(notShown).not.toHaveProperty('show')
})
