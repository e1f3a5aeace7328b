import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { startAccountServer } from '../../simulators/account/accountServer'
import { testFolder } from '../storage/testFolder'
import { createTestHost } from '../testHost'

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))
afterEach(() => void vi.restoreAllMocks())

async function start() {
  const server = await startAccountServer({ identity: 'orvella-desktop' })
  onTestFinished(() => server.close())
  const root = testFolder()
  /** Simulates another launch of Orvella with the same data folder. */
  const launch = (version = '1.0.80') =>
    createTestHost({ root, version, buildKind: 'packaged' }, { accountServer: server.origin }).installation
  return { server, launch, events: () => server.state.heartbeats.map((one) => one.event_type) }
}

it('repeats the "install" report until the server accepts it, then reports launches and updates', async () => {
  const { server, launch, events } = await start()
  const mend = server.fault('/api/app-installations/heartbeat', { status: 500 })
  expect(await launch().trackLaunch()).toBeNull()
  const { installationId } = launch().getInfo()
  mend()
  await launch().trackLaunch()
  await launch().trackLaunch()
  await launch('1.0.81').trackLaunch()
  expect(events()).toEqual(['install', 'launch', 'update'])
  expect(server.state.heartbeats[2]).toMatchObject({
    installation_id: installationId,
    app_version: '1.0.81',
    last_update_from_version: '1.0.80',
    auto_update_supported: true,
    distribution_channel: 'direct',
    device_name_hash: expect.stringMatching(/^[0-9a-f]{64}$/),
  })
  expect(new Set(server.state.heartbeats.map((one) => one.installation_id)).size).toBe(1)
})

it('sends the user’s token, but not a blank one', async () => {
  const { server, launch, events } = await start()
  await launch().identify({ authToken: ' token ' })
  await launch().identify({ authToken: '  ', eventType: '' })
  expect(events()).toEqual(['login', 'login'])
  expect(server.requests.map(({ headers }) => headers.authorization)).toEqual([
    'orvella-desktop, Bearer token',
    'orvella-desktop',
  ])
})

it('logs a refusal without the token that the server quotes', async () => {
  const { server, launch } = await start()
  const error = 'Who is {"authorization":"orvella-desktop, Bearer eyJ.a-b_c"}?'
  server.fault('/api/app-installations/heartbeat', { status: 400, body: { json: { error } } })
  await launch().identify({ authToken: 'eyJ.a-b_c' })
  expect(vi.mocked(console.warn).mock.calls.join()).toMatch(/^Installation identify.*Who is(?!.*eyJ)/)
})

it('reports once a day, even when its timer is started twice', async () => {
  const { launch } = await start()
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const installation = launch()
  const sent = vi.spyOn(installation, 'sendHeartbeat').mockResolvedValue(null)
  installation.startHeartbeatTimer()
  installation.startHeartbeatTimer()
  vi.advanceTimersByTime(2 * 86_400_000)
  expect(sent).toHaveBeenCalledTimes(2)
  installation.stopHeartbeatTimer()
  vi.advanceTimersByTime(86_400_000)
  expect(sent).toHaveBeenCalledTimes(2)
})
