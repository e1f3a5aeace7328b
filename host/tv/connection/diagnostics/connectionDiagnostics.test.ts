import { afterEach, expect, test } from 'vitest'
import { startHome, type SimulatedHome } from '../../../../simulators/home'
import type { TvOptions } from '../../../../simulators/tv/simulatedTv'
import { eventually } from '../../../../script/eventually'
import { createTestTvServices } from '../../testTvServices'

const tvRecord = { ip: '192.168.77.21', name: 'Living Room' }
const heavy = { includeHeavyDiagnostics: true }

let home: SimulatedHome

afterEach(() => {
  home.stop()
})

async function start(tv: TvOptions = {}) {
  home = await startHome({ tvs: [{ kind: 'frame-2022', person: 'allows', ...tv }] })
  return { ...createTestTvServices(home.lan).connection(), tv: home.tvs[0]! }
}

test('a report on a paired TV contains its art, two thumbnails and the earlier events', async () => {
  const { pair, tv } = await start()
  const connection = await pair(tvRecord)
  await connection.thumbnails.tryToLoadThumbnail('MY_F0001', { source: 'before' })
  for (let i = 0; i < 16; i++) tv.sendFrameToClients(JSON.stringify({ event: `event-${i}` }))
  await connection.art.getApiVersionOrAssumed()
  const info = await connection.diagnostics.gatherDiagnosticInfo(heavy)
  expect(info).toMatchObject({
    currentConnectionState: 'authorized',
    websocket: { hasSocket: true, readyState: 'OPEN', isOpen: true },
    authorizationPromptState: null,
    isUsingStoredToken: false,
    httpConnectivity: { reachable: true, status: 200, statusText: 'OK' },
    tvDeviceInfo: { name: 'Living Room', frameTVSupport: 'true' },
    apiVersion: '4.1.0.0',
    apiVersionAssumed: false,
    currentArt: { event: 'current_artwork' },
    artCapabilities: { slideshow: 'new' },
    artListSummary: { uniqueContentCount: 12 },
    thumbnailProbeResults: [
      { source: 'diagnostic-report:current-art', success: true },
      { source: 'diagnostic-report:comparison-item', success: true },
    ],
  })
  const thumbnails = info.recentThumbnailDiagnostics as { source: string; phase: string }[]
  expect(thumbnails.at(-1)).toMatchObject({
    source: 'before',
    phase: 'success',
    connectionState: 'authorized',
    tv: { name: 'Living Room', ip: tvRecord.ip },
  })
  expect(info.recentWebSocketFrameDiagnostics).toHaveLength(8)
})

test('a report asks a TV that waits for approval only for its device information', async () => {
  const { connection, tv } = await start({ person: 'ask' })
  connection.connect(tvRecord).catch(() => {})
  await eventually(() => expect(connection.state).toBe('asking'))
  const info = await connection.diagnostics.gatherDiagnosticInfo(heavy)
  expect(info).toMatchObject({
    currentConnectionState: 'awaiting_authorization',
    authorizationPromptState: {
      phase: 'connection_waiting_for_approval',
      waiting: true,
      terminal: false,
    },
    httpConnectivity: { reachable: true },
  })
  expect(info).not.toHaveProperty('apiVersion')
  expect(info).not.toHaveProperty('artListSummary')
  expect(tv.receivedRequests()).toEqual([])
})

test.each([
  { plan: { silent: true }, error: 'Timeout' },
  { plan: { error: 404 }, error: 'HTTP 404' },
])('a report says why a TV gives no device information: $error', async ({ plan, error }) => {
  const { connection, pair, tv } = await start()
  expect(await connection.diagnostics.gatherDiagnosticInfo()).not.toHaveProperty('httpConnectivity')
  await pair(tvRecord)
  await connection.art.getSelectedPiece()
  connection.disconnectForGood()
  tv.planAnswer('device information', plan)
  const info = await connection.diagnostics.gatherDiagnosticInfo()
  expect(info.httpConnectivity).toEqual({ reachable: false, error })
  expect(info.websocket).toEqual({ hasSocket: false, readyState: 'NO_SOCKET', isOpen: false })
})

test('a report contains the error of a failed question and the answers to the others', async () => {
  const { pair, tv } = await start()
  const connection = await pair(tvRecord)
  await eventually(() => expect(connection.settings.whenConnected).not.toBeNull())
  tv.planAnswer('get_current_artwork', { error: '-9' })
  const info = await connection.diagnostics.gatherDiagnosticInfo()
  expect(info).toMatchObject({ currentArtError: 'TV error code: -9', apiVersion: '4.1.0.0' })
  expect(info.liveSlideshowStatus).toBeTruthy()
  expect(info.cachedArtSettings?.artmodeSettings).toMatchObject({ dataType: 'string' })
  expect(info).not.toHaveProperty('recentThumbnailDiagnostics')
})
