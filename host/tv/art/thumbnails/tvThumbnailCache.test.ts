import type * as fileSystem from 'node:fs/promises'
import { mkdir, readdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { testFolder } from '../../../storage/testFolder'
import { TvThumbnailCache } from './tvThumbnailCache'

vi.mock('node:fs/promises', async (importOriginal) => {
  const fs = await importOriginal<typeof fileSystem>()
  return { ...fs, readdir: vi.fn(fs.readdir), writeFile: vi.fn(fs.writeFile) }
})

const TV = '192.168.1.20'
const DATE = '2026:12:03 20:51:44'
const picture = (text: string, type = 'jpeg') =>
  `data:image/${type};base64,${Buffer.from(text).toString('base64')}`

let userData: string
let root: string
let cache: TvThumbnailCache

beforeEach(() => {
  userData = testFolder()
  root = join(userData, 'tv_thumbnails')
  cache = new TvThumbnailCache(userData)
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

afterEach(() => {
  vi.restoreAllMocks()
})

test('a new piece with the id of a deleted one doesn’t get the old thumbnail, and its own replaces the old one', async () => {
  await cache.saveThumbnailIfUnambiguous(TV, 'MY_F0003', picture('old', 'png'), DATE)
  expect(await cache.getOrvellaPreviewOrThumbnail(TV, 'MY_F0003', DATE)).toBe(picture('old'))
  expect(await cache.getOrvellaPreviewOrThumbnail(TV, 'MY_F0003', '2026:12:04 08:00:00')).toBeNull()
  expect(await cache.getOrvellaPreviewOrThumbnail('another-tv', 'MY_F0003', DATE)).toBeNull()

  const later = '2026:12:04 08:00:00'
  await cache.saveThumbnailIfUnambiguous(TV, 'MY_F0003', picture('new'), later)
  expect(await readdir(join(root, '192_168_1_20'))).toEqual(['MY_F0003__2026_12_04_08_00_00.jpg'])
  expect(await cache.getOrvellaPreviewOrThumbnail(TV, 'MY_F0003', later)).toBe(picture('new'))
})

test('while a thumbnail is renewed, the old one stays until the new one is there', async () => {
  await cache.saveThumbnailIfUnambiguous(TV, 'MY_F0003', picture('old'), DATE)
  const seen = new Set<string | null>()
  let isSaved = false
  const saving = cache
    .saveThumbnailIfUnambiguous(TV, 'MY_F0003', picture('new'), DATE)
    .then(() => (isSaved = true))
  while (!isSaved) seen.add(await cache.getOrvellaPreviewOrThumbnail(TV, 'MY_F0003', DATE))
  await saving
  expect(seen).not.toContain(null)
  expect(await cache.getOrvellaPreviewOrThumbnail(TV, 'MY_F0003', DATE)).toBe(picture('new'))
})

test('without a date, only thumbnails of Samsung’s art are saved, because it keeps its ids', async () => {
  for (const id of ['MY_F0003', 'SAM-F1']) await cache.saveThumbnailIfUnambiguous(TV, id, picture(id), null)
  expect(await cache.getOrvellaPreviewOrThumbnail(TV, 'MY_F0003', null)).toBeNull()
  expect(await cache.getOrvellaPreviewOrThumbnail(TV, 'SAM-F1', null)).toBe(picture('SAM-F1'))
})

test('each thumbnail in the list can be read with the listed version', async () => {
  for (const id of ['SAM-F2', 'MY_F10', 'MY_F1'])
    await cache.saveThumbnailIfUnambiguous(TV, id, picture(id), DATE)
  await cache.saveOrvellaPreview(TV, 'MY_F1', Buffer.from('own'), DATE)
  const version = '2026_12_03_20_51_44'
  expect(await cache.listPiecesWithTvThumbnail(TV)).toEqual(
    ['MY_F1', 'MY_F10', 'SAM-F2'].map((contentId) => ({ contentId, version })),
  )
  expect(await cache.getOrvellaPreviewOrThumbnail(TV, 'SAM-F2', version)).toBe(picture('SAM-F2'))
  expect(await cache.listPiecesWithTvThumbnail('never-cached')).toEqual([])
  expect(console.error).not.toHaveBeenCalled()
})

test('Orvella’s own preview replaces the TV’s thumbnail of the same piece, but not of a later one', async () => {
  await cache.saveOrvellaPreview(TV, 'MY_F0003', Buffer.from('own'), DATE)
  for (const [listed, shown] of [
    ['2026:12:03 20:52:30', 'own'],
    ['2026:12:03 20:54:00', 'strip'],
  ] as const) {
    await cache.saveThumbnailIfUnambiguous(TV, 'MY_F0003', picture('strip'), listed)
    expect(await cache.getOrvellaPreviewOrThumbnail(TV, 'MY_F0003', listed)).toBe(picture(shown))
  }
})

test('deleting removes all thumbnails of a piece, and none of a piece whose id begins the same', async () => {
  await cache.saveThumbnailIfUnambiguous(TV, 'MY_F0001', picture('a'), DATE)
  await cache.saveOrvellaPreview(TV, 'MY_F0001', Buffer.from('own'), DATE)
  await cache.saveThumbnailIfUnambiguous(TV, 'MY_F00011', picture('b'), DATE)
  await cache.deleteThumbnailsOf(TV, 'MY_F0001')
  await cache.deleteThumbnailsOf('never-cached', 'MY_F0001')
  expect(await cache.getCacheStats()).toEqual({ sizeBytes: 1, count: 1 })
  expect(await cache.getOrvellaPreviewOrThumbnail(TV, 'MY_F00011', DATE)).toBe(picture('b'))

  expect(await cache.clearCache()).toBe(true)
  expect(await cache.getCacheStats()).toEqual({ sizeBytes: 0, count: 0 })
  expect(console.error).not.toHaveBeenCalled()
})

test('thumbnails of earlier Orvella versions, without TV or date, are deleted at the start', async () => {
  const folder = join(root, 'tv')
  await mkdir(folder, { recursive: true })
  for (const file of [
    'MY_F1.JPG',
    'notes.txt',
    'tv/MY_F1.jpg',
    'tv/MY_F1__nodate.jpg',
    'tv/SAM-1__nodate.jpg',
    'tv/notes.txt',
  ]) {
    await writeFile(join(root, file), 'x')
  }
  expect(await new TvThumbnailCache(userData).listPiecesWithTvThumbnail('tv')).toHaveLength(1)
  expect(await readdir(root)).toEqual(['notes.txt', 'tv'])
  expect(await readdir(folder)).toEqual(['SAM-1__nodate.jpg', 'notes.txt'])
})

test('if the disk is full, the thumbnail isn’t saved, and no partial file remains', async () => {
  vi.mocked(writeFile).mockRejectedValueOnce(new Error('No space left'))
  expect(await cache.saveThumbnailIfUnambiguous(TV, 'MY_F1', picture('a'), DATE)).toBeNull()
  expect(console.error).toHaveBeenCalledWith(
    '[ThumbnailCache] Failed to save MY_F1:',
    new Error('No space left'),
  )
  expect(await cache.getCacheStats()).toEqual({ sizeBytes: 0, count: 0 })
})

test('reading many thumbnails of a TV lists its folder only once', async () => {
  const ids = Array.from({ length: 60 }, (_, i) => `MY_F${i}`)
  await Promise.all(ids.map((id) => cache.saveThumbnailIfUnambiguous(TV, id, picture(id), DATE)))
  cache = new TvThumbnailCache(userData)
  await cache.getOrvellaPreviewOrThumbnail('another-tv', 'MY_F0')
  vi.mocked(readdir).mockClear()
  for (const id of ids) expect(await cache.getOrvellaPreviewOrThumbnail(TV, id, DATE)).toBe(picture(id))
  await cache.saveThumbnailIfUnambiguous(TV, 'MY_F0', picture('new'), DATE)
  expect(await cache.getOrvellaPreviewOrThumbnail(TV, 'MY_F0', DATE)).toBe(picture('new'))
  expect(readdir).toHaveBeenCalledTimes(1)
})
