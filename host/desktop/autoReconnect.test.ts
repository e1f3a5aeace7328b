import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTestHost } from '../testHost'
import type { SimpleTvConnection } from '../tv/link/simpleTvConnection'
import { registerPowerMonitorHandlers } from './lifecycle'

const tv = { ip: '192.168.77.21', deviceKey: 'frame-1' }

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

async function hostWithTv(preferences = {}) {
  const host = createTestHost()
  await host.settings.updateTvPreferences({
    selectedTVs: [tv],
    primaryTvIp: tv.ip,
    autoReconnectEnabled: true,
    ...preferences,
  })
  const calls: string[] = []
  let release = () => {}
  const connection = {
    inUse: false,
    refuses: false,
    hasRefused: () => connection.refuses,
    free: Promise.resolve(),
    whenFree: () => connection.free,
    connect: async ({ ip }: { ip: string }) => {
      calls.push(`connect ${ip}`)
      return { success: true as const }
    },
    disconnect: () => {},
    setAutoReconnectEnabled: (enabled: boolean) => void calls.push(`auto-reconnect ${enabled}`),
    resetForWake: () => void calls.push('reset'),
  }
  host.ofWindow.mainConnection = connection as unknown as SimpleTvConnection
  return {
    host,
    calls,
    refuse: () => void (connection.refuses = true),
    take: () => {
      connection.inUse = true
      connection.free = new Promise((resolve) => (release = resolve))
    },
    letGo: () => {
      connection.inUse = false
      release()
    },
  }
}

const connected = ['auto-reconnect true', `connect ${tv.ip}`]

test('A sleep ends the connection at once; waking and unlocking give one reconnect, after the last of them', async () => {
  const { host, calls } = await hostWithTv()
  registerPowerMonitorHandlers(host)
  host.desktop.fire('resume')
  await vi.advanceTimersByTimeAsync(1000)
  host.desktop.fire('unlock-screen')
  await vi.advanceTimersByTimeAsync(2499)
  expect(calls).toEqual(['reset'])
  await vi.advanceTimersByTimeAsync(1)
  expect(calls).toEqual(['reset', 'reset', ...connected])
})

test('A reconnect waits for an upload; those that come meanwhile are one, and stay forced', async () => {
  const { host, calls, take, letGo } = await hostWithTv()
  take()
  void host.autoReconnect.restoreAutoReconnectFromSettings({ forceReconnect: true })
  void host.autoReconnect.restoreAutoReconnectFromSettings()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(calls).toEqual([])
  letGo()
  await vi.advanceTimersByTimeAsync(0)
  expect(calls).toEqual(['reset', ...connected])

  await host.autoReconnect.restoreAutoReconnectFromSettings()
  expect(calls.slice(3)).toEqual(connected)
})

test.each([
  ['the user doesn’t want it', { autoReconnectEnabled: false }],
  ['there is no primary TV', { primaryTvIp: null }],
  ['the primary TV isn’t saved', { primaryTvIp: '192.168.77.99' }],
])('No connection is made when %s', async (_why, preferences) => {
  const { host, calls } = await hostWithTv(preferences)
  await host.autoReconnect.restoreAutoReconnectFromSettings({ forceReconnect: true })
  expect(calls).toEqual([])
})

test('A TV whose viewer has said no isn’t asked again, not even after a sleep', async () => {
  const { host, calls, refuse } = await hostWithTv()
  refuse()
  await host.autoReconnect.restoreAutoReconnectFromSettings({ forceReconnect: true })
  expect(calls).toEqual([])
})
