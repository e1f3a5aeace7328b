import { readFileSync, readdirSync } from 'node:fs'
import { once } from 'node:events'
import { createServer, type AddressInfo, type Socket } from 'node:net'
import { join } from 'node:path'
import { afterEach, expect, onTestFinished, test } from 'vitest'
import type { Lan } from '../../../platform/lan'
import { ScriptedDesktop, type Script } from '../../../platform/scripted/desktop'
import type { DiscoveredTv, ScanProgress } from '../../../shared/bridge/tv'
import { startHome, type SimulatedHome } from '../../../simulators/home'
import { testFolder } from '../../storage/testFolder'
import { eventually } from '../../../script/eventually'
import { mayHaveArtMode } from './mayHaveArtMode'
import { TvDiscoveryService } from './tvDiscoveryService'

const usualLimits = { ssdp: 100, deviceInformation: 5000 }

let home: SimulatedHome | undefined

afterEach(() => {
  home?.stop()
  home = undefined
})

function discoveryIn(lan: Lan, script: Partial<Script> = {}, limits = usualLimits) {
  const desktop = new ScriptedDesktop({ root: testFolder(), ...script })
  const found: DiscoveredTv[] = []
  const progress: ScanProgress[] = []
  const service = new TvDiscoveryService({
    desktop,
    lan,
    limits,
    breadcrumbs: { addBreadcrumbWithStorage: () => Promise.reject(new Error('No trail')) },
    correctSavedAddress: async () => {},
    found: (tv) => void found.push(tv),
    progress: (scanned) => void progress.push(scanned),
  })
  const records = () => {
    const folder = join(desktop.paths.home, '.kelvaro', 'logs')
    const [file = ''] = readdirSync(folder)
    expect(file).toMatch(/^tv-discovery-\d{4}-\d\d-\d\d\.jsonl$/)
    const lines = readFileSync(join(folder, file), 'utf8').trim().split('\n')
    return lines.map((line) => JSON.parse(line) as { message: string; level: string; data: object | null })
  }
  return { service, desktop, found, progress, records }
}

test('a search reports each TV with Art Mode once, reports its progress, and returns all TVs', async () => {
  home = await startHome({
    tvs: [
      { kind: 'frame-2024', device: { name: 'Tom &amp; Ann&#39;s' } },
      { kind: 'frame-2019' },
      { kind: 'samsung-2025' },
      { kind: 'samsung-2024' },
      { kind: 'other-maker' },
    ],
  })
  const { service, found, progress, records } = discoveryIn(home.lan)
  const tvs = await service.discoverTVs()
  expect(tvs.map(({ ip }) => ip).sort()).toEqual(['192.168.77.21', '192.168.77.22', '192.168.77.23'])
  expect(found).toEqual(tvs)
  expect(tvs.find(({ ip }) => ip.endsWith('21'))).toEqual({
    ip: '192.168.77.21',
    name: "Tom & Ann's",
    modelName: 'QE55LS03D',
    deviceInfo: {
      id: home.tvs[0]!.id,
      manufacturer: 'Samsung',
      type: 'Samsung SmartTV',
      frameTVSupport: 'true',
      isFrame: true,
      firmwareVersion: 'T-SIM24-1300',
      resolution: '3840x2160',
      networkType: 'wireless',
      os: 'Tizen',
    },
    apiVersion: '2.0.25',
    port: 8001,
  })
  expect(progress).toHaveLength(26)
  expect(progress.at(-1)).toEqual({ scanned: 254, total: 254, found: 3 })
  expect(records().at(-1)).toMatchObject({
    level: 'info',
    category: 'tv-discovery',
    message: 'TV discovery completed successfully',
    data: { foundCount: 3, scan: { connectedHosts: 5, nonFrameCount: 2 } },
  })
})

test('a search for saved TVs with a new address makes one log entry, and isn’t shown in the window', async () => {
  home = await startHome({ tvs: [{}] })
  const { service, found, progress, records } = discoveryIn(home.lan)
  await service.lookForMovedTvs()
  expect(records()).toMatchObject([{ data: { ips: ['192.168.77.21'] } }])
  expect([found, progress]).toEqual([[], []])
})

test('a TV that was asleep during a search for moved TVs is found by the next search', async () => {
  home = await startHome({ tvs: [{}] })
  const { service, records } = discoveryIn(home.lan)
  home.tvs[0]!.setPower('standby')
  await Promise.all([service.lookForMovedTvs(), service.lookForMovedTvs()])
  home.tvs[0]!.setPower('on')
  await service.lookForMovedTvs()
  expect(records().map(({ data }) => data)).toEqual([{ ips: [] }, { ips: ['192.168.77.21'] }])
})

test('a TV that tells no name gets the one in its SSDP answer', async () => {
  home = await startHome({ tvs: [{ device: { name: '', id: '' } }] })
  // If the computer reports no network interfaces, the scan of all addresses searches the wrong network. So only the
  // SSDP request can find the TV.
  const lan = { ...home.lan, interfaces: () => [] }
  const { service, found } = discoveryIn(lan, {}, { ...usualLimits, ssdp: 300 })
  await service.discoverTVs()
  await eventually(() => expect(found).toHaveLength(1))
  expect(found[0]?.name).toContain('Samsung UPnP')
  expect(found[0]?.deviceInfo.id).toMatch(/^uuid:/)
  expect(await service.discoverByIP('192.168.77.21')).toMatchObject({
    name: 'Samsung TV',
    deviceInfo: { id: 'samsung-192.168.77.21' },
  })
})

test('discoverByIP finds any Samsung TV, and no other device', async () => {
  home = await startHome({
    tvs: [{ kind: 'samsung-2024' }, { kind: 'other-maker', plainOnSecurePort: true }],
  })
  const { service, found, records } = discoveryIn(home.lan)
  expect(await service.discoverByIP('192.168.77.21')).toMatchObject({ name: 'Living Room', port: 8001 })
  expect(await service.discoverByIP('192.168.77.22')).toBeNull()
  const error = 'Device is not a Samsung TV (SmartTV)'
  expect(records().at(-1)).toMatchObject({
    level: 'warning',
    message: 'Manual TV discovery failed',
    data: { attempts: [8001, 8002].map((port) => ({ port, stage: 'frameValidation', error })) },
  })
  expect(found).toEqual([])
})

test.each(['192.168.77.21/x', '192.168.77.21:80', 'a@192.168.77.21', '', '192.168.77.99'])(
  'discoverByIP returns null for "%s", and sends nothing to a TV',
  async (ip) => {
    home = await startHome()
    expect(await discoveryIn(home.lan).service.discoverByIP(ip)).toBeNull()
    expect(home.tvs[0]!.eventLog.events).toEqual([])
  },
)

test.each([
  { answer: { error: 302 }, deviceInformation: 5000, told: 'HTTP 302' },
  { answer: { silent: true }, deviceInformation: 50, told: 'Timeout' },
])(
  'the log says why a TV was not found at its address: $told',
  async ({ answer, deviceInformation, told }) => {
    home = await startHome()
    home.tvs[0]!.planAnswer('device information', answer)
    const { service, records } = discoveryIn(home.lan, {}, { ...usualLimits, deviceInformation })
    await service.discoverByIP('192.168.77.21')
    expect(records().at(-1)?.data).toMatchObject({ attempts: [{ error: told }, {}] })
  },
)

test.each([
  ['an answer without a device', null, false, false],
  ['a Frame', { FrameTVSupport: true }, true, true],
  ['a 2024 TV', { type: 'Samsung SmartTV', FrameTVSupport: 'false', model: '24_X' }, false, true],
  ['a 2025 TV', { OS: 'Tizen', model: '25_X' }, true, true],
  ['a TV without a model year', { OS: 'TIZEN', model: 'X_26' }, false, true],
  ['a TV of another maker', { type: 'SmartTV', OS: 'Linux', model: '26_X' }, false, false],
])('mayHaveArtMode for %s', (_what, device, searched, manual) => {
  expect([mayHaveArtMode({ device }), mayHaveArtMode({ device }, { isChosenByUser: true })]).toEqual([
    searched,
    manual,
  ])
})

test('a search in a silent network takes only two timeouts, and doesn’t block the host', async () => {
  const sockets = new Set<Socket>()
  const server = createServer((socket) => void sockets.add(socket.on('error', () => {})))
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  onTestFinished(() => {
    server.close()
    sockets.forEach((socket) => socket.destroy())
  })
  const { port } = server.address() as AddressInfo
  const { service, progress, records } = discoveryIn(
    {
      kind: 'simulated',
      interfaces: () => [],
      tcp: () => ({ host: '127.0.0.1', port }),
      openUdp: () => Promise.reject(new Error('No network')),
      arp: () => Promise.reject(new Error('No network')),
    },
    { platform: 'darwin', buildKind: 'packaged' },
    { ssdp: 10, deviceInformation: 50 },
  )
  const startedAt = performance.now()
  // Measures the longest time for which the search blocks the host. This is processor time, because other programs
  // would add to the elapsed time on a busy machine.
  let [longest, lastTurn] = [0, process.cpuUsage()]
  const turns = setInterval(() => {
    const { user, system } = process.cpuUsage(lastTurn)
    ;[longest, lastTurn] = [Math.max(longest, (user + system) / 1000), process.cpuUsage()]
  }, 1)
  expect(await service.discoverTVs()).toEqual([])
  clearInterval(turns)
  // If the search asked one address after another, it would take 25 seconds.
  expect(performance.now() - startedAt).toBeLessThan(12_000)
  expect(longest).toBeLessThan(500)
  expect(progress.at(-1)).toEqual({ scanned: 254, total: 254, found: 0 })
  expect(records().at(-1)).toMatchObject({ level: 'warning', data: { likelyLocalNetworkPrivacyIssue: true } })

  await service.discoverTVs()
  const warnings = records().filter(({ message }) => message.startsWith('First packaged macOS'))
  expect(warnings).toHaveLength(1)
})
