import { setTimeout as pause } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { startHome, type SimulatedHome } from '../../../simulators/home'
import type { SimulatedTv, TvOptions } from '../../../simulators/tv/simulatedTv'
import type { TvConnectionState, TvRecord } from '../../../shared/bridge/tv'
import { eventually } from '../../../script/eventually'
import type { ConnectionState } from './connectionState'
import { TvConnection, type TvConnectionEvent } from './tvConnection'
import { createTestTvServices } from '../testTvServices'
import type { PoolTimeLimits } from '../timeLimits'
import { TvConnectionPool } from './tvConnectionPool'
import { TvUnreachableError } from '../tvErrors'
import { newWakeReason } from '../wakeReason'

type Push = [name: string, payload: { tvKey: string; state?: string; orientation?: string }]

const target = (deviceKey: string, last: number) => ({ deviceKey, ip: `192.168.77.${last}`, name: deviceKey })

const statesOf = (pushed: Push[], tvKey: string) =>
  pushed.flatMap(([name, payload]) =>
    name === 'walls.onTvState' && payload.tvKey === tvKey ? [payload.state] : [],
  )

afterEach(() => {
  vi.restoreAllMocks()
})

describe('With simulated TVs', () => {
  let home: SimulatedHome
  let pool: TvConnectionPool
  const saved = new Map<string, ReturnType<typeof target>>()

  afterEach(() => {
    saved.clear()
    pool.disconnectAll()
    home.stop()
  })

  /** `heartbeatSilent` is long by default, so that a TV doesn't count as lost on a busy machine. */
  async function start(tvs: TvOptions[], heartbeatSilent = 30_000, limits: Partial<PoolTimeLimits> = {}) {
    home = await startHome({ tvs: tvs.map((tv) => ({ kind: 'frame-2022', person: 'allows', ...tv })) })
    const link = createTestTvServices(home.lan, { heartbeatInterval: 50, heartbeatSilent })
    const pushed: Push[] = []
    pool = new TvConnectionPool({
      makeConnection: (onEvent) => new TvConnection(link.services, { onEvent }),
      wake: (...tvAndReason) => link.services.waker.wake(...tvAndReason),
      push: (name, ...payload) => void pushed.push([name, payload[0] as Push[1]]),
      limits: {
        reconnect: 50,
        longestReconnect: 100,
        thumbnailRetry: 20,
        startUp: 2000,
        afterComputerWakes: 50,
        ...limits,
      },
    })
    const woken = vi.spyOn(link.services.waker, 'wake')
    return { pushed, tvs: home.tvs, tokens: link.services.tokens, woken }
  }

  /** Saves the TV, and waits until it is connected. */
  const reach = (tv: ReturnType<typeof target>) => {
    saved.set(tv.deviceKey, tv)
    pool.setSavedTvs([...saved.values()])
    return pool.reach(tv.deviceKey, newWakeReason('a person opens its screen'))
  }
  const until = (holds: () => boolean) => eventually(() => expect(holds()).toBe(true))
  const allAuthorized = () => until(() => pool.status().every(({ state }) => state === 'authorized'))

  test('a TV that loses power is connected again automatically, and the others stay connected', async () => {
    const { pushed, tvs } = await start([{}, { hangs: 'portrait' }, {}], 500)
    pool.setSavedTvs([target('a', 21), target('b', 22), target('c', 23)])
    await allAuthorized()
    expect(statesOf(pushed, 'b')).toEqual([
      'pre-check',
      'connecting',
      'connecting',
      'awaiting_authorization',
      'authorized',
    ])

    // Waits for an answer, because the TV has then also answered the ping before it. Orvella only notices the loss of a
    // TV that has answered a ping.
    await pool.getConnectionIfReady('b')!.connection.art.getSelectedPiece()
    pushed.length = 0
    tvs[1]!.setPower('off')
    await until(() => pool.getConnectionIfReady('b') === null)
    expect(pool.getConnectionIfReady('a')?.tv.name).toBe('a')
    tvs[1]!.setPower('on')
    await allAuthorized()
    expect(statesOf(pushed, 'b')[0]).toBe('disconnected')
    expect([...statesOf(pushed, 'a'), ...statesOf(pushed, 'c')]).toEqual([])
    expect(pool.diagnostics().map(({ connects, drops }) => [connects, drops])).toEqual([
      [1, 0],
      [2, 1],
      [1, 0],
    ])
  })

  test.each(['frame-2022', 'frame-2024'] as const)(
    'after its viewer has chosen Deny, a %s shows its question again only if the user wants it',
    async (kind) => {
      const { tvs, tokens } = await start([{ kind, person: 'ask' }])
      const [tv] = tvs
      const questions = () => tv!.eventLog.events.filter(({ what }) => what === 'prompt').length
      pool.setSavedTvs([target('a', 21)])
      await until(() => tv!.pairing.promptingClient !== null)
      tv!.denyCurrentOrNextClient()
      await until(() => tokens.hasRefused({ deviceKey: 'a' }))
      pool.connectOfflineTvs()
      pool.reconnectAfterSleep()
      await pause(400)
      expect([questions(), pool.status()[0]?.state]).toEqual([1, 'disconnected'])

      tokens.forgetRefusal({ deviceKey: 'a' })
      pool.connectOfflineTvs()
      await until(() => tv!.pairing.promptingClient !== null)
      tv!.allowCurrentOrNextClient()
      await allAuthorized()
    },
  )

  test.each(['frame-2022', 'frame-2024'] as const)(
    'if its question is ignored, a %s shows it three times, and then only if the user wants it',
    async (kind) => {
      const { tvs, tokens } = await start([{ kind, person: 'ask', promptMs: 20 }])
      const [tv] = tvs
      pool.setSavedTvs([target('a', 21)])
      await until(() => tokens.hasRefused({ deviceKey: 'a' }))
      // This happens whenever the user returns to the window.
      pool.connectOfflineTvs()
      await pause(400)
      expect(questionsOf(tv!)).toBe(3)
      tokens.forgetRefusal({ deviceKey: 'a' })
      tv!.allowCurrentOrNextClient()
      await allAuthorized()
    },
  )

  test('after the computer has slept, all connections are renewed, and tryToReachAll doesn’t wait forever', async () => {
    const { pushed, tvs } = await start([{}, {}], undefined, { silence: 1000 })
    pool.setSavedTvs([target('a', 21), target('b', 22)])
    await allAuthorized()
    pushed.length = 0
    tvs[1]!.setPower('off')
    expect(pool.wasOnSinceStartOrComputerSleep('b')).toBe(true)
    pool.reconnectAfterSleep()
    expect(pool.getConnectionIfReady('a')).toBeNull()
    await pool.tryToReachAll(['a', 'b'], null)
    expect(pool.getConnectionIfReady('a')).not.toBeNull()
    expect(['a', 'b'].map((tvKey) => pool.wasOnSinceStartOrComputerSleep(tvKey))).toEqual([true, false])
    expect(statesOf(pushed, 'a')).toContain('disconnected')
  })

  test('after the computer has slept, TVs are only woken if there is work to do on them', async () => {
    const { tvs, woken } = await start([{}, {}], undefined, { reach: 1000, silence: 1000 })
    pool.setSavedTvs([target('a', 21), target('b', 22)])
    await allAuthorized()
    woken.mockClear()
    tvs[1]!.setPower('standby')
    pool.reconnectAfterSleep()
    await until(() => pool.getConnectionIfReady('a') !== null)
    expect(woken).not.toHaveBeenCalled()
    await pool.reach('b', newWakeReason('a person opens its screen')).catch(() => {})
    expect(woken.mock.calls.map(([{ name }]) => name)).toContain('b')
  })

  test('without a reason, reach also waits for a TV that another caller is waking', async () => {
    const { tvs } = await start([{}], undefined, { startUp: 0 })
    tvs[0]!.setPower('standby')
    const reached = reach(target('a', 21))
    setTimeout(() => tvs[0]!.setPower('on'), 500)
    await pool.reach('a', null)
    expect(pool.getConnectionIfReady('a')).not.toBeNull()
    await reached
  })

  const promptsOf = (pushed: Push[]) =>
    pushed.flatMap(([name, payload]) =>
      name === 'tvConnection.onAuthorizationPrompt' ? [(payload as unknown as { phase: string }).phase] : [],
    )
  const questionsOf = (tv: SimulatedTv) => tv.eventLog.events.filter(({ what }) => what === 'prompt').length

  test('reach connects a TV that refuses connections while it wakes up', async () => {
    const { tvs } = await start([{}], undefined, { reach: 5000, silence: 1000 })
    tvs[0]!.setPower('standby')
    setTimeout(() => tvs[0]!.setPower('on'), 1500)
    await reach(target('a', 21))
    expect(pool.getConnectionIfReady('a')).not.toBeNull()
  })

  test('reach gives up early on a TV without power, but not on one that refuses connections', async () => {
    const { tvs } = await start([{}, {}], undefined, { reach: 3000, silence: 300 })
    tvs[0]!.setPower('off')
    tvs[1]!.setPower('standby')
    const timesOf = ['a', 'b'].map(async (tvKey, index) => {
      const begun = Date.now()
      const failure = await reach(target(tvKey, 21 + index)).catch((error: unknown) => error)
      expect(failure).toMatchObject({ name: 'TvUnreachableError' })
      return Date.now() - begun
    })
    const [off, asleep] = await Promise.all(timesOf)
    expect(off).toBeLessThan(2800)
    expect(asleep).toBeGreaterThanOrEqual(3000)
  })

  test('reach notices that a TV has lost its power, although its connection still looks open', async () => {
    const { tvs } = await start([{}], undefined, { silence: 300 })
    await reach(target('a', 21))
    // After this, no answer of the TV is on its way any more.
    await until(() => pool.getConnectionIfReady('a')!.connection.settings.whenConnected !== null)
    tvs[0]!.setPower('off')
    await expect(reach(target('a', 21))).rejects.toMatchObject({ name: 'TvUnreachableError' })
  })

  test.each(['frame-2022', 'frame-2024'] as const)(
    'reach tells the window about a question that a %s already shows, and the TV doesn’t ask again',
    async (kind) => {
      const { pushed, tvs } = await start([{ kind, person: 'ask' }])
      const [tv] = tvs
      pool.setSavedTvs([target('a', 21)])
      await until(() => tv!.pairing.promptingClient !== null && pool.shownPrompt !== null)
      pool.hideShownPrompt()
      pushed.length = 0
      const reached = reach(target('a', 21))
      expect(promptsOf(pushed)).toHaveLength(1)
      tv!.allowCurrentOrNextClient()
      await reached
      expect(promptsOf(pushed).at(-1)).toBe('authorization_complete')
      expect(questionsOf(tv!)).toBe(1)
    },
  )

  test.each(['frame-2022', 'frame-2024'] as const)(
    'after a Deny on a %s, reach fails at once, and so does the next call',
    async (kind) => {
      const { tvs } = await start([{ kind, person: 'ask' }])
      const [tv] = tvs
      const reached = reach(target('a', 21))
      await until(() => tv!.pairing.promptingClient !== null)
      tv!.denyCurrentOrNextClient()
      await expect(reached).rejects.toThrow('Not connected to TV')
      await expect(reach(target('a', 21))).rejects.toThrow('Not connected to TV')
      expect(questionsOf(tv!)).toBe(1)
    },
  )

  test.each(['frame-2022', 'frame-2024'] as const)(
    'the message that nobody has chosen Allow on a %s in time disappears when the TV asks again',
    async (kind) => {
      const { tvs } = await start([{ kind, person: 'ask', promptMs: 30 }])
      const [tv] = tvs
      pool.setSavedTvs([target('a', 21)])
      await until(() => pool.shownPrompt?.phase === 'authorization_timed_out')
      tv!.behaviour.promptMs = 30_000
      await until(() => pool.shownPrompt?.waiting === true && tv!.pairing.promptingClient !== null)
      tv!.allowCurrentOrNextClient()
      await allAuthorized()
      expect(pool.shownPrompt).toBeNull()
    },
  )

  test('a TV that drops each new connection doesn’t get hundreds of them', async () => {
    const { tvs } = await start([{ answers: { 'art channel': { event: 'close' } } }], undefined, {
      startUp: 0,
      reconnect: 10_000,
      longestReconnect: 10_000,
      reach: 2000,
    })
    await expect(reach(target('a', 21))).rejects.toThrow('Not connected to TV')
    const connections = tvs[0]!.eventLog.events.filter(({ what }) => what === 'connection')
    expect(connections.length).toBeLessThan(9)
  })

  test('a TV that is switched off while it asks, and closes the connection properly, asks again later, but not at once', async () => {
    const pauses = { reconnect: 600_000, longestReconnect: 600_000 }
    const { tvs } = await start([{ person: 'ask' }], undefined, pauses)
    const reached = reach(target('a', 21))
    await until(() => pool.stateOf('a') === 'awaiting_authorization')
    tvs[0]!.closeChannels(1000)
    await expect(reached).rejects.toThrow('Not connected to TV')
    expect(questionsOf(tvs[0]!)).toBe(1)
    tvs[0]!.allowCurrentOrNextClient()
    pool.connectOfflineTvs()
    await allAuthorized()
  })

  test('a TV that closes the connection with an invalid code while it asks doesn’t count as refusing', async () => {
    const { tvs } = await start([{ person: 'ask' }, { person: 'ask' }])
    const reached = reach(target('a', 21))
    pool.setSavedTvs([target('a', 21), target('b', 22)])
    await until(() => ['a', 'b'].every((tvKey) => pool.stateOf(tvKey) === 'awaiting_authorization'))
    for (const tv of tvs) {
      tv.closeChannels(1005)
      tv.allowCurrentOrNextClient()
    }
    await reached
    await allAuthorized()
  })

  test('if two TVs ask at once, the window shows the second question after the first has been answered', async () => {
    const { pushed, tvs } = await start([{ person: 'ask' }, { kind: 'frame-2024', person: 'ask' }])
    const reached = Promise.all([reach(target('a', 21)), reach(target('b', 22))])
    await until(() => tvs.every(({ pairing }) => pairing.promptingClient !== null))
    const named = () =>
      pushed
        .filter(([name]) => name === 'tvConnection.onAuthorizationPrompt')
        .map(([, payload]) => (payload as unknown as { tv?: { ip: string } | null }).tv?.ip)
    const last = tvs.find(({ ip }) => ip === named().at(-1))!
    const other = tvs.find((tv) => tv !== last)!
    last.allowCurrentOrNextClient()
    await until(() => named().at(-1) === other.ip)
    other.allowCurrentOrNextClient()
    await reached
    expect(promptsOf(pushed).at(-1)).toBe('authorization_complete')
  })

  test('two new TVs of any age that ask at once are both named until each is answered', async () => {
    const { pushed, tvs } = await start([{ person: 'ask' }, { kind: 'frame-2024', person: 'ask' }])
    const named = () => {
      const [, prompt] = pushed.findLast(([name]) => name === 'tvConnection.onAuthorizationPrompt') ?? []
      const { phase, tv } = (prompt ?? {}) as { phase?: string; tv?: { name: string } }
      return phase === 'authorization_complete' ? [] : tv?.name.split(' and ').sort()
    }
    pool.setSavedTvs([target('a', 21), target('b', 22)])
    const names = tvs.map(({ name }) => name)
    await eventually(() => expect(named()).toEqual([...names].sort()))
    expect(pool.shownPrompt?.tv?.name).toContain(' and ')
    tvs[0]!.allowCurrentOrNextClient()
    await eventually(() => expect(named()).toEqual([names[1]]))
    tvs[1]!.allowCurrentOrNextClient()
    await eventually(() => expect(named()).toEqual([]))
    expect(pool.shownPrompt).toBeNull()
  })

  test('if one of two TVs that ask at once refuses, the user reads that and the other TV’s question', async () => {
    const { tvs, tokens } = await start([{ person: 'ask' }, { kind: 'frame-2024', person: 'ask' }])
    const [refusing, allowing] = tvs
    const shown = () => pool.shownPrompt && [pool.shownPrompt.phase, pool.shownPrompt.tv?.name]
    pool.setSavedTvs([target('a', 21), target('b', 22)])
    await until(() => pool.shownPrompt?.tv?.name.includes(' and ') ?? false)
    refusing!.denyCurrentOrNextClient()
    await until(() => tokens.hasRefused({ deviceKey: 'a' }))
    expect(shown()).toEqual(['token_waiting_for_approval', allowing!.name])
    allowing!.allowCurrentOrNextClient()
    await until(() => pool.getConnectionIfReady('b') !== null)
    expect(shown()).toEqual(['authorization_rejected', refusing!.name])
    pool.hideShownPrompt()
    expect(shown()).toBeNull()
  })

  test('a TV that is removed while it connects reports no state after “removed”', async () => {
    const { pushed, tvs } = await start([{}])
    tvs[0]!.planAnswer('device information', { delayMs: 40 })
    pool.setSavedTvs([target('a', 21)])
    await tvs[0]!.eventLog.waitUntil(() => tvs[0]!.eventLog.events.length > 0)
    pool.setSavedTvs([])
    expect(pool.status()).toEqual([])
    await new Promise((resolve) => setTimeout(resolve, 150))
    expect(statesOf(pushed, 'a')).toEqual(['pre-check', 'removed'])
    expect(tvs[0]!.channels.clients.size).toBe(0)
  })

  test('the thumbnail of the current art is cached until a new piece gets its id', async () => {
    const { pushed, tvs } = await start([{}])
    const tv = tvs[0]!
    pool.setSavedTvs([target('a', 21)])
    expect(await pool.getCurrentArt('a')).toBeNull()
    await allAuthorized()
    const asked = () => tv.receivedRequests('get_thumbnail_list').length

    const [art] = await Promise.all([pool.getCurrentArt('a'), pool.getCurrentArt('a')])
    const { contentId, imageDate } = tv.gallery.find(tv.gallery.current)!
    expect(art).toMatchObject({ contentId, version: imageDate, artMode: 'on' })
    expect(art?.thumbnail).toMatch(/^data:image\/jpeg;base64,/)
    expect(asked()).toBe(1)

    pushed.length = 0
    tv.art.broadcast('image_deleted', { content_id: 'MY_F9999' })
    await until(() => pushed.length === 1)
    expect(pushed).toEqual([['walls.onArtChanged', { tvKey: 'a', pieces: ['MY_F9999'] }]])
    await pool.getCurrentArt('a')
    expect(asked()).toBe(1)
    expect(pushed).toHaveLength(1)

    tv.art.broadcast('image_added', { content_id: art!.contentId })
    await until(() => pushed.length === 2)
    tv.planAnswer('get_thumbnail_list', { error: '-1' })
    expect((await pool.getCurrentArt('a'))?.thumbnail).toBe(art?.thumbnail)
    expect(asked()).toBe(3)
  })

  test.each(['first', 'second'] as const)(
    'showing or deleting a piece reports changed art, also if the TV uses the %s name for its answer',
    async (answerNames) => {
      const { pushed, tvs } = await start([{ answerNames, pieces: 3 }])
      pool.setSavedTvs([target('a', 21)])
      await allAuthorized()
      const { connection } = pool.getConnectionIfReady('a')!
      const [, second, third] = tvs[0]!.gallery.pieces.map(({ contentId }) => contentId)
      for (const [change, news] of [
        [() => connection.art.selectImage(second!), {}],
        [() => connection.art.deleteArtList([third!]), { pieces: [third] }],
      ] as const) {
        pushed.length = 0
        await change()
        expect(pushed).toContainEqual(['walls.onArtChanged', { tvKey: 'a', ...news }])
      }
    },
  )
})

describe('With a connection that the test controls', () => {
  const MINUTE = 60_000

  beforeEach(() => {
    vi.useFakeTimers({ now: 0 })
  })

  afterEach(() => {
    vi.useRealTimers()
  })

  /** A fake connection without a TV. The test decides which states it reports. */
  function idleConnection(receive: (...event: TvConnectionEvent) => void) {
    const connection = {
      state: 'off' as ConnectionState,
      failure: null as Error | null,
      get connectionState(): TvConnectionState {
        return connection.state === 'ready' ? 'authorized' : 'disconnected'
      },
      connect: vi.fn(async (_tv: TvRecord) => {}),
      disconnectForGood: () => connection.dropConnection(),
      dropConnection() {
        if (connection.state !== 'off') connection.report('off')
      },
      hasRefused: () => false,
      settings: { getCurrentRotation: async () => null },
      report(state: ConnectionState, failure: Error | null = null) {
        Object.assign(connection, { state, failure })
        receive('connection-change', { state: connection.connectionState, tv: null, tvKey: null })
      },
    }
    return connection
  }

  function start() {
    const pushed: Push[] = []
    const made: ReturnType<typeof idleConnection>[] = []
    const lookElsewhere = vi.fn()
    const pool = new TvConnectionPool({
      lookElsewhere,
      makeConnection: (receive) => {
        const connection = idleConnection(receive)
        made.push(connection)
        return connection as unknown as TvConnection
      },
      wake: () => () => {},
      push: (name, ...payload) => void pushed.push([name, payload[0] as Push[1]]),
    })
    return { pool, pushed, made, lookElsewhere }
  }

  test('while a TV is off, the home isn’t searched for it again whenever the user returns to the window', async () => {
    const { pool, made, lookElsewhere } = start()
    pool.setSavedTvs([target('a', 21)])
    const { connect, report } = made[0]!
    connect.mockImplementation(async () => report('off', new TvUnreachableError('192.168.77.21')))
    report('off')
    const useWindow = async () => {
      for (let minute = 0; minute < 60; minute += 2) {
        pool.connectOfflineTvs()
        await vi.advanceTimersByTimeAsync(2 * MINUTE)
      }
    }
    await useWindow()
    expect(lookElsewhere).toHaveBeenCalledTimes(4)
    // The computer may have been in another network, so the TV is searched for again.
    pool.reconnectAfterSleep()
    await useWindow()
    expect(lookElsewhere).toHaveBeenCalledTimes(8)
  })

  test('an unreachable TV is tried again after growing pauses of up to 5 min, and at once on request', async () => {
    const { pool, made } = start()
    pool.setSavedTvs([target('a', 21)])
    const { connect, report } = made[0]!
    connect.mockImplementation(async () => {
      const failure = new Error('TV is not reachable')
      report('checking')
      report('off', failure)
      throw failure
    })
    report('off')
    await vi.advanceTimersByTimeAsync(10_000)
    expect(connect).toHaveBeenCalledTimes(2)
    pool.connectOfflineTvs()
    await vi.advanceTimersByTimeAsync(0)
    expect(connect).toHaveBeenCalledTimes(3)
    expect(pool.diagnostics()[0]).toMatchObject({ retryingInMs: 10_000, lastError: 'TV is not reachable' })

    for (const [index, seconds] of [10, 20, 40, 80, 160, 300, 300].entries()) {
      await vi.advanceTimersByTimeAsync(seconds * 1000 - 1)
      expect(connect).toHaveBeenCalledTimes(3 + index)
      await vi.advanceTimersByTimeAsync(1)
      expect(connect).toHaveBeenCalledTimes(4 + index)
    }
  })

  test('connectOfflineTvs connects only disconnected TVs', async () => {
    const { pool, made } = start()
    pool.setSavedTvs([target('a', 21), target('b', 22), target('c', 23)])
    made[0]!.report('waiting')
    made[1]!.report('ready')
    made[2]!.report('off')
    pool.connectOfflineTvs()
    expect(made.map(({ connect }) => connect.mock.calls.length)).toEqual([1, 1, 2])
  })

  test('when the computer wakes up, no attempt is wasted before its network is ready', async () => {
    const { pool, made } = start()
    pool.setSavedTvs([target('a', 21)])
    made[0]!.report('off')
    pool.reconnectAfterSleep()
    pool.connectOfflineTvs()
    expect(made[0]!.connect).toHaveBeenCalledTimes(1)
    await vi.advanceTimersByTimeAsync(2500)
    expect(made[0]!.connect).toHaveBeenCalledTimes(2)
  })

  test('the pool has exactly the saved TVs, and connects a TV again when its address has changed', async () => {
    const { pool, pushed, made } = start()
    pool.setSavedTvs([target('a', 21), target('b', 22), { ip: '' }])
    pool.setSavedTvs([{ ...target('b', 22), name: 'New name' }])
    pool.setSavedTvs([target('b', 24)])
    expect(pool.status()).toEqual([{ tvKey: 'b', state: 'disconnected' }])
    expect(made.map(({ connect }) => connect.mock.calls.map(([{ ip }]) => ip.slice(-2)))).toEqual([
      ['21'],
      ['22', '24'],
    ])
    made[0]!.report('ready')
    made[0]!.report('off')
    await vi.advanceTimersByTimeAsync(MINUTE)
    expect(pushed.filter(([name]) => name === 'walls.onTvState')).toEqual([
      ['walls.onTvState', { tvKey: 'a', state: 'removed' }],
    ])

    pool.setSavedTvs([])
    pushed.length = 0
    await vi.advanceTimersByTimeAsync(MINUTE)
    expect(pushed).toEqual([])
  })

  test('an attempt that fails after a newer one has succeeded doesn’t count', async () => {
    const { pool, made } = start()
    pool.setSavedTvs([target('a', 21)])
    const { connect, report } = made[0]!
    connect.mockImplementationOnce(() => {
      report('checking')
      return new Promise((_, reject) => setTimeout(reject, 5000, new Error('Not connected to TV')))
    })
    pool.connectOfflineTvs()
    pool.reconnectAfterSleep()
    await vi.advanceTimersByTimeAsync(3000)
    report('ready')
    await vi.advanceTimersByTimeAsync(5000)
    expect(pool.status()[0]?.state).toBe('authorized')
  })

  test('a TV that was saved twice keeps one connection when one of its records is removed', () => {
    const { pool, made } = start()
    const [tv, double] = [target('a', 21), target('manual:192.168.77.21', 21)]
    pool.setSavedTvs([double, tv])
    const endings = made.map((connection) => vi.spyOn(connection, 'disconnectForGood'))
    pool.setSavedTvs([tv])
    expect(endings.map(({ mock }) => mock.calls.length)).toEqual([1, 0])
  })

  test('a report counts how long a TV was connected', async () => {
    const { pool, made } = start()
    pool.setSavedTvs([target('a', 21)])
    const { report } = made[0]!
    report('ready')
    await vi.advanceTimersByTimeAsync(30_000)
    report('off')
    await vi.advanceTimersByTimeAsync(5000)
    report('ready')
    await vi.advanceTimersByTimeAsync(60_000)
    expect(pool.diagnostics()).toEqual([
      {
        tvKey: 'a',
        name: 'a',
        ip: '192.168.77.21',
        model: null,
        state: 'authorized',
        orientation: null,
        connects: 2,
        drops: 1,
        connectedForMs: 60_000,
        totalConnectedMs: 90_000,
        trackedForMs: 95_000,
        lastDropAt: '1970-01-01T00:00:30.000Z',
        retryingInMs: null,
        lastError: null,
      },
    ])
  })
})
