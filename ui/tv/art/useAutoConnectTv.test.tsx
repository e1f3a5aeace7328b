// @vitest-environment jsdom
import { act, cleanup, renderHook } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { createFakeBridge } from '../../../shared/bridge/fake'
import type { TvAuthorizationPrompt, TvConnectionState, TvConnectResult } from '../../../shared/bridge/tv'
import { codedError } from '../../../shared/errorCodes'
import { appStore } from '../../appStore'
import { installTestBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'
import { useTvMemoizedByKeyAndIp } from '../useTvMemoizedByKeyAndIp'
import { useAutoConnectTv } from './useAutoConnectTv'

const salon: WindowTv = { ip: '10.0.0.1', deviceKey: 'salon' }
const hall: WindowTv = { ip: '10.0.0.2', deviceKey: 'hall' }

/**
 * Calls the hook for the TV "salon", as the screen of this TV does. The host isn't connected to "salon" yet, but to
 * another TV, "hall".
 */
async function open({ isSaved = true, wakesTv = true, prompt = null as TvAuthorizationPrompt | null } = {}) {
  // Requests stay pending until a test settles them, so a test can look at the state in the middle
  // of an attempt.
  const waiting: { resolve(result: TvConnectResult): void; reject(error: Error): void }[] = []
  const fake = createFakeBridge({
    tvConnection: {
      connect: () => new Promise((resolve, reject) => waiting.push({ resolve, reject })),
      getAuthorizationPrompt: () => prompt,
    },
    walls: {
      getStatus: () => [
        { tvKey: 'salon', state: 'disconnected', orientation: null },
        { tvKey: 'hall', state: 'authorized', orientation: null },
      ],
    },
  })
  installTestBridge(fake.bridge)
  // A new object with the same key and address must not count as another TV. The renaming in the
  // first test depends on this.
  const { result, rerender } = renderHook(
    ({ tv }) => useAutoConnectTv(useTvMemoizedByKeyAndIp(tv), { isSaved, wakesTv }),
    {
      initialProps: { tv: salon },
    },
  )
  // Lets the effects and the fake host's first answers settle before a test looks at the result.
  await act(async () => {})
  return {
    ...fake,
    // A function, because `result.current` is replaced on each render and a stored value would go
    // stale.
    connection: () => result.current,
    show: (tv: WindowTv) => act(async () => rerender({ tv })),
    tell: (state: TvConnectionState) => act(() => fake.fire('walls.onTvState', { tvKey: 'salon', state })),
    // Rejects the oldest pending request and removes it, so repeated calls fail the attempts in
    // the order they were made. At least one request must be pending.
    fail: (error = new Error('Asleep')) => act(async () => waiting.shift()!.reject(error)),
  }
}

afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('opening a screen makes its TV the connected one with a single request', async () => {
  const { connection, show, tell, callsTo } = await open()
  const connects = () => callsTo('tvConnection.connect')
  // The exact list proves that opening made one request, marked as automatic and allowed to wake
  // the TV.
  expect(connects()).toEqual([[salon, { byItself: true, wakes: true }]])
  expect(connection()).toMatchObject({ availability: 'connecting', isUsable: false })

  tell('authorized')
  expect(connection()).toMatchObject({ availability: 'ready', isUsable: true })
  tell('disconnected')
  // Neither losing the connection nor a new name starts another request. Only a changed address
  // does so below.
  await show({ ...salon, customName: 'Living room' })
  expect(connects()).toHaveLength(1)

  // The TV gets a new address. The hook connects it again, but must not wake it.
  await show({ ...salon, ip: '10.0.0.9' })
  expect(connects()[1]).toMatchObject([{ ip: '10.0.0.9' }, { byItself: true, wakes: false }])
  await show(hall)
  // The fake host reports "hall" as authorized from the start, so its screen is usable without a
  // further state.
  expect(connection().isUsable).toBe(true)
})

test('a TV that is off counts as connecting between the attempts, and afterwards the user can try again', async () => {
  const { connection, tell, fail, callsTo } = await open()
  tell('connecting')
  // An error state alone doesn't end the attempt, because the request is still pending. Only its
  // rejection further down makes the TV available for another try.
  tell('error')
  expect(connection().availability).toBe('connecting')
  tell('awaiting_authorization')
  expect(connection().availability).toBe('awaiting')
  tell('error')
  await fail()
  expect(connection().availability).toBe('none')

  act(() => void connection().connect())
  expect(connection().availability).toBe('connecting')
  // A request by the user carries no options, which tells it apart from the automatic one.
  expect(callsTo('tvConnection.connect')[1]).toEqual([salon, undefined])
})

test('while Orvella by itself looks for a TV that is off, the user can wake it', async () => {
  // Has to come before the hook is rendered, so that its timers are the fake ones.
  vi.useFakeTimers()
  const { connection, tell, fail } = await open({ wakesTv: false })
  tell('pre-check')
  expect(connection().availability).toBe('connecting')
  // The automatic search shows as connecting at first. After three seconds it gives way to "none",
  // although the request is still pending.
  await act(() => vi.advanceTimersByTimeAsync(3000))
  expect(connection().availability).toBe('none')

  act(() => void connection().connect())
  // This rejects the automatic request, which is the older one. The user's own request is still
  // pending, so the state stays "connecting" until the second failure.
  await fail()
  expect(connection().availability).toBe('connecting')
  await fail()
  // With no attempt by the user left, a further automatic check shows "none" at once, without
  // another three seconds.
  tell('pre-check')
  expect(connection().availability).toBe('none')
})

test('a TV that is not saved any more is not connected', async () => {
  const told = vi.spyOn(toast, 'error').mockReturnValue('')
  const { connection, callsTo } = await open({ isSaved: false })
  // Neither the opening of the screen nor this click may reach the host. The click only shows the
  // message.
  await connection().connect()
  expect(told).toHaveBeenCalledWith('This TV is not available to connect right now.')
  expect(callsTo('tvConnection.connect')).toEqual([])
})

test.each([
  { about: 'the TV is on', isTold: true },
  { about: 'a prompt already says why', prompt: { phase: 'authorization_rejected' }, isTold: false },
  { about: 'the user has removed the TV meanwhile', isRemoved: true, isTold: false },
])('a click on "Connect" fails: $about', async ({ prompt, isRemoved, isTold }) => {
  const told = vi.spyOn(toast, 'error').mockReturnValue('')
  const { setSelectedTVs } = appStore.getActions().tvManagement
  setSelectedTVs([{ ...salon, customName: 'Salon' }])
  // The store is shared between tests, so the list is emptied even if an expectation fails.
  onTestFinished(() => setSelectedTVs([]))
  const { connection, fail } = await open({ prompt: prompt as TvAuthorizationPrompt })
  const notReady = codedError('NOT_CONNECTED', 'Not connected to TV')
  // The first failure belongs to the automatic attempt, which must not show a message.
  await fail(notReady)
  expect(told).not.toHaveBeenCalled()

  act(() => void connection().connect())
  // The removal has to fall between the click and the failure, because the case is about a TV that
  // disappears while its request is pending.
  if (isRemoved) setSelectedTVs([])
  await fail(notReady)
  const message = "Couldn't connect to Salon. Make sure the TV is on and try again."
  // Compares the full list of calls, so a second message would fail too. The name "Salon" is set
  // only in the saved list, as the TV passed to the hook has no custom name.
  expect(told.mock.calls).toEqual(isTold ? [[message]] : [])
})
