import { expect, test, vi } from 'vitest'
import type { Artwork } from '../../../shared/artwork'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import { testStore } from '../../storage/testStore'
import { SentArtRecord } from './sentArtRecord'

const hall = { ip: '192.168.77.21', deviceKey: '192.168.77.21', name: 'Hall' }
const attic = { ip: '192.168.77.22', deviceKey: '192.168.77.22', name: 'Attic', customName: 'Studio' }
const hills = artworkFromRecord({
  id: 7,
  source: 'met',
  title: 'Hills',
  urls: { full: 'https://art.example/7.jpg' },
})
const crop = artworkFromRecord({ ...hills, variantKey: 'orvella:1', trackAsDistinctVariant: true })
const at = (minute: number) => new Date(minute * 60_000).toISOString()

function openRecord({ minute = 0 } = {}) {
  const clock = { minute }
  const storage = testStore()
  const sentArt = new SentArtRecord(storage, () => clock.minute * 60_000)
  const listener = { onPieceSent: vi.fn(), onPiecesRemoved: vi.fn() }
  sentArt.setListener(listener)
  const heldBy = async (artwork: Artwork) =>
    (await sentArt.findTvsWithSameFraming([artwork]))[0]!.tvs.map(({ name }) => name)
  return { clock, storage, sentArt, listener, heldBy }
}

test('an artwork is found by each of its keys, and each TV is listed once', async () => {
  const { sentArt, heldBy } = openRecord()
  await Promise.all([
    sentArt.recordPresent(hills, attic, { contentId: 'MY_F0001', lastSentAt: at(1) }),
    sentArt.recordPresent(hills, hall, { contentId: 'MY_F0001', lastSentAt: at(1) }),
    sentArt.recordPresent(artworkFromRecord({ ...hills, source: 'other' }), hall, {
      contentId: 'MY_F0005',
      lastSentAt: at(5),
    }),
  ])
  expect(await heldBy(artworkFromRecord({ id: 7 }))).toEqual(['Hall', 'Studio'])
  expect(await heldBy(artworkFromRecord({ urls: { full: 'HTTPS://art.example/7.jpg' } }))).toEqual([
    'Hall',
    'Studio',
  ])
  const [status] = await sentArt.findTvsWithSameFraming([hills])
  expect(status!.tvs[0]).toMatchObject({ tvKey: hall.ip, contentId: 'MY_F0005', lastSentAt: at(5) })
  expect(await sentArt.recordPresent({ original: null }, hall, { contentId: 'MY_F0002' })).toBe(false)
})

test('a crop is found as a version of its source, but the source doesn’t count as being on the TV', async () => {
  const { sentArt, heldBy } = openRecord()
  await sentArt.recordPresent(crop, hall, { contentId: 'MY_F0001' })
  await sentArt.recordPresent(artworkFromRecord({ title: 'Elsewhere', localPath: '/a.jpg' }), attic, {
    contentId: 'MY_F0001',
  })
  expect(await heldBy(hills)).toEqual([])
  expect(await heldBy(crop)).toEqual(['Hall'])
  const presence = await sentArt.findTvsWithAnyFraming([
    hills,
    artworkFromRecord({ urls: { full: hills.urls!.full } }),
    artworkFromRecord({ id: 8 }),
    { original: null },
  ])
  expect(presence.map(({ tvs }) => tvs.map(({ name }) => name))).toEqual([['Hall'], ['Hall'], [], []])
})

test('different pictures with the same crop aren’t mixed up', async () => {
  const { sentArt, heldBy } = openRecord()
  const lake = {
    ...{ ...crop, id: 8, original: { source: 'met', id: '8' } },
    ...{ title: 'Lake', urls: { full: 'https://art.example/8.jpg' } },
  }
  await sentArt.recordPresent(crop, hall, { contentId: 'MY_F0001' })
  await sentArt.recordPresent(lake, hall, { contentId: 'MY_F0002' })
  await sentArt.recordPresent(lake, attic, { contentId: 'MY_F0001' })
  expect([await heldBy(crop), await heldBy(lake)]).toEqual([['Hall'], ['Hall', 'Studio']])
  const list = [{ content_id: 'MY_F0001' }, { content_id: 'MY_F0002' }]
  const titles = (await sentArt.withDisplayTitles(hall, list)).map((item) => item.display_title)
  expect(titles).toEqual(['Hills', 'Lake'])
})

test('two museums’ pictures with the same number are two pictures', async () => {
  const { sentArt } = openRecord()
  const statue = artworkFromRecord({
    id: 7,
    source: 'cleveland',
    urls: { full: 'https://other.example/7.jpg' },
  })
  await sentArt.recordPresent(hills, hall, { contentId: 'MY_F0001' })
  const placesOf = async (...artworks: Artwork[]) =>
    (await sentArt.findTvsWithAnyFraming(artworks)).map(({ tvs }) => tvs.map(({ name }) => name))
  expect(await placesOf(hills, statue, artworkFromRecord({ id: 7 }))).toEqual([['Hall'], [], ['Hall']])
  await sentArt.recordPresent(statue, attic, { contentId: 'MY_F0001' })
  expect(await placesOf(hills, statue)).toEqual([['Hall'], ['Studio']])

  const framed = { variantKey: 'orvella:1', trackAsDistinctVariant: true }
  const works = ['met', 'artic'].map((source) => ({ ...artworkFromRecord({ id: 9, source }), ...framed }))
  for (const [i, work] of works.entries())
    await sentArt.recordPresent(work, hall, { contentId: `MY_F000${i}` })
  expect(await placesOf(...works)).toEqual([['Hall'], ['Hall']])
})

test('the record of an imported photo has its address, but not the small picture that the window has made of it', async () => {
  const { sentArt } = openRecord()
  const thumb = `data:image/jpeg;base64,${'A'.repeat(100_000)}`
  const urls = { regular: 'local-file://%2Fsea.jpg', thumb }
  const photo = { isLocal: true, localPath: '/sea.jpg', urls, url: thumb }
  await sentArt.recordPresent(artworkFromRecord(photo), hall, { contentId: 'MY_F0001' })
  expect(JSON.stringify(await sentArt.readState()).length).toBeLessThan(5000)
  expect(await sentArt.getArtworksOnTv(hall)).toMatchObject([{ localPath: '/sea.jpg', url: urls.regular }])
})

test('each copy of a picture that is sent again can be removed from the record', async () => {
  const { sentArt } = openRecord()
  await sentArt.recordPresent(hills, hall, { contentId: 'MY_F0001' })
  await sentArt.recordPresent(hills, hall, { contentId: 'MY_F0002' })
  expect(await sentArt.removeByContentIds(hall, ['MY_F0001'])).toBe(true)
  expect(await sentArt.findTvsWithSameFraming([hills])).toMatchObject([{ tvs: [{ contentId: 'MY_F0002' }] }])
  expect(await sentArt.removeByContentIds(hall, ['MY_F0002'])).toBe(true)
  expect(await sentArt.readState()).toEqual({ artworks: {}, contentIndex: {} })
})

test('pieces that the TV doesn’t list are removed, except those that were just sent', async () => {
  const { clock, sentArt, listener, heldBy } = openRecord()
  const ids = ['gone', 'listed', 'late', 'unknown']
  const sent = [at(7), at(1), at(8.5), at(1)]
  for (const [i, id] of ids.entries()) {
    const contentId = id === 'unknown' ? null : id
    await sentArt.recordPresent(artworkFromRecord({ id }), hall, { contentId, lastSentAt: sent[i] })
  }
  await sentArt.recordPresent(artworkFromRecord({ id: 'gone' }), attic, {
    contentId: 'gone',
    lastSentAt: at(1),
  })
  clock.minute = 10
  expect(await sentArt.removeMissing(hall, ['listed'])).toBe(true)
  expect(await Promise.all(ids.map((id) => heldBy(artworkFromRecord({ id }))))).toEqual([
    ['Studio'],
    ['Hall'],
    ['Hall'],
    ['Hall'],
  ])
  expect(await sentArt.removeMissing(hall, ['listed'])).toBe(false)
  expect(listener.onPiecesRemoved).not.toHaveBeenCalled()
})

test('the listener is informed about all pieces except those from the account, and its errors don’t stop a send', async () => {
  const { sentArt, listener } = openRecord()
  listener.onPieceSent.mockImplementation(() => {
    throw new Error('No')
  })
  const log = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await sentArt.recordPresent(hills, hall, { contentId: 'MY_F0001' })).toBe(true)
  expect(log).toHaveBeenCalledWith('[TvArtworkTracking] mirror present failed:', 'No')
  await sentArt.recordPresent(hills, hall, { contentId: 'MY_F0001', fromCloud: true })
  await sentArt.recordPresent(hills, hall, { contentId: null })
  expect(listener.onPieceSent).toHaveBeenCalledTimes(1)

  expect(await sentArt.removeByContentIds(hall, ['never tracked'])).toBe(false)
  expect(listener.onPiecesRemoved).toHaveBeenCalledWith(hall, ['never tracked'])
})

test('the record of an earlier version can be read, and is split into parts at the next change', async () => {
  const { storage, sentArt, heldBy } = openRecord()
  await sentArt.recordPresent(hills, hall, { contentId: 'MY_F0001' })
  const { artworks, contentIndex } = await sentArt.readState()
  await sentArt.removeByContentIds(hall, ['MY_F0001'])
  await storage.atomicWrite('tvArtworkTracking', { artworks, contentIndex })

  const next = new SentArtRecord(storage)
  await next.recordPresent(crop, hall, { contentId: 'MY_F0002' })
  expect(JSON.stringify(storage.view('tvArtworkTracking'))).not.toContain('MY_F')
  for (const found of [sentArt, next, new SentArtRecord(storage)]) {
    const pieces = await found.getArtworksOnTv(hall)
    expect(pieces.map((piece) => piece.trackedContentId).sort()).toEqual(['MY_F0001', 'MY_F0002'])
  }
  await new SentArtRecord(storage).removeByContentIds(hall, ['MY_F0001'])
  expect(await heldBy(hills)).toEqual([])
})

test('framed pictures in the record of an earlier version are recognised', async () => {
  const { storage, heldBy } = openRecord()
  const record = (key: string, artwork: object, sentTo: Record<string, number>) => {
    const tvs = Object.entries(sentTo).map(([name, minute]) => {
      const tvKey = name === 'Hall' ? hall.ip : attic.ip
      const contentId = `MY_F000${minute}`
      return [tvKey, { tvKey, name, contentId, categoryId: null, lastSentAt: at(minute), state: 'present' }]
    })
    return [key, { key, kind: null, artwork, tvs: Object.fromEntries(tvs) as object }]
  }
  const work = (id: string) => ({ kind: 'remote', id, remoteImageId: id, source: 'met', title: `Work ${id}` })
  const artworks = Object.fromEntries([
    // The TV "Studio" may have another picture with the same crop, because only the last picture was stored.
    record('variant:orvella:0000000a', work('7'), { Studio: 1, Hall: 2 }),
    record('variant:frame-mat:0000000b', work('8'), { Studio: 3 }),
    record('variant:orvella:0000000c', { ...work('9'), defaultFraming: true }, { Hall: 4 }),
  ]) as object
  await storage.atomicWrite('tvArtworkTracking', { artworks, contentIndex: {} })

  const framed = (id: string, variantKey: string) =>
    artworkFromRecord({ id, source: 'met', variantKey, trackAsDistinctVariant: true })
  expect(await heldBy(framed('7', 'orvella:0000000a'))).toEqual(['Hall'])
  expect(await heldBy(framed('6', 'orvella:0000000a'))).toEqual([])
  expect(await heldBy(framed('8', 'frame-mat:0000000b'))).toEqual(['Studio'])
  expect(await heldBy(artworkFromRecord({ id: '8', source: 'met' }))).toEqual([])
  expect(await heldBy(artworkFromRecord({ id: '9', source: 'met' }))).toEqual(['Hall'])
})

test('if a TV reuses the id of a piece, the old piece is removed from the record', async () => {
  const { sentArt, listener, heldBy } = openRecord()
  await sentArt.recordPresent(hills, hall, { contentId: 'MY_F0001' })
  await sentArt.removeRecordOfReusedId(hall, 'MY_F0002')
  expect(listener.onPiecesRemoved).not.toHaveBeenCalled()
  await sentArt.removeRecordOfReusedId(hall, 'MY_F0001')
  expect(await heldBy(hills)).toEqual([])
})

test('the pieces on a TV are listed once, the newest first, with their recipes', async () => {
  const { storage, sentArt } = openRecord()
  const recipe = { recipeVersion: 1 as const, orientationMode: 'portrait' as const }
  await sentArt.recordPresent(hills, hall, { contentId: 'MY_F0001', lastSentAt: at(1) })
  await sentArt.recordPresent(artworkFromRecord({ ...crop, recipe }), hall, {
    contentId: 'MY_F0002',
    lastSentAt: at(2),
  })
  const { artworks, contentIndex } = await sentArt.readState()
  const key = 'remote-url:1'
  const nameless = { key, kind: 'remote', source: 'met', assetId: null, remoteUrl: 'https://a.example/' }
  const tvs = { [hall.ip]: { tvKey: hall.ip, contentId: null, lastSentAt: at(3), state: 'present' } }
  await storage.atomicWrite('tvArtworkTracking', {
    artworks: { ...artworks, [key]: { ...nameless, artwork: null, tvs } },
    contentIndex,
  })
  expect(await sentArt.getArtworksOnTv(hall)).toMatchObject([
    { id: 'https://a.example/', source: 'met', url: 'https://a.example/', trackedContentId: null },
    { title: 'Hills', recipe, trackedContentId: 'MY_F0002', trackedLastSentAt: at(2) },
    { title: 'Hills', recipe: null, source: 'met', trackedContentId: 'MY_F0001' },
  ])
})

test('only the descriptive fields of an artwork are stored', async () => {
  const { sentArt } = openRecord()
  const metadata = {
    title: ' Hills ',
    artist_name: '  ',
    source_object_id: 12,
    tags: [' sea ', '', ...Array.from({ length: 9 }, (_, i) => `tag ${i}`)],
    secret: 'no',
  }
  await sentArt.recordPresent(artworkFromRecord({ id: 7, metadata, urls: { thumb: 't' } }), hall, {
    contentId: 'MY_F0001',
  })
  const [piece] = await sentArt.getArtworksOnTv(hall)
  expect(piece!.title).toBe(' Hills ')
  expect(piece!.urls).toEqual({ raw: null, full: null, regular: null, thumb: 't' })
  expect(piece!.metadata).toEqual({
    title: 'Hills',
    source_object_id: 12,
    tags: ['sea', ...Array.from({ length: 7 }, (_, i) => `tag ${i}`)],
  })
})
