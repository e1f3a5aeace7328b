import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TvRecord } from '../../shared/bridge/tv'
import { createTestHost } from '../testHost'
import type { TvConnection } from '../tv/connection/tvConnection'
import { TvConnectionPool } from '../tv/connection/tvConnectionPool'
import { StartupTvChoice } from './startupTvChoice'
import { registerPowerMonitorHandlers } from './lifecycle'

const primary = { ip: '192.168.77.21', deviceKey: 'primary' }
const other = { ip: '192.168.77.22', deviceKey: 'other' }

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A host with two saved TVs, whose fake connections only record the calls. */
async function hostWithTvs(preferences = {}) {
  const host = createTestHost()
  const selectedTVs = [primary, other]
  await host.settings.updateTvPreferences({
    selectedTVs,
    primaryTvIp: primary.ip,
    autoReconnectEnabled: true,
    ...preferences,
  })
  const calls: string[] = []
  const makeConnection = () => {
    const connection = {
      currentTv: null as TvRecord | null,
      state: 'off',
      connectionState: 'disconnected',
      hasRefused: () => false,
      getLastTvKey: () => connection.currentTv?.ip ?? null,
      dropConnection: () => void calls.push('reset'),
      disconnectForGood() {},
      async connect(tv: TvRecord) {
        connection.currentTv = tv
        calls.push(`connect ${tv.ip}`)
      },
    }
    return connection as unknown as TvConnection
  }
  const pool = new TvConnectionPool({ makeConnection, wake: vi.fn(() => () => {}), push() {} })
  pool.setSavedTvs(selectedTVs)
  return {
    host: { ...host, pool },
    pool,
    calls,
    startupTvChoice: new StartupTvChoice(host.settings, pool, false),
  }
}

test('after sleep, all connections are closed at once, and opened once, after the last wake or unlock event', async () => {
  const { host, calls } = await hostWithTvs()
  registerPowerMonitorHandlers(host)
  calls.length = 0
  host.desktop.fire('resume')
  await vi.advanceTimersByTimeAsync(1000)
  host.desktop.fire('unlock-screen')
  await vi.advanceTimersByTimeAsync(2499)
  expect(calls).toEqual(['reset', 'reset'])
  await vi.advanceTimersByTimeAsync(1)
  expect(calls.slice(2)).toEqual([`connect ${primary.ip}`, `connect ${other.ip}`])
})

test('after a start, the primary TV is the connected one, unless the user has opened another', async () => {
  const { pool, startupTvChoice } = await hostWithTvs()
  await startupTvChoice.selectPrimaryTvAndWakeItOnce()
  expect(pool.connectedTv?.currentTv?.ip).toBe(primary.ip)
  pool.setLastOpenedTv(other.deviceKey)
  await startupTvChoice.selectPrimaryTvAndWakeItOnce()
  expect(pool.connectedTv?.currentTv?.ip).toBe(other.ip)

  pool.setSavedTvs([primary])
  await startupTvChoice.selectPrimaryTvAndWakeItOnce()
  expect(pool.connectedTv?.currentTv?.ip).toBe(primary.ip)
})

test.each([
  ['the user doesn’t want it', { autoReconnectEnabled: false }],
  ['there is no primary TV', { primaryTvIp: null }],
  ['the primary TV isn’t saved', { primaryTvIp: '192.168.77.99' }],
])('no TV becomes the connected one when %s', async (_why, preferences) => {
  const { pool, startupTvChoice } = await hostWithTvs(preferences)
  await startupTvChoice.selectPrimaryTvAndWakeItOnce()
  expect(pool.connectedTv).toBeNull()
})
