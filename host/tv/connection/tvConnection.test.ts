import { setTimeout as pause } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { SimulatedTv, TvOptions } from '../../../simulators/tv/simulatedTv'
import { startHome } from '../../../simulators/home'
import { eventually } from '../../../script/eventually'
import { createTestTvServices } from '../testTvServices'
import type { TvTimeLimits } from '../timeLimits'
import { NotAllowedError } from '../tvRefusals'

const first = { ip: '192.168.77.21', name: 'Living Room' }
const second = { ip: '192.168.77.22', name: 'Bedroom' }

const lines: unknown[][] = []
for (const level of ['log', 'warn', 'error'] as const) {
  vi.spyOn(console, level).mockImplementation((...line) => void lines.push(line))
}

async function start(tvs: TvOptions[], limits?: Partial<TvTimeLimits>) {
  const home = await startHome({ tvs })
  onTestFinished(() => home.stop())
  const link = createTestTvServices(home.lan, limits)
  const [tv, otherTv] = home.tvs
  return { lan: home.lan, link, tv: tv!, otherTv: otherTv!, main: link.connection() }
}

const until = (holds: () => boolean) => eventually(() => expect(holds()).toBe(true))

const opened = (tv: SimulatedTv) =>
  tv.eventLog.events.filter(({ what }) => what === 'connection').map(({ name }) => name)

test('pairing by token reports each step once, and two connections and a restart cause only one question on the TV', async () => {
  const { lan, link, tv, main } = await start([{ kind: 'frame-2024' }])
  const pooled = link.connection()
  const both = Promise.all([main.pair(first), pooled.pair(first)])
  await tv.eventLog.waitUntil(() => tv.pairing.promptingClient !== null)
  tv.allowCurrentOrNextClient()
  await both

  expect(main.prompts()).toEqual(['token_waiting_for_approval', 'authorization_complete'])
  expect(main.states()).toEqual([
    'pre-check',
    'awaiting_authorization',
    'connecting',
    'connecting',
    'authorized',
  ])
  const restarted = createTestTvServices(lan)
  link.stored.forEach((value, key) => restarted.stored.set(key, value))
  await restarted.connection().pair(first)
  expect(tv.eventLog.events.filter(({ what }) => what === 'prompt')).toHaveLength(1)

  const [token] = tv.pairing.tokens.keys()
  expect(JSON.stringify([lines, link.logged, main.events, pooled.events])).not.toContain(token)
})

test('an older TV keeps the channel open until its viewer allows it', async () => {
  const { tv, main } = await start([{ kind: 'frame-2021' }])
  const connecting = main.connection.connect(first)
  await until(() => main.connection.state === 'asking')
  expect(tv.pairing.promptingClient).not.toBeNull()
  tv.allowCurrentOrNextClient()
  await connecting
  expect(opened(tv)).toEqual(['art channel'])
})

test('connecting to a paired TV takes two requests and one socket, and a second connect does nothing', async () => {
  const { tv, main } = await start([{ kind: 'frame-2024', person: 'allows' }])
  await main.pair(first)
  await main.connection.art.getSelectedPiece()
  main.connection.disconnectForGood()
  tv.eventLog.events.length = 0

  await Promise.all([main.connection.connect(first), main.connection.connect(first)])
  await main.connection.connect(first)
  await main.connection.art.getSelectedPiece()
  const costs = tv.eventLog.events.filter(({ what }) => what !== 'request').map(({ name }) => name)
  expect(costs).toEqual(['answered', 'art channel', 'answered'])
})

test('a TV that gets the address after the other one was checked receives no requests', async () => {
  const { link, tv, otherTv } = await start(Array(2).fill({ kind: 'frame-2022', person: 'allows' }))
  const { connection } = link.connection({
    async deviceIdReceived() {
      tv.changeIp(second.ip)
      otherTv.changeIp(first.ip)
      return null
    },
  })
  await connection.connect(first).catch(() => {})
  await expect(connection.sendRawMessage({})).rejects.toThrow('Not connected to TV')
  expect(opened(otherTv)).toEqual(['art channel'])
  expect(otherTv.receivedRequests()).toEqual([])
  expect(connection.connectionState).toBe('disconnected')
})

test.each([
  { case: 'Deny is chosen', tv: { person: 'denies' }, phase: 'authorization_rejected' },
  { case: 'nobody answers', tv: { promptMs: 30 }, phase: 'authorization_timed_out' },
  {
    case: 'the TV says nothing at all',
    tv: { promptMs: 30, timeOutEvent: null },
    phase: 'authorization_timed_out',
  },
] as const)('connecting fails without approval: $case', async ({ tv, phase }) => {
  const { main } = await start([{ kind: 'frame-2024', ...tv }], { tokenApproval: 200 })
  await expect(main.connection.connect(first)).rejects.toBeInstanceOf(NotAllowedError)
  expect(main.prompts()).toEqual(['token_waiting_for_approval', phase])
  expect(main.states()).toEqual(['pre-check', 'awaiting_authorization', 'disconnected'])
})

test('if a TV refuses Orvella again, the user is told where to allow it in the settings of the TV', async () => {
  const { main } = await start([{ kind: 'frame-2024', person: 'denies' }])
  const messageAfterAttempt = async () => {
    await expect(main.connection.connect(first)).rejects.toBeInstanceOf(NotAllowedError)
    return main.connection.prompt
  }
  expect(await messageAfterAttempt()).toMatchObject({ message: expect.stringContaining('Try again') })
  expect(await messageAfterAttempt()).toMatchObject({
    phase: 'authorization_rejected',
    message: expect.stringContaining('Device List'),
  })
})

test('a refused token is deleted, and replaced automatically only if it was a saved one', async () => {
  const { link, tv, main } = await start([{ kind: 'frame-2024', person: 'allows' }])
  tv.planAnswer('art channel', { event: 'ms.channel.unauthorized' })
  await expect(main.connection.connect(first)).rejects.toThrow('The TV has refused Orvella')
  expect(main.prompts().at(-1)).toBe('authorization_rejected')
  expect(link.stored.has('tv_token_192.168.77.21')).toBe(false)
  expect(main.connection.connectionState).toBe('disconnected')

  await main.pair(first)
  main.connection.disconnectForGood()
  tv.planAnswer('art channel', { event: 'ms.channel.unauthorized' })
  await main.connection.connect(first)
  expect(tv.pairing.tokens.size).toBe(3)
})

test.each(['frame-2021', 'frame-2024'] as const)(
  'while a paired %s is still starting its art application, nobody is told to choose Allow on it',
  async (kind) => {
    const { link, tv, main } = await start([{ kind, person: 'allows' }])
    await main.pair(first)
    link.services.waker.getMac = () => 'a4:30:7a:0b:1c:2d'
    main.connection.disconnectForGood()
    main.events.length = 0
    tv.planAnswer('art channel', { silent: true })
    await expect(main.connection.connect(first)).rejects.toThrow('The TV is not ready')
    await main.connection.connect(first)
    expect(main.states()).not.toContain('awaiting_authorization')
    expect(main.prompts()).toEqual([])
  },
)

test('an older TV that asks its viewer without telling Orvella gets the time for it', async () => {
  const { tv, main } = await start([{ kind: 'frame-2021', person: 'allows' }], { probe: 200 })
  tv.behaviour.answers['art channel'] = { delayMs: 600 }
  await main.connection.connect(first)
})

test.each([
  { what: 'says that it is ready', forgetsToken: false },
  { what: 'reports that it has forgotten the token', forgetsToken: true },
])('a TV that only $what after a while is connected at a later attempt', async ({ forgetsToken }) => {
  const { tv, main } = await start([{ kind: 'frame-2024', person: 'allows' }], { probe: 200 })
  await main.pair(first)
  main.connection.disconnectForGood()
  if (forgetsToken) tv.forgetClients()
  tv.behaviour.answers['art channel'] = { delayMs: 600 }
  await eventually(() => main.connection.connect(first))
})

test('a token is used as long as the TV accepts it, however long Orvella was off', async () => {
  const { lan, link, tv, main } = await start([{ kind: 'frame-2024', person: 'allows' }])
  await main.pair(first)
  const [[key, record]] = [...link.stored].filter(([name]) => name.startsWith('tv_token')) as [
    [string, object],
  ]
  const aYearLater = new Map([[key, { ...record, acquiredAt: 0, expiresAt: 1 }]])
  await createTestTvServices(lan, {}, aYearLater).connection().pair(first)
  expect(tv.pairing.tokens.size).toBe(1)
})

test('a stale token is replaced once without telling the user; the next immediate timeout is reported', async () => {
  const { tv, main } = await start([{ kind: 'frame-2024', person: 'allows' }])
  await main.pair(first)
  main.connection.disconnectForGood()
  main.events.length = 0
  tv.forgetClients()
  tv.planAnswer('art channel', {})
  tv.planAnswer('art channel', { silent: true })
  main.connection.connect(first).catch(() => {})
  await until(() => tv.pairing.tokens.size === 2 && main.connection.state === 'waiting')
  expect(main.prompts()).not.toContain('authorization_timed_out')

  main.connection.dropConnection()
  tv.planAnswer('art channel', { event: 'ms.channel.timeout' })
  await expect(main.connection.connect(first)).rejects.toThrow("Nobody has answered the TV's question")
  expect(main.prompts().at(-1)).toBe('authorization_timed_out')
  expect(tv.pairing.tokens.size).toBe(2)
})

test('a late refusal of an old token doesn’t delete the new one', async () => {
  const { link, tv, main } = await start([{ kind: 'frame-2024', person: 'allows' }])
  const late = link.connection()
  await main.pair(first)
  main.connection.disconnectForGood()
  tv.forgetClients()
  tv.planAnswer('art channel', { silent: true })
  const connecting = late.connection.connect(first)
  await until(() => late.connection.state === 'waiting')
  await main.connection.connect(first)

  const [waiting] = [...tv.channels.clients].filter(({ ready }) => !ready)
  tv.channels.send(waiting!, { event: 'ms.channel.unauthorized' })
  await connecting
  expect(tv.pairing.tokens.size).toBe(2)
})

test('connecting succeeds if the TV gives its device information only at the third request', async () => {
  const { tv, main } = await start([{ kind: 'frame-2024', person: 'allows' }])
  tv.planAnswer('device information', { error: 503 })
  tv.planAnswer('device information', { silent: true })
  await main.pair(first)
  expect(opened(tv)).toEqual(['token channel', 'art channel'])
})

test.each(['192.168.77.21/x', 'user@192.168.77.21', '192.168.77.21:80', ''])(
  'nothing is sent to the invalid address "%s"',
  async (ip) => {
    const { tv, main } = await start([{}])
    await expect(main.connection.connect({ ip })).rejects.toThrow('TV is not reachable at ')
    expect(tv.eventLog.events).toEqual([])
  },
)

test('a disconnect while the device information is loading stops the attempt', async () => {
  const { link, tv, main } = await start([{ kind: 'frame-2022', person: 'allows' }])
  tv.planAnswer('device information', { delayMs: 60 })
  const connecting = main.connection.connect(first)
  main.connection.disconnectForGood()
  const { length } = main.events
  await expect(connecting).rejects.toThrow('Not connected to TV')
  await pause(20)
  expect(opened(tv)).toEqual([])
  expect(main.events).toHaveLength(length)
  expect(link.logged).toEqual([])
})

test('a channel that is opened while the connection is dropped is closed without a request', async () => {
  const { link, tv } = await start([{ kind: 'frame-2022', person: 'allows' }])
  let next: Promise<void> | undefined
  link.services.breadcrumbs = {
    addBreadcrumbWithStorage: async (breadcrumb) => {
      queueMicrotask(() => {
        if (next) return
        connection.dropConnection()
        next = connection.connect(first)
      })
      return { ...breadcrumb, timestamp: '', platform: '', arch: '' }
    },
  }
  const { connection } = link.connection()
  await expect(connection.connect(first)).rejects.toThrow('Not connected to TV')
  await expect(connection.art.getSelectedPiece()).rejects.toThrow('Not connected to TV')
  await next
  await until(() => tv.channels.clients.size === 1)
  expect(connection.state).toBe('ready')
})

test('a disconnect prevents the renewal of a refused token', async () => {
  const { tv, main } = await start([{ kind: 'frame-2024', person: 'allows' }], { rePairing: 500 })
  await main.pair(first)
  main.connection.disconnectForGood()
  await main.pair(first)
  tv.sendFrameToClients('{"event":"ms.channel.unauthorized"}')
  await until(() => main.connection.state === 'checking')
  main.connection.disconnectForGood()
  await pause(600)
  expect(opened(tv)).toEqual(['token channel', 'art channel', 'art channel'])
})

test('after a disconnect, the end of the TV’s question isn’t reported', async () => {
  const { tv, main } = await start([{ kind: 'frame-2024', promptMs: 60 }])
  const connecting = main.connection.connect(first)
  await tv.eventLog.waitUntil(() => tv.pairing.promptingClient !== null)
  main.connection.disconnectForGood()
  await expect(connecting).rejects.toThrow('Not connected to TV')
  expect(main.prompts()).toEqual(['token_waiting_for_approval', 'authorization_complete'])
})

test('a TV that stops answering pings is disconnected; one that never answered any stays connected', async () => {
  const { tv, otherTv, link, main } = await start(
    [
      { kind: 'frame-2022', person: 'allows' },
      { kind: 'frame-2022', person: 'allows', answersPings: false },
    ],
    { heartbeatInterval: 50, heartbeatSilent: 400 },
  )
  const other = link.connection()
  await Promise.all([main.pair(first), other.pair(second)])
  await pause(500)
  expect(main.connection.connectionState).toBe('authorized')
  tv.setPower('off')
  await until(() => main.connection.connectionState === 'disconnected')
  expect(other.connection.connectionState).toBe('authorized')
  expect(otherTv.channels.clients.size).toBe(1)
})

test('a TV that somebody switches off is disconnected at once, and connected again when it says that it is on', async () => {
  const { tv, main } = await start([{ kind: 'frame-2022', person: 'allows' }])
  await main.pair(first)
  main.events.length = 0
  tv.art.broadcast('go_to_standby', {})
  await until(() => main.connection.state === 'asleep')
  await expect(main.connection.connect(first)).rejects.toThrow('Not connected to TV')
  tv.art.broadcast('wakeup', {})
  await until(() => main.connection.state === 'ready')
  expect(main.states()).toEqual(['disconnected', 'authorized'])
  expect(opened(tv)).toEqual(['art channel'])
})

test('malformed messages from a TV don’t end the connection', async () => {
  const { tv, main } = await start([{ kind: 'frame-2022', person: 'allows' }])
  await main.pair(first)
  const art = (data: unknown) => JSON.stringify({ event: 'd2d_service_message', data })
  for (const frame of [
    'null',
    '[]',
    '7',
    '{"event":',
    art('null'),
    art('{'),
    art(null),
    art(JSON.stringify({ event: 'ready_to_use', conn_info: 'null' })),
    art(JSON.stringify({ event: 7 })),
    Buffer.alloc(1_000_000, 0xf7),
  ]) {
    tv.sendFrameToClients(frame)
  }
  expect(await main.connection.art.getApiVersionOrAssumed()).toBe('4.1.0.0')
  expect(main.connection.connectionState).toBe('authorized')
})

test('a message of more than 8 MB closes the connection instead of blocking the host', async () => {
  const { tv, main } = await start([{ kind: 'frame-2022', person: 'allows' }])
  await main.pair(first)
  tv.sendFrameToClients(Buffer.alloc(9 * 1024 * 1024, '{}'))
  await eventually(() => expect(main.connection.connectionState).not.toBe('authorized'))
})
