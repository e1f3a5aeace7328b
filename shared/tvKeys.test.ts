import { expect, it } from 'vitest'
import { isSameTv, tvKeyOf, type TvIdentity } from './tvKeys'

const ip = '192.168.77.21'
const found = { ip, deviceInfo: { id: 'uuid' } }

it.each<[TvIdentity | null, string | null]>([
  [{ ...found, deviceKey: 'key' }, 'key'],
  [{ ip, deviceInfo: { id: '' } }, `manual:${ip}`],
  [found, 'uuid'],
  [{ ip: '' }, null],
  [null, null],
])('the key of %j', (tv, tvKey) => {
  expect(tvKeyOf(tv)).toBe(tvKey)
})

it.each<[string, TvIdentity | null, TvIdentity | null, boolean]>([
  ['a found TV and its saved record', found, { ip, deviceKey: 'uuid' }, true],
  ['one device at two addresses', found, { ip: '192.168.77.9', deviceKey: 'uuid' }, true],
  ['two devices that had one address', found, { ip, deviceInfo: { id: 'other' } }, false],
  [
    'a TV that was added by its address, and the one that is there',
    found,
    { ip, deviceKey: `manual:${ip}` },
    true,
  ],
  ['two addresses', { ip }, { ip: '192.168.77.9' }, false],
  ['records without an address', { ip: '' }, { ip: '' }, false],
  ['no TV', null, found, false],
])('isSameTv compares %s', (_name, left, right, same) => {
  expect(isSameTv(left, right)).toBe(same)
  expect(isSameTv(right, left)).toBe(same)
})
