import { expect, test } from 'vitest'
import type { Automation } from '../../shared/bridge/automations'
import type { ListedTvSync } from '../../shared/bridge/library'
import { ScriptedDesktop } from '../../platform/scripted/desktop'
import type { TvPoolDiagnostics } from '../tv/connection/tvConnectionPool'
import { formatMultiTvLines } from './formatMultiTvLines'
import { subnetsOfTvAndComputer, type ReportFacts } from './gatherReport'
import { buildKeyFindings } from './keyFindings'
import { listSyncsForReport, listAutomationRunsForReport } from './recentSyncsAndRuns'
import { MultiTvDiagnostics, type MultiTvSources } from './multiTvDiagnostics'

const MINUTE = 60_000

test('the chat message lists all TVs, all walls and the newest sends', () => {
  let now = Date.UTC(2026, 0, 1, 12, 30, 5)
  const diagnostics = new MultiTvDiagnostics(new ScriptedDesktop(), () => now)
  const lines = () => formatMultiTvLines(diagnostics.snapshot())
  expect(lines()).toEqual({
    tvLines: ['No TVs connected through the pool'],
    wallLines: ['No walls'],
    sendLines: ['No sends yet'],
  })

  const row = { tvKey: 'a', ip: '192.168.77.21', connects: 2, drops: 1, trackedForMs: 120 * MINUTE }
  const paired = { ...row, name: 'Hall', model: 'LS03D', orientation: 'portrait', state: 'authorized' }
  const gone = { ...row, tvKey: 'b', name: 'Den', state: 'error', retryingInMs: 15_400, lastError: 'gone' }
  const tvs = [
    { ...paired, connectedForMs: 90 * MINUTE, totalConnectedMs: 90 * MINUTE },
    { ...gone, totalConnectedMs: 0 },
  ] as TvPoolDiagnostics[]
  const panel = { orientation: 'portrait', sizeInches: 55 }
  const walls = [
    {
      name: 'Stairs',
      panels: [
        { tvKey: 'a', ...panel },
        { tvKey: 'x', ...panel },
      ],
    },
    { name: 'Attic', panels: [] },
  ]
  const context = { pool: { diagnostics: () => tvs, connectedTv: null }, walls: () => walls }
  diagnostics.setSources(() => context as unknown as MultiTvSources)
  for (let i = 1; i <= 16; i++) diagnostics.recordSend({ via: 'Wall', tvName: `TV ${i}`, ok: true })
  diagnostics.recordSend({ via: 'Send to', tvName: '', ok: true, duplicate: true, startedAt: now - 1260 })
  now += 1000
  diagnostics.recordSend({ via: 'Send to', tvName: 'Den', ok: false, error: 'x'.repeat(300) })

  expect(diagnostics.recentSends).toHaveLength(15)
  expect(lines()).toMatchObject({
    tvLines: [
      '🟢 *Hall* (192.168.77.21, LS03D, portrait): connected 1h 30m · 75% up · 2 connects, 1 drops',
      '🔴 *Den* (192.168.77.21, ?): error, retrying in 15s · 0% up · 2 connects, 1 drops · last error: gone',
    ],
    wallLines: ['*Stairs*: Hall (portrait, 55") · removed TV (portrait, 55")', '*Attic*: no TVs'],
  })
  const { sendLines } = lines()
  expect(sendLines).toHaveLength(8)
  expect(sendLines.slice(0, 3)).toEqual([
    `\`12:30:06\` Send to → Den: FAILED (${'x'.repeat(140)})`,
    '`12:30:05` Send to → TV: already there, 1.3s',
    '`12:30:05` Wall → TV 16: ok',
  ])
})

test('a report lists failed syncs and automations first, and leaves out those that have never run', () => {
  const sync = (collectionId: string, state: string) => ({ collectionId, state, items: {} }) as ListedTvSync
  const syncs = [sync('a', 'completed'), sync('b', 'idle'), sync('c', 'completed'), sync('d', 'failed')]
  expect(listSyncsForReport(syncs).map(({ collectionId }) => collectionId)).toEqual(['d', 'a', 'c'])
  const automations = [
    { id: 'never' },
    { id: 'fine', lastRunAt: 'then', lastRunStatus: 'success' },
    { id: 'failed', lastRunAt: 'then', lastRunStatus: 'failed' },
  ] as Automation[]
  expect(listAutomationRunsForReport(automations).map(({ id }) => id)).toEqual(['failed', 'fine'])
})

const at = (name: string, address: string) => ({ name, address, netmask: '', internal: name === 'lo' })
const computer = [at('lo', '127.0.0.1'), at('tun0', '10.8.0.2'), at('eth0', '192.168.1.7')]

test.each([
  ['192.168.1.20', '192.168.1', false],
  ['10.8.0.20', '10.8.0', false],
  ['192.168.2.20', '192.168.1', true],
  [undefined, '192.168.1', null],
])('beside a VPN, a TV at %s is compared with the network %s', (tv, deviceSubnet, isCrossSubnet) => {
  expect(subnetsOfTvAndComputer(computer, tv)).toMatchObject({ deviceSubnet, isCrossSubnet })
})

const quiet = {
  connection: { currentState: 'disconnected', websocket: { readyState: 'NO_SOCKET' } },
  network: subnetsOfTvAndComputer(computer, undefined),
  ...{ recentTvErrors: [], collectionSyncs: [], schedulerRuns: [] },
  artDiagnostics: { thumbnailProbeResults: [], recentThumbnailDiagnostics: [], recentUploadDiagnostics: [] },
} as unknown as ReportFacts
const findings = (changes: object, art: object = {}) =>
  buildKeyFindings({
    ...quiet,
    ...changes,
    artDiagnostics: { ...quiet.artDiagnostics, ...art },
  })

test('the key findings always name the connection’s state, and other facts only if a report has them', () => {
  const connection = 'Connection: disconnected / HTTP N/A / WebSocket NO_SOCKET'
  expect(findings({})).toEqual([connection])
  const trouble = {
    network: subnetsOfTvAndComputer(computer, '192.168.2.20'),
    recentTvErrors: [{ errorMessage: 'old' }, { errorMessage: 'TV is not reachable' }],
    collectionSyncs: [{ state: 'completed' }, { state: 'interrupted', tvKey: 'hall', failedCount: 2 }],
    schedulerRuns: [
      { id: 'x', lastRunStatus: 'success', lastError: 'Hallway was off.' },
      { id: 'night', lastRunStatus: 'failed' },
    ],
  }
  const art = {
    ...{ apiVersion: '2.03', apiVersionAssumed: true },
    currentArt: { content_id: 'MY_F1', category_id: 'MY-C0002' },
    liveSlideshowStatus: { value: '60', type: 'shuffleslideshow' },
    thumbnailProbeResults: [{ success: true }, { success: false, contentId: 'SAM-1', elapsedMs: 900 }],
    recentUploadDiagnostics: [
      { phase: 'requested' },
      { phase: 'ready-to-use', artUuid: 'u', connectionInfo: { host: '192.168.77.21', port: 9 } },
    ],
    artListSummary: { totalCount: 3, uniqueContentCount: 2, duplicateContentCount: 1 },
  }
  expect(findings(trouble, art)).toEqual([
    connection,
    'Cross-subnet: device 192.168.1 vs TV 192.168.2',
    'Latest TV error: error — TV is not reachable',
    'Collection sync interrupted on hall: 2 failed',
    'Automation "night" failed: unknown error',
    "Art Mode API: 2.03 (assumed; TV didn't answer)",
    'Current art: MY_F1 (MY-C0002)',
    'Slideshow status: 60 / shuffleslideshow / unknown',
    'Thumbnail probe failed for SAM-1 after 900 ms',
    'Latest upload phase: ready-to-use (u) via 192.168.77.21:9',
    'Art library: 3 raw / 2 unique (1 duplicates)',
  ])
})
