import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { testFolder } from '../storage/testFolder'
import { testStore } from '../storage/testStore'
import { eventually } from '../../script/eventually'
import type { SendOutcome } from './wallSends'
import { RecentSends } from './recentSends'

function createRecentSends() {
  const folder = testFolder()
  const storage = testStore()
  let minute = 0
  const now = () => new Date(Date.UTC(2030, 0, 1, 0, minute++))
  const sends = new RecentSends(storage, folder, now)
  const thumbnail = (text: string) => {
    const path = join(testFolder(), 'thumb.jpg')
    writeFileSync(path, text)
    return path
  }
  const shown = (tvKey: string, contentId: string): SendOutcome => {
    const thumbPath = thumbnail(`${tvKey} ${contentId}`)
    return { tvKey, success: true, contentId, categoryId: null, version: null, thumbPath }
  }
  const send = (contentId: string, wallId = 'wall') =>
    sends.recordSend({
      wallId,
      name: ` Send of ${contentId} `,
      results: [shown('a', contentId), shown('b', contentId), { tvKey: 'c', success: false, error: 'Off' }],
    })
  return { folder, storage, sends, shown, send }
}

test('a send is saved with its thumbnails, and repeating it moves it to the top', async () => {
  const { folder, sends, shown, send } = createRecentSends()
  const first = (await send('1'))!
  await send('2')
  expect(first).toMatchObject({ name: 'Send of 1', tvs: [{ tvKey: 'a' }, { tvKey: 'b' }] })

  const again = shown('b', '1')
  await sends.recordSend({ wallId: 'wall', name: 'Other', results: [again, shown('a', '1')] })
  const listed = sends.list('wall')
  expect(listed.map(({ name }) => name)).toEqual(['Send of 1', 'Send of 2'])
  expect(readFileSync(listed[0]!.tvs[0]!.thumb!, 'utf8')).toBe('a 1')
  expect(readdirSync(folder)).toHaveLength(2)
  await eventually(() => expect(existsSync((again as { thumbPath: string }).thumbPath)).toBe(false))
})

test('a wall keeps its newest thirty sends', async () => {
  const { folder, sends, send } = createRecentSends()
  await send('other', 'another wall')
  for (let i = 0; i <= 30; i++) await send(`${i}`)
  const ids = sends.list('wall').map(({ tvs }) => tvs[0]!.contentId)
  expect([ids.length, ids[0], ids.at(-1)]).toEqual([30, '30', '1'])
  expect(readdirSync(folder)).toHaveLength(31)
  expect(await sends.removeForWall('wall')).toBe(30)
  expect(readdirSync(folder)).toHaveLength(1)
})

test('names are trimmed and shortened, and simultaneous changes are all saved', async () => {
  const { sends, send } = createRecentSends()
  const { id } = (await send('1'))!
  const [, renamed, gone] = await Promise.all([
    sends.markShown(id),
    sends.rename(id, `  ${'x'.repeat(200)}`),
    sends.rename('gone', 'x'),
  ])
  expect([renamed!.name, gone]).toEqual(['x'.repeat(120), null])
  expect(await sends.rename(id, '  ')).toEqual(renamed)
  expect(sends.get(id)!.shownAt).toBe('2030-01-01T00:01:00.000Z')
  expect([await sends.remove(id), await sends.remove(id)]).toEqual([true, false])
})

test('a change that can’t be saved throws, and the sends in the list keep their thumbnails', async () => {
  const { folder, storage, sends, send } = createRecentSends()
  const { id, tvs } = (await send('1'))!
  const refusal = vi.spyOn(storage, 'atomicWrite').mockResolvedValue(false)
  const text = "Orvella couldn't save your scenes. Try again."
  await expect(sends.remove(id)).rejects.toThrow(text)
  await expect(send('2')).rejects.toThrow(text)
  refusal.mockRestore()
  expect(readdirSync(folder)).toEqual([id])
  expect(existsSync(tvs[0]!.thumb!)).toBe(true)
  expect(sends.list('wall')).toHaveLength(1)
})
