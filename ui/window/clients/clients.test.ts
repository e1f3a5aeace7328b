// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { AccountServer } from '../../../simulators/account/accountServer'
import { apiClient } from '../account/apiClient'
import { authService } from '../account/authService'
import { sessionStore } from '../account/sessionStore'
import { startTestAccountServer } from '../account/testAccountServer'
import { findListInAnswer, findListInAnswerOrEmpty } from '../../../shared/serverAnswers'
import { communityApi } from './communityApi'
import { downloadTracker } from './downloadTracker'
import { unsplashApi } from './unsplashApi'
import { toImageRow, userCollectionsApi } from '../../collections/userCollectionsApi'

const ada = { email: 'ada@home.example', password: 'secret of Ada' }
const images = '/api/user-collections/trips/images'
let server: AccountServer

beforeEach(async () => {
  localStorage.clear()
  server = await startTestAccountServer([ada])
})
afterEach(() => server.close())

const rows = (from: number, count: number) =>
  Array.from({ length: count }, (_, i) => ({ id: `row ${from + i}` }))

/** Makes the server answer requests for a collection's pages with these bodies, in this order. */
function answerPages(...bodies: unknown[]) {
  for (const json of bodies.reverse())
    server.fault(`GET ${images}`, { body: { json }, carriedOut: false, times: 1 })
}

test.each([
  ['if it is the whole answer', [1]],
  ['under its name', { collections: [1] }],
  ['under its other name', { results: [1] }],
  ['under `data`', { data: [1] }],
  ['under its name in `data`', { data: { collections: [1] } }],
])('a list is found %s', (_, body) => {
  expect(findListInAnswerOrEmpty(body, ['collections', 'results'])).toEqual([1])
})

test.each(['<html>', { ok: true }, null, { collections: {} }])('no list is found in %j', (body) => {
  expect([findListInAnswer(body, ['collections']), findListInAnswerOrEmpty(body, ['collections'])]).toEqual([
    null,
    [],
  ])
})

test.each<[string, unknown[], number, boolean]>([
  [
    'the server states the number of pages',
    [
      { images: rows(0, 100), totalPages: 2 },
      { images: rows(100, 3), totalPages: 2 },
    ],
    103,
    true,
  ],
  [
    'the server states only the number of rows',
    [
      { images: rows(0, 2), total: 3 },
      { images: rows(2, 1), total: 3 },
    ],
    3,
    true,
  ],
  [
    'the server states no numbers, and the last page is short',
    [{ images: rows(0, 100) }, { images: rows(100, 1) }],
    101,
    true,
  ],
  [
    'the server states no numbers, and the last page is full',
    [{ images: rows(0, 100) }, { images: [] }],
    100,
    true,
  ],
  [
    'the numbers are in `data`',
    [{ data: { images: rows(0, 1), totalPages: 2 } }, { data: { images: rows(1, 1), totalPages: 2 } }],
    2,
    true,
  ],
  [
    'a page before the last one is empty',
    [
      { images: rows(0, 100), totalPages: 3 },
      { images: [], totalPages: 3 },
    ],
    100,
    false,
  ],
  [
    'a row is added while the pages are read',
    [
      { images: rows(0, 2), total: 3 },
      { images: rows(1, 2), total: 4 },
    ],
    3,
    false,
  ],
  [
    'the pages have fewer rows than the server states',
    [{ images: rows(0, 100), totalPages: 1, total: 150 }],
    100,
    false,
  ],
  ['the pages have more rows than the server states', [{ images: rows(0, 2), total: 1 }], 2, false],
  [
    'the second page is the first one again',
    [
      { images: rows(0, 2), total: 4 },
      { images: rows(0, 2), total: 4 },
    ],
    2,
    false,
  ],
  ['some rows have no fields', [{ images: [{}, null, ...rows(0, 1)] }], 1, false],
])('reads all pages and notices missing rows if %s', async (_, bodies, count, isComplete) => {
  answerPages(...bodies)
  const read = await userCollectionsApi.getCollectionImages('trips')
  expect([read.rows.length, read.isComplete]).toEqual([count, isComplete])
})

test('reading a collection stops when its user signs out, and when a server claims endless pages', async () => {
  await authService.login(ada.email, ada.password)
  let pages = 0
  const promise = (more: () => void = () => {}) => {
    vi.spyOn(apiClient, 'get').mockImplementation(async () => {
      more()
      return { status: 200, body: { images: rows(++pages, 1), totalPages: pages + 1 } } as never
    })
  }
  promise(() => pages === 2 && sessionStore.clear())
  await expect(userCollectionsApi.getCollectionImages('trips')).rejects.toThrow()
  expect(pages).toBe(3)

  promise()
  pages = 0
  const read = await userCollectionsApi.getCollectionImages('trips')
  expect([pages, read.rows.length, read.isComplete]).toEqual([1000, 1000, false])
  vi.mocked(apiClient.get).mockRestore()
})

test('an answer without a list causes an error and doesn’t read as an empty collection', async () => {
  answerPages({ ok: true })
  await expect(userCollectionsApi.getCollectionImages('trips')).rejects.toThrow()
  server.fault('/api/user-collections', { body: 'html', status: 200 })
  await expect(userCollectionsApi.getUserCollections()).rejects.toThrow()
})

test('pictures are sent to the account with all data that other devices need', async () => {
  await authService.login(ada.email, ada.password)
  const { id } = await userCollectionsApi.createCollection('Trips', '🧳')
  const urls = { thumb: 't', full: 'f' }
  const row = await userCollectionsApi.addImageToCollection(
    id,
    artworkFromRecord({
      id: '42',
      source: 'met',
      urls,
      username: 'Ida',
    }),
  )
  expect(row).toMatchObject({
    image_id: '42',
    image_source: 'met',
    image_url: 'f',
    thumbnail_url: 't',
    variant_key: '',
  })
  expect(toImageRow(artworkFromRecord({ id: 1 }))).toMatchObject({
    variant_key: '',
    metadata: { recipe: null },
  })
  const { added, duplicates } = await userCollectionsApi.addImagesToCollectionBulk(id, [
    artworkFromRecord({ id: '42', source: 'met' }),
    artworkFromRecord({ id: '43' }),
  ])
  expect([added, duplicates]).toEqual([1, 1])
})

test('a failure to count a view or a download doesn’t disturb the user', async () => {
  server.fault('/api/*', { status: 500 })
  await communityApi.recordCommunityView('x')
  expect(await unsplashApi.reportDownload('https://photos.example/1/download')).toBeNull()
  expect(await downloadTracker.reportSavedOrSent({ image_id: null })).toBe(false)
  expect(server.requests.some(({ path }) => path === '/store')).toBe(false)
  expect(await downloadTracker.reportSavedOrSent({ image_id: 1 })).toBe(true)
})

test('the ids of collections and their pictures are strings, even if the server numbers its records', async () => {
  const picture = artworkFromRecord({ id: 'p', source: 'met' })
  const json = {
    collections: [{ id: 7 }],
    collection: { id: 7 },
    images: [{ id: 7 }],
    image: { id: 7 },
    details: { added_images: [{ id: 7 }] },
  }
  server.fault('/api/*', { status: 200, body: { json } })
  const answers = [
    (await userCollectionsApi.getUserCollections())[0],
    await userCollectionsApi.createCollection('Trips', '🌊'),
    (await userCollectionsApi.getCollectionImages('7')).rows[0],
    await userCollectionsApi.addImageToCollection('7', picture),
    (await userCollectionsApi.addImagesToCollectionBulk('7', [picture])).details?.added_images?.[0],
  ]
  expect(answers).toEqual(answers.map(() => ({ id: '7' })))
})
