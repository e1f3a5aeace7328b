import { expect, test, vi } from 'vitest'
import { testStore } from '../storage/testStore'
import { importOldSyncedPieces } from './collectionSync/importOldSyncedPieces'
import { UploadLedger } from './uploadLedger'

const hall = { ip: '192.168.77.21' }
const attic = { ip: '192.168.77.22' }
const piece = (contentId: string) => ({
  contentId,
  categoryId: 'MY-C0002',
  uploadedAt: '2026-01-01T00:00:00Z',
})

function openLedger() {
  const storage = testStore()
  return { storage, uploadLedger: new UploadLedger(storage, () => 0) }
}

test('the ledger stores for each TV which files were sent', async () => {
  const { storage, uploadLedger } = openLedger()
  await Promise.all([
    uploadLedger.saveEntry(hall, 'a', piece('MY_F0001')),
    uploadLedger.saveEntry(hall, 'b', { contentId: 'MY_F0002' }),
    uploadLedger.saveEntry(attic, 'a', piece('MY_F0001')),
  ])
  expect(await uploadLedger.getEntries(hall)).toEqual({
    a: piece('MY_F0001'),
    b: { contentId: 'MY_F0002', categoryId: null, uploadedAt: '1970-01-01T00:00:00.000Z' },
  })

  expect(await uploadLedger.removeByContentIds(hall, ['MY_F0001', ''])).toBe(true)
  expect(await uploadLedger.getEntry(hall, 'a')).toBeNull()
  expect(await uploadLedger.getEntry(attic, 'a')).toEqual(piece('MY_F0001'))
  expect(await uploadLedger.removeEntry(hall, 'b')).toBe(true)
  expect(Object.keys(storage.view('tvUploadDeduplication')!)).toEqual([`manual:${attic.ip}`])
})

test('removing or saving invalid entries writes nothing', async () => {
  const { storage, uploadLedger } = openLedger()
  await uploadLedger.saveEntry(hall, 'a', { contentId: null })
  const write = vi.spyOn(storage, 'atomicWrite')
  expect(
    await Promise.all([
      uploadLedger.removeByContentIds(hall, ['MY_F0009', '']),
      uploadLedger.removeByContentIds(hall, []),
      uploadLedger.removeByContentIds(attic, ['MY_F0001']),
      uploadLedger.removeEntry(hall, 'b'),
      uploadLedger.saveEntry(hall, '', piece('MY_F0001')),
      uploadLedger.saveEntry({}, 'a', piece('MY_F0001')),
    ]),
  ).toEqual([false, false, false, false, false, false])
  expect(write).not.toHaveBeenCalled()
})

test('a piece that is missing in a TV’s list is forgotten once another piece has its id, or at once if it has no date', async () => {
  const { uploadLedger } = openLedger()
  const version = '2026:01:01 09:00:00'
  await uploadLedger.saveEntry(hall, 'missing', { ...piece('MY_F0001'), version })
  await uploadLedger.saveEntry(hall, 'replaced', { ...piece('MY_F0002'), version })
  await uploadLedger.saveEntry(hall, 'listed', { ...piece('MY_F0003'), version })
  await uploadLedger.saveEntry(hall, 'undated', piece('MY_F0004'))
  const artList = [
    { content_id: 'MY_F0002', image_date: '2026:02:01 09:00:00' },
    { content_id: 'MY_F0003', image_date: version },
  ]
  await uploadLedger.removeSurelyGone(hall, artList, Infinity)
  expect(Object.keys(await uploadLedger.getEntries(hall))).toEqual(['missing', 'listed'])
})

test('a damaged ledger counts as empty', async () => {
  const { storage, uploadLedger } = openLedger()
  await storage.atomicWrite('tvUploadDeduplication', ['odd'])
  expect(await uploadLedger.getEntries(hall)).toEqual({})
  await storage.atomicWrite('tvUploadDeduplication', { [hall.ip]: 'odd' })
  expect(await uploadLedger.saveEntry(hall, 'a', piece('MY_F0001'))).toBe(true)
  expect(await uploadLedger.getEntry(hall, 'a')).toEqual(piece('MY_F0001'))
})

test('the pieces of earlier syncs are imported again if the disk was full at the first attempt', async () => {
  const { storage, uploadLedger } = openLedger()
  const items = { sea: { ...piece('MY_F0001'), syncItemId: 'sea', imageHash: 'a', ownedUpload: true } }
  const library = { listTvSyncStatuses: async () => [{ collectionId: 'trip', tvKey: 'hall', items }] }
  const host = { storage, uploadLedger, library } as unknown as Parameters<typeof importOldSyncedPieces>[0]
  vi.spyOn(storage, 'atomicWrite').mockResolvedValueOnce(false)
  await importOldSyncedPieces(host)
  await importOldSyncedPieces(host)
  expect(await uploadLedger.getEntry({ deviceKey: 'hall' }, 'a')).toMatchObject({ contentId: 'MY_F0001' })
})
