import { expect, test } from 'vitest'
import { artworkFromRecord, type ArtworkRecord } from '../../../shared/artwork/artworkRecords'
import { testStore } from '../../storage/testStore'
import { SentArtRecord } from './sentArtRecord'

const hall = { ip: '192.168.77.21' }
const label = (title: string | null, from: string, source: string | null = null) => ({
  display_title: title,
  display_label_source: from,
  display_source: source,
})

test.each<[string, Record<string, unknown>, object]>([
  ['a title that only repeats the id', { title: 'MY_F0001' }, label('Uploaded photo', 'fallback')],
  [
    'an upload that is only known by its category',
    { content_id: 'x', category_id: 'MY-C0002' },
    label('Uploaded photo', 'fallback'),
  ],
  [
    'a file name',
    { title: 'my_f0009', file_name: ' Sea.jpg ', source: ' phone ' },
    label('Sea.jpg', 'tv', 'phone'),
  ],
  ['store art', { content_id: 'SAM-S1', title: 'Lilies' }, label('Lilies', 'tv')],
  [
    'store art among the favourites, with a generated title',
    { content_id: 'SAM-S1', title: 'sam-s1-a', category_id: 'MY-C0008' },
    label('SAM-S1', 'fallback'),
  ],
  ['a piece without anything', { content_id: null }, label(null, 'fallback')],
])('the title of an unrecorded piece, for %s', async (_, item, expected) => {
  const sentArt = new SentArtRecord(testStore())
  const piece = { content_id: 'MY_F0001', ...item }
  expect(await sentArt.withDisplayTitle(hall, piece)).toEqual({ ...piece, ...expected })
})

test.each<[string, ArtworkRecord, object]>([
  ['its title and source', { id: 1, source: 'met', title: ' Hills ' }, label('Hills', 'tracking', 'met')],
  ['its file name', { localPath: 'C:\\Photos\\Sea.jpg' }, label('Sea.jpg', 'tracking', 'local')],
  [
    'its title in a museum, not its photographer',
    { id: 1, username: 'anna', metadata: { title: 'Hills' } },
    { ...label('Hills', 'tracking'), display_metadata: { title: 'Hills' } },
  ],
])('the title of a recorded piece is %s', async (_, artwork, expected) => {
  const sentArt = new SentArtRecord(testStore())
  await sentArt.recordPresent(artworkFromRecord(artwork), hall, {
    contentId: 'MY_F0001',
    lastSentAt: '2026-01-02',
  })
  await sentArt.recordPresent(artworkFromRecord({ id: 2, title: 'Earlier' }), hall, {
    contentId: 'MY_F0001',
    lastSentAt: '2026-01-01',
  })
  const item = { content_id: 'MY_F0001', title: 'MY_F0001' }
  expect(await sentArt.withDisplayTitles(hall, [item])).toEqual([
    expect.objectContaining({ ...item, ...expected }),
  ])
  // On another TV, the same id belongs to a different piece, which doesn't get this title.
  expect(await sentArt.withDisplayTitle({ ip: '192.168.77.22' }, item)).toMatchObject(
    label('Uploaded photo', 'fallback'),
  )
})
