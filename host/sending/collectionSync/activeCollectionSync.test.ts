import { expect, it } from 'vitest'
import { ActiveCollectionSync } from './activeCollectionSync'

const run = (collectionId: string, tvName: string | null = 'Hall') => ({
  collectionId,
  tvKey: 'tv',
  tvName,
  startedAt: '2026-01-01T00:00:00.000Z',
})

it('only one sync can run at a time', () => {
  const runs = new ActiveCollectionSync()
  const end = runs.registerActiveRun(run('a'))
  expect(() => runs.registerActiveRun(run('a'))).toThrow('This collection is already syncing.')
  expect(() => runs.registerActiveRun(run('b'))).toThrow(
    'Another collection is already syncing to Hall. Wait for it to finish or stop it first.',
  )
  expect(() => runs.registerActiveRun({ ...run('a', 'Bedroom'), tvKey: 'other' })).toThrow(
    'This collection is already syncing to Hall. Wait for it to finish or stop it first.',
  )
  end()
  runs.registerActiveRun(run('b', null))
  end()
  expect(runs.getActiveRun()?.collectionId).toBe('b')
  expect(() => runs.registerActiveRun(run('a'))).toThrow('already syncing to your TV.')
})

it('a request to stop a sync doesn’t stop the next one', () => {
  const runs = new ActiveCollectionSync()
  const target = { collectionId: 'a', tvKey: 'tv' }
  expect(runs.requestStop(target)).toEqual({ ok: true, running: false })
  const end = runs.registerActiveRun(run('a'))
  expect(runs.isStopRequested('a', 'tv')).toBe(false)
  expect(runs.requestStop(target)).toEqual({ ok: true, running: true })
  expect(runs.isStopRequested('a', 'tv')).toBe(true)
  end()
  expect(runs.isStopRequested('a', 'tv')).toBe(false)
  expect(() => runs.requestStop({ collectionId: 'a' })).toThrow('Missing collection or TV sync target')
})
