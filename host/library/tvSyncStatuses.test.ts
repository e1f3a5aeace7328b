import { expect, test, vi } from 'vitest'
import type { SyncStatusItem } from '../../shared/bridge/library'
import { startLibrary } from './testLibrary'

const [LIVING_ROOM, BEDROOM] = ['192.168.77.21', '192.168.77.22']
const item = (status: string, error?: string) => ({ status, ...(error && { error }) }) as SyncStatusItem

test('an update adds and replaces items, removes those to prune, or replaces the whole list', async () => {
  const { library } = await startLibrary()
  const update = (...args: [object, object?]) => library.updateTvSyncStatus('c', LIVING_ROOM, ...args)
  expect(await update({ items: { a: item('failed', 'no'), b: item('uploaded') } })).toMatchObject({
    state: 'idle',
  })
  const steps: [object, object | undefined, object][] = [
    [
      { items: { a: item('uploaded'), c: item('uploaded') } },
      undefined,
      { a: item('uploaded'), b: item('uploaded'), c: item('uploaded') },
    ],
    [
      { items: { c: item('failed') } },
      { pruneItemIds: ['b', 'c', 'gone'] },
      { a: item('uploaded'), c: item('failed') },
    ],
    [
      { items: { d: item('uploaded') } },
      { replaceItems: true, pruneItemIds: ['d'] },
      { d: item('uploaded') },
    ],
    [{ state: 'completed' }, { replaceItems: true }, {}],
  ]
  for (const [patch, options, items] of steps) expect((await update(patch, options)).items).toEqual(items)
  expect(await library.getTvSyncStatus('c', LIVING_ROOM)).toMatchObject({ state: 'completed', items: {} })
  expect(await library.getTvSyncStatus('constructor', LIVING_ROOM)).toBeNull()
})

test('a sync during which the host ended is marked as interrupted, with a hint, and listed first', async () => {
  const { library, root } = await startLibrary()
  await library.updateTvSyncStatus('a', BEDROOM, { state: 'syncing', uploadedCount: 2 })
  await library.updateTvSyncStatus('b', LIVING_ROOM, { state: 'completed' })

  const next = await startLibrary({ root })
  expect(await next.library.markActiveTvSyncsInterrupted()).toBe(1)
  expect(
    await next.library.listTvSyncStatuses({ states: ['syncing', 'interrupted', 'failed'] }),
  ).toMatchObject([
    {
      collectionId: 'a',
      tvKey: BEDROOM,
      state: 'interrupted',
      uploadedCount: 2,
      lastError: 'Sync was interrupted. Resume to continue uploading the remaining images.',
      finishedAt: expect.any(String),
    },
  ])
  expect(
    (await next.library.listTvSyncStatuses({ states: [] })).map(({ collectionId }) => collectionId),
  ).toEqual(['a', 'b'])
  const write = vi.spyOn(next.storage, 'atomicWrite')
  expect(await next.library.markActiveTvSyncsInterrupted()).toBe(0)
  expect(write).not.toHaveBeenCalled()
})
