import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Artwork } from '../../../shared/artwork'
import { artworkFromRecord, type ArtworkRecord } from '../../../shared/artwork/artworkRecords'
import { startAccountServer, type AccountServer } from '../../../simulators/account/accountServer'
import { startSession } from '../../../simulators/account/sessions'
import { buildArtworkRecipe, buildArtworkVariantKey, computeCoverCropPct } from '../../../shared/frameMatting'
import { AccountClient } from '../../account/accountClient'
import { eventually } from '../../../script/eventually'
import { testStore } from '../../storage/testStore'
import { SentArtCloudSync } from './sentArtCloudSync'
import { SentArtRecord } from './sentArtRecord'

const log = vi.spyOn(console, 'warn').mockImplementation(() => {})

const anna = { email: 'anna@example.com', password: 'a-quiet-evening' }
const ben = { email: 'ben@example.com', password: 'a-quiet-evening' }
/** A TV that was added by its address. Its device id isn't known before Orvella has reached it for the first time. */
const hall = { ip: '192.168.77.21', deviceKey: 'manual:192.168.77.21', name: 'Hall' }
const hallKey = 'uuid:hall'
const hills = artworkFromRecord({ id: 7, source: 'Met', title: 'Hills', url: 'https://art.example/7.jpg' })
const wholeWidth = { xPct: 0, yPct: 0.125, widthPct: 1, heightPct: 0.75 }
const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()

let server: AccountServer
beforeEach(async () => {
  server = await startAccountServer({ people: [anna, ben] })
})
afterEach(() => server.close())

function openRecord({ user = anna as typeof anna | null, checkLimitMs = 4000, now = Date.now } = {}) {
  const account = new AccountClient({ baseUrl: server.origin })
  const become = (next: typeof anna) => {
    const person = server.person(next.email)
    account.setSession(
      { id: person.id, email: person.email },
      startSession(server.state, person, 60).access_token,
    )
  }
  if (user) become(user)
  const storage = testStore()
  const sentArt = new SentArtRecord(storage)
  const deviceIds: Record<string, string> = { [hall.ip]: hallKey }
  const record = new SentArtCloudSync({
    account,
    sentArt,
    storage,
    lastDeviceIdAtIp: (ip) => deviceIds[ip] ?? null,
    platform: 'darwin',
    flushDelayMs: 5,
    checkLimitMs,
    now,
  })
  sentArt.setListener(record)
  const reconcile = async (live: string[]) => {
    const before = asked('GET').length
    record.syncAfterListRead(hall, live)
    await eventually(() => expect(asked('GET').length).toBeGreaterThan(before))
    await record.flush()
    await new Promise(setImmediate)
  }
  return { account, become, storage, sentArt, deviceIds, record, reconcile }
}

const asked = (method = 'POST') => server.requests.filter((request) => request.method === method)
const paths = () => asked().map(({ path }) => path.replace('/api/user-tv-art', ''))
const held = ({ email }: typeof anna = anna) =>
  (server.person(email).tvArt[hallKey] ?? []).map(({ contentId }) => contentId)
const entry = (contentId: string, imageId = contentId) => ({
  contentId,
  categoryId: null,
  sentAt: minutesAgo(60),
  source: 'met',
  imageId,
  variantKey: '',
  urls: [],
  title: `From the phone: ${imageId}`,
})

test('the account learns about sent and deleted pieces in the right order', async () => {
  const { sentArt, record } = openRecord()
  for (let i = 0; i < 1200; i++)
    record.onPieceSent(artworkFromRecord({ id: i + 1, source: 'met' }), hall, { contentId: `MY_F${i}` })
  record.onPieceSent(hills, hall, { contentId: 'MY_F0', lastSentAt: minutesAgo(1) })
  await eventually(() => expect(held()).toHaveLength(1200))
  const bodies = asked().map(({ json }) => json as { sentFrom: string; items: { title: string }[] })
  expect(bodies.map(({ items }) => items.length)).toEqual([500, 500, 200])
  expect([bodies[0]!.sentFrom, bodies[0]!.items[0]]).toEqual([
    'mac',
    expect.objectContaining({
      contentId: 'MY_F0',
      id: '7',
      source: 'met',
      urls: ['https://art.example/7.jpg'],
      variantKey: '',
    }),
  ])

  server.requests.length = 0
  await sentArt.recordPresent(hills, hall, { contentId: 'new' })
  await sentArt.recordPresent(artworkFromRecord({ id: 9, source: 'met' }), hall, { contentId: 'other' })
  await sentArt.removeByContentIds(hall, ['new', 'MY_F1'])
  await record.flush()
  expect(paths()).toEqual(['', '/remove'])
  expect(held()).toHaveLength(1200)
  expect(held()).not.toContain('new')
})

test.each<[string, ArtworkRecord]>([
  ['a picked file', { id: 'local-1', isLocal: true, localPath: '/home/anna/a.jpg', source: 'local' }],
  ['a file in the library', { isLocal: true, source: 'local', sourceItemId: '/home/anna/a.jpg' }],
  ['a collage', { id: 1, source: 'collage', urls: { full: 'https://art.example/collage.jpg' } }],
])('the account isn’t told about %s', async (_, known) => {
  const artwork = artworkFromRecord(known)
  const { sentArt, record } = openRecord()
  await sentArt.recordPresent(artwork, hall, { contentId: 'MY_F0001' })
  await record.flush()
  expect(await record.findUnframedPiecesListedByAccount(hall, artwork)).toEqual([])
  expect(server.requests).toEqual([])
})

test('no requests are sent while nobody is signed in, or for a TV of unknown device id', async () => {
  for (const { record, deviceIds } of [openRecord({ user: null }), openRecord()]) {
    delete deviceIds[hall.ip]
    record.onPieceSent(hills, hall, { contentId: 'MY_F0001' })
    record.onPiecesRemoved(hall, ['MY_F0001'])
    record.syncAfterListRead(hall, ['MY_F0001'])
    expect(await record.findUnframedPiecesListedByAccount(hall, hills)).toEqual([])
    await record.flush()
  }
  expect(server.requests).toEqual([])
})

test('after the TV’s list was read, this computer and the account have the same record', async () => {
  const { sentArt, record, reconcile } = openRecord()
  const merged = vi.fn()
  record.onPiecesAdded = merged
  sentArt.setListener(null)
  await sentArt.recordPresent(hills, hall, { contentId: 'ours', lastSentAt: minutesAgo(90) })
  await sentArt.recordPresent(artworkFromRecord({ id: 9, source: 'met' }), hall, {
    contentId: 'gone',
    lastSentAt: minutesAgo(90),
  })
  sentArt.setListener(record)
  server.person(anna.email).tvArt[hallKey] = [entry('phone'), entry('left'), entry('late')]
  // This piece was sent while the TV's list was being read, so the list doesn't contain it yet.
  await sentArt.recordPresent(artworkFromRecord({ id: 'late', source: 'met' }), hall, { contentId: 'late' })

  await reconcile(['ours', 'phone'])
  expect(held().sort()).toEqual(['late', 'ours', 'phone'])
  await eventually(() => expect(merged).toHaveBeenCalledWith(hall, 1))
  const pieces = await sentArt.getArtworksOnTv(hall)
  expect(pieces.find(({ trackedContentId }) => trackedContentId === 'phone')).toMatchObject({
    title: 'From the phone: phone',
    original: { id: 'phone' },
  })

  server.requests.length = 0
  record.syncAfterListRead(hall, ['phone', 'ours'])
  record.syncAfterListRead(hall, [])
  await record.flush()
  expect(server.requests).toEqual([])
  await reconcile(['ours'])
  expect(paths()).toEqual(['/prune'])
  expect(held().sort()).toEqual(['late', 'ours'])
})

test('pieces that were sent before signing in are reported to the account once, also if the first attempt fails', async () => {
  const { sentArt, storage, reconcile } = openRecord()
  sentArt.setListener(null)
  await sentArt.recordPresent(hills, hall, { contentId: 'ours' })
  server.fault('/api/user-tv-art', { status: 500, times: 1 })
  await reconcile(['ours'])
  expect([held(), storage.view('tvArtCloudBackfill')]).toEqual([[], null])
  expect(log).toHaveBeenCalledWith('[TvArtCloud] backfill failed:', expect.any(String))
  await reconcile(['ours'])
  expect(held()).toEqual(['ours'])
  await reconcile(['ours', 'new'])
  expect(paths()).toEqual(['', '/prune', '', '/prune', '/prune'])
})

test('after a change of user, waiting requests of the previous user are dropped', async () => {
  const { sentArt, storage, record, become } = openRecord()
  server.fault('/api/user-tv-art/remove', { delayMs: 30 })
  await sentArt.recordPresent(hills, hall, { contentId: 'ours', fromCloud: true })
  record.onPiecesRemoved(hall, ['something'])
  record.onPieceSent(hills, hall, { contentId: 'sent' })
  record.syncAfterListRead(hall, ['ours'])
  await eventually(() => expect(paths()).toEqual(['/remove']))
  become(ben)
  await record.flush()
  await new Promise(setImmediate)
  await record.flush()
  expect(server.requests).toHaveLength(1)
  expect(storage.view('tvArtCloudBackfill')).toBeNull()
})

test('AI paintings of the previous user aren’t reported to the next user’s account', async () => {
  const { sentArt, become, reconcile } = openRecord()
  const url = 'https://account.example/paintings/1.jpg'
  const painting = artworkFromRecord({
    id: 1,
    source: 'ai-art',
    title: 'Anna, sleeping',
    urls: { full: url },
  })
  const saved: Artwork = {
    ...painting,
    id: 'a',
    source: 'local',
    original: { source: 'ai-art', id: '2' },
  }
  await sentArt.recordPresent(hills, hall, { contentId: 'hills' })
  await sentArt.recordPresent(painting, hall, { contentId: 'painting' })
  await sentArt.recordPresent(
    artworkFromRecord({ ...saved, variantKey: 'crop:1', trackAsDistinctVariant: true }),
    hall,
    {
      contentId: 'crop',
    },
  )
  await eventually(() => expect(held()).toHaveLength(3))
  become(ben)
  server.requests.length = 0
  await reconcile(['hills', 'painting', 'crop'])
  expect(held(ben)).toEqual(['hills'])
  expect(JSON.stringify(asked().map(({ json }) => json))).not.toMatch(/sleeping|paintings/)
})

test('a link that an AI app sends again isn’t taken for the picture that it led to before', async () => {
  const { sentArt, record } = openRecord()
  const linked = artworkFromRecord({
    ...{ id: null, source: 'assistant' },
    urls: { full: 'https://art.example/today.jpg' },
  })
  await sentArt.recordPresent(linked, hall, { contentId: 'yesterday' })
  await eventually(() => expect(held()).toEqual(['yesterday']))
  expect(await record.findUnframedPiecesListedByAccount(hall, linked)).toEqual([])
})

test.each<[string, boolean, Parameters<typeof buildArtworkRecipe>[0]]>([
  ['the default crop of a tall picture', true, { cropSelection: computeCoverCropPct(3000, 4000, 16, 9) }],
  ['the default crop of a wide picture', true, { cropSelection: computeCoverCropPct(4001, 1999, 16, 9) }],
  ['a crop at the edge', false, { cropSelection: { ...wholeWidth, yPct: 0 } }],
  ['a smaller crop', false, { cropSelection: { xPct: 0.1, yPct: 0.1, widthPct: 0.8, heightPct: 0.8 } }],
  ['a black background', false, { cropSelection: wholeWidth, background: 'black' }],
  ['a mat', false, { matSettings: { enabled: true } }],
])('a picture that another computer has sent with %s is found: %s', async (_, isFound, framing) => {
  const recipe = buildArtworkRecipe(framing)
  const saved = { ...hills, recipe, variantKey: buildArtworkVariantKey(recipe) }
  const [here, there] = [openRecord(), openRecord()]
  here.record.onPieceSent(saved, hall, { contentId: 'MY_F0003' })
  await here.record.flush()
  expect(await there.record.findUnframedPiecesListedByAccount(hall, saved)).toHaveLength(isFound ? 1 : 0)
})

test('an artwork that another device has sent is found, but not with a crop or mat', async () => {
  let passed = 0
  const { record } = openRecord({ checkLimitMs: 300, now: () => Date.now() + passed })
  server.person(anna.email).tvArt[hallKey] = [entry('MY_F0003', '7')]
  expect(await record.findUnframedPiecesListedByAccount(hall, hills)).toMatchObject([
    { contentId: 'MY_F0003', categoryId: null },
  ])
  const framed = { ...hills, variantKey: 'frame-mat:1' }
  expect(
    await record.findUnframedPiecesListedByAccount(hall, { ...framed, defaultFraming: true }),
  ).toHaveLength(1)
  expect(await record.findUnframedPiecesListedByAccount(hall, framed)).toEqual([])
  expect(
    await record.findUnframedPiecesListedByAccount(hall, { ...hills, recipe: { kind: 'mat' } as never }),
  ).toEqual([])
  // A scene's picture can be a file of the library that already contains a mat. Its recipe only describes the crop.
  const recipe = buildArtworkRecipe({ cropSelection: wholeWidth })
  expect(
    await record.findUnframedPiecesListedByAccount(hall, { ...hills, recipe, defaultFraming: false }),
  ).toEqual([])
  expect(asked()).toHaveLength(2)

  server.fault('/api/user-tv-art/check', { status: 500, times: 1 })
  expect(await record.findUnframedPiecesListedByAccount(hall, hills)).toEqual([])
  server.fault('/api/user-tv-art/check', { silent: 'at once', times: 1 })
  expect(await record.findUnframedPiecesListedByAccount(hall, hills)).toEqual([])
  // The server didn't answer the last lookup in time, so Orvella doesn't ask it again yet.
  expect(await record.findUnframedPiecesListedByAccount(hall, hills)).toEqual([])
  expect(asked()).toHaveLength(4)
  passed = 61_000
  expect(await record.findUnframedPiecesListedByAccount(hall, hills)).toHaveLength(1)
})
