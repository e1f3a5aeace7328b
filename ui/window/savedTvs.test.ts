import { expect, test } from 'vitest'
import { normalizeSavedTv, normalizeSavedTvList } from './savedTvs'
import { tvKeyOf } from '../../shared/tvKeys'

test('a TV without a device id gets a key that is made from its IP address', () => {
  const found = { ip: '192.168.77.21', name: 'Anna &amp; Ben&#x27;s Frame' }
  expect(tvKeyOf(found)).toBe('manual:192.168.77.21')
  const saved = normalizeSavedTv(found)
  expect(saved).toMatchObject({ deviceKey: 'manual:192.168.77.21', name: "Anna & Ben's Frame" })
  expect(tvKeyOf(saved)).toBe('manual:192.168.77.21')
})

test('the device id is preferred to the IP address as a TV’s key', () => {
  const tv = { ip: '192.168.77.21', deviceInfo: { id: 'uuid:1' } }
  expect(tvKeyOf(tv)).toBe('uuid:1')
  expect(normalizeSavedTv(tv)).toMatchObject({ deviceKey: 'uuid:1' })
})

test('a stored value that isn’t a list gives no TVs', () => {
  expect(normalizeSavedTvList({ ip: '192.168.77.21' } as never)).toEqual([])
  expect(normalizeSavedTv(null)).toBeNull()
})
