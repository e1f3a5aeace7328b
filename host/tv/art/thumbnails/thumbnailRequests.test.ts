import { expect, onTestFinished, test } from 'vitest'
import { startHome } from '../../../../simulators/home'
import type { TvOptions } from '../../../../simulators/tv/simulatedTv'
import { parseThumbnailMessage } from './inlineThumbnail'
import { SideSocketThumbnail } from './sideSocketThumbnail'
import { createTestTvServices } from '../../testTvServices'

const first = { ip: '192.168.77.21', name: 'Living Room' }

async function pair(options: TvOptions) {
  const home = await startHome({ tvs: [{ person: 'allows', pieces: 3, ...options }] })
  onTestFinished(() => home.stop())
  const connection = await createTestTvServices(home.lan).connection().pair(first)
  return { connection, tv: home.tvs[0]! }
}

test.each([
  { kind: 'frame-2019' },
  { kind: 'frame-2019', thumbnailHeader: 'long' },
  { kind: 'frame-2021', announcedIp: '0.0.0.0' },
  { kind: 'frame-2022', thumbnailFault: 'too many bytes' },
  { kind: 'frame-2022', thumbnailFault: 'byte by byte' },
  { kind: 'frame-2024' },
] as const)('simultaneous requests return the thumbnails of the right pieces: %j', async (options) => {
  const { connection, tv } = await pair(options)
  const pieces = tv.gallery.pieces
  const thumbnails = await Promise.all(
    pieces.map((piece) => connection.thumbnails.tryToLoadThumbnail(piece.contentId)),
  )
  const expected = await Promise.all(pieces.map((piece) => tv.pictures.landscapeThumbnail(piece)))
  const uris = expected.map((jpeg) => `data:image/jpeg;base64,${jpeg.toString('base64')}`)
  expect(thumbnails.map((thumbnail) => uris.indexOf(thumbnail!))).toEqual([0, 1, 2])
  expect(tv.receivedRequests('api_version')).toHaveLength(1)
})

test.each([
  { thumbnailFault: 'no length' },
  { thumbnailFault: 'too few bytes' },
  { answers: { get_thumbnail_list: { error: '-1' } } },
  { answers: { get_thumbnail_list: { fields: { conn_info: '{"port":"abc"}' } } } },
  { answers: { get_thumbnail_list: { fields: { conn_info: 'null' } } } },
] as const)('getThumbnail returns null if the TV gives no thumbnail: %j', async (options) => {
  const { connection } = await pair({ kind: 'frame-2022', ...options })
  expect(await connection.thumbnails.tryToLoadThumbnail('MY_F0001')).toBeNull()
  connection.disconnectForGood()
  expect(await connection.thumbnails.tryToLoadThumbnail('MY_F0001')).toBeNull()
})

test('a picture from a side socket is read correctly however its bytes are split', () => {
  const header = Buffer.from('{"fileLength":"5"}')
  const bytes = Buffer.from([0, 0, 0, header.length, ...header, 1, 2, 3, 4, 5, 6, 7])
  for (let cut = 1; cut < bytes.length; cut++) {
    const picture = new SideSocketThumbnail()
    const complete = picture.add(bytes.subarray(0, cut)) ?? picture.add(bytes.subarray(cut))
    expect(complete).toEqual(Buffer.from([1, 2, 3, 4, 5]))
  }
  expect(() => new SideSocketThumbnail().add(Buffer.from([0, 0, 0, 1, 0x7b]))).toThrow(
    'Invalid header JSON: ',
  )

  const endless = new SideSocketThumbnail()
  const megabyte = Buffer.alloc(1024 * 1024, 0xff)
  expect(() => Array.from({ length: 100 }, () => endless.add(megabyte))).toThrow('too large')
})

test.each([
  { prefix: 2, header: { request_id: 'a' }, picture: '\x89PNG....', found: ['a', 'image/png', 8] },
  {
    prefix: 4,
    header: { data: { id: 'b', fileLength: 4 } },
    picture: '\xff\xd8\xff....',
    found: ['b', 'image/jpeg', 4],
  },
  {
    prefix: 2,
    header: { data: '{"id":"c"}', file_length: 99 },
    picture: 'RIFF....WEBP',
    found: ['c', 'image/webp', 12],
  },
])('reads an inline picture: $header', ({ prefix, header, picture, found }) => {
  const text = Buffer.from(JSON.stringify(header))
  const length = Buffer.alloc(prefix)
  length.writeUIntBE(text.length, 0, prefix)
  const frame = parseThumbnailMessage(Buffer.concat([length, text, Buffer.from(picture, 'latin1')]))
  expect([frame?.requestId, frame?.mimeType, frame?.imageBuffer.length]).toEqual(found)
  expect(parseThumbnailMessage(Buffer.concat([length, text]))).toBeNull()
})
