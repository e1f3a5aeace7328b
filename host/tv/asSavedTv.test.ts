import { expect, it } from 'vitest'
import type { SavedTv } from '../../shared/bridge/settings'
import { asSavedTv } from './asSavedTv'

const ip = '192.168.77.21'
const found = { ip, deviceInfo: { id: 'uuid' } }

it('asSavedTv returns the saved record, or the given one if the TV isn’t saved', () => {
  const saved = { ip, deviceKey: 'uuid', name: 'Hall' } as SavedTv
  const addressless = { ip: '', deviceKey: 'far away' } as SavedTv
  expect(asSavedTv(found, [addressless, saved])).toBe(saved)
  expect(asSavedTv({ deviceKey: 'new' }, [addressless, saved])).toEqual({ deviceKey: 'new' })
})
