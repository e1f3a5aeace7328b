import { expect, it } from 'vitest'
import type { SavedTv } from '../../shared/bridge/settings'
import { savedRecordOrGiven } from './savedRecordOrGiven'

const ip = '192.168.77.21'
const found = { ip, deviceInfo: { id: 'uuid' } }

it('a TV’s saved record is found, and a TV that isn’t saved keeps the given one', () => {
  const saved = { ip, deviceKey: 'uuid', name: 'Hall' } as SavedTv
  const addressless = { ip: '', deviceKey: 'far away' } as SavedTv
  expect(savedRecordOrGiven(found, [addressless, saved])).toBe(saved)
  expect(savedRecordOrGiven({ deviceKey: 'new' }, [addressless, saved])).toEqual({ deviceKey: 'new' })
})
