import { expect, it } from 'vitest'
import type { SavedTv } from '../../shared/bridge/settings'
import { asSavedTv, buildTvDeviceKey, getTvIdentityKey, isSameTv, type TvIdentity } from './identity'

const ip = '192.168.77.21'
const found = { ip, deviceInfo: { id: 'uuid' } }

it.each<[TvIdentity | null, string | null, string | null]>([
  [{ ...found, id: 'other', deviceKey: 'key' }, 'uuid', 'key'],
  [{ ip, id: 'other', deviceInfo: { id: '' } }, 'other', `manual:${ip}`],
  [found, 'uuid', 'uuid'],
  [{ ip, deviceKey: 'key' }, ip, 'key'],
  [{ ip: '' }, null, null],
  [null, null, null],
])('the host key and the device key of %j', (tv, hostKey, deviceKey) => {
  expect([getTvIdentityKey(tv), buildTvDeviceKey(tv)]).toEqual([hostKey, deviceKey])
})

it.each<[string, TvIdentity | null, TvIdentity | null, boolean]>([
  ['a found TV and its saved record', found, { ip, deviceKey: 'uuid' }, true],
  ['one device at two addresses', found, { ip: '192.168.77.9', id: 'uuid' }, true],
  ['two devices that had one address', found, { ip, deviceInfo: { id: 'other' } }, false],
  ['two addresses', { ip }, { ip: '192.168.77.9' }, false],
  ['records without an address', { ip: '' }, { ip: '' }, false],
  ['no TV', null, found, false],
])('isSameTv compares %s', (_name, left, right, same) => {
  expect(isSameTv(left, right)).toBe(same)
  expect(isSameTv(right, left)).toBe(same)
})

it('asSavedTv returns the saved record, or the given one if the TV isn’t saved', () => {
  const saved = { ip, deviceKey: 'uuid', name: 'Hall' } as SavedTv
  const addressless = { ip: '', deviceKey: 'far away' } as SavedTv
  expect(asSavedTv(found, [addressless, saved])).toBe(saved)
  expect(asSavedTv({ id: 'new' }, [addressless, saved])).toEqual({ id: 'new' })
})
