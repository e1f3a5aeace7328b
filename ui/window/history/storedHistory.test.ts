// @vitest-environment jsdom
import type { Location } from 'react-router'
import { beforeEach, expect, test } from 'vitest'
import { restoreOrResetHistory, storeHistory, unfinishedWork } from './storedHistory'

const at = (key: string, state: unknown = null) =>
  ({ key, pathname: `/${key}`, search: '', state }) as Location
const keys = () => {
  const { places, cursor } = restoreOrResetHistory()
  return [places.map(({ key }) => key).join(' '), cursor]
}

beforeEach(() => {
  localStorage.clear()
  window.hostValues = { run: 'morning' } as never
  storeHistory(at('search', { query: 'sea' }), { entries: ['search'], cursor: 0 })
  storeHistory(at('collage'), { entries: ['search', 'collage'], cursor: 1 })
  unfinishedWork.set('collage', 'layout', { photos: 2 })
})

test('a window that is opened again has its history and the unfinished work in it, but a new start begins at Home', () => {
  expect(keys()).toEqual(['search collage', 1])
  expect(restoreOrResetHistory().places[0]).toMatchObject({ pathname: '/search', state: { query: 'sea' } })
  expect(unfinishedWork.get('collage', 'layout')).toEqual({ photos: 2 })
  window.hostValues = { run: 'evening' } as never
  expect(keys()).toEqual(['default', 0])
  expect(unfinishedWork.get('collage', 'layout')).toBeUndefined()
})

test('another user doesn’t get the history', () => {
  localStorage.setItem('auth_user', JSON.stringify({ id: 'anna' }))
  storeHistory(at('collage'), { entries: ['search', 'collage'], cursor: 1 })
  expect(keys()).toEqual(['search collage', 1])
  localStorage.setItem('auth_user', JSON.stringify({ id: 'ben' }))
  expect(keys()).toEqual(['default', 0])
})

test('work ends with its place in the history', () => {
  storeHistory(at('scenes'), { entries: ['search', 'scenes'], cursor: 1 })
  expect(unfinishedWork.get('collage', 'layout')).toBeUndefined()
})

test('places that are too large for the storage are left out', () => {
  const large = 'x'.repeat(2_000_000)
  storeHistory(at('collage', large), { entries: ['search', 'collage'], cursor: 1 })
  storeHistory(at('wall', large), { entries: ['search', 'collage', 'wall'], cursor: 2 })
  expect(keys()).toEqual(['wall', 0])
  storeHistory(at('huge', large + large), { entries: ['wall', 'huge'], cursor: 1 })
  expect(keys()).toEqual(['wall', 0])
})
