import { describe, expect, it, vi } from 'vitest'
import { createBridgeClient } from './client'
import { PageConnection } from './pageConnection'
import { rewordAutomationOrSignInError } from './failures'
import { createFakeBridge } from './fake'
import { decodeFrame, encodeMessage, errorMessageWithRequestName } from './wire'
import type { Frame, Message } from './wire'

const values = {
  flags: { onboardingComplete: true },
  isMAS: false,
  isWindowsStore: false,
  isStoreBuild: false,
}

function openTestClient() {
  const sent: Message[] = []
  let receive: (frame: Frame) => void = () => {}
  let close: () => void = () => {}
  const connection = new PageConnection({
    send: (frame) => void sent.push(decodeFrame(frame)),
    onFrame: (listener) => void (receive = listener),
    onClosed: (listener) => void (close = listener),
    askBlocking: (text) => JSON.stringify([{ ok: true, asked: JSON.parse(text) as unknown }]),
  })
  return {
    bridge: createBridgeClient(connection, values),
    sent,
    hostSends: (message: Message) => receive(encodeMessage(message)),
    close: () => close(),
  }
}

describe('the page’s client', () => {
  it('matches answers and failures to their requests in any order', async () => {
    const { bridge, sent, hostSends } = openTestClient()
    const first = bridge.scheduler.runNow('a')
    const second = bridge.settings.get()
    expect(sent).toEqual([
      ['ask', 1, 'scheduler.runNow', ['a']],
      ['ask', 2, 'settings.get', []],
    ])
    hostSends(['failure', 2, 'gone'])
    hostSends(['answer', 1, []])
    await expect(second).rejects.toThrow(/^gone$/)
    await expect(first).resolves.toEqual([])
  })

  it('rejects open and later requests once the host has stopped', async () => {
    const { bridge, close } = openTestClient()
    const waiting = bridge.settings.get()
    close()
    await expect(waiting).rejects.toThrow("remote method 'settings.get': Error: Orvella has stopped")
    await expect(bridge.settings.get()).rejects.toThrow('Orvella has stopped')
  })

  it('returns the answers to blocking requests synchronously', () => {
    expect(openTestClient().bridge.auth.readSavedSession()).toEqual({
      ok: true,
      asked: ['auth.readSavedSession', []],
    })
  })

  it('calls each listener with the arguments of its kind of event until it is removed', () => {
    const { bridge, hostSends } = openTestClient()
    const heard = vi.fn()
    const removeOne = bridge.tvTracking.onChange(heard)
    bridge.tvTracking.onChange(heard)
    hostSends(['push', 'tvTracking.onChange', [{ updatedAt: 1 }]])
    removeOne()
    hostSends(['push', 'tvTracking.onChange', [{ updatedAt: 2 }]])
    expect(heard.mock.calls).toEqual([[{ updatedAt: 1 }], [{ updatedAt: 1 }], [{ updatedAt: 2 }]])

    const raw = vi.fn()
    const removeRaw = bridge.tvConnection.onConnectionChange(raw)
    expect(bridge.tvDiscovery.onScanProgress(raw)).toBeUndefined()
    hostSends(['push', 'tvConnection.onConnectionChange', ['state']])
    hostSends(['push', 'tvDiscovery.onScanProgress', ['progress']])
    removeRaw()
    hostSends(['push', 'tvConnection.onConnectionChange', ['late']])
    expect(raw.mock.calls.map((call) => call.slice(1))).toEqual([['state'], ['progress']])
  })

  it('delivers a sign-in result that arrived before the page listened, and later ones', async () => {
    const { bridge, sent, hostSends } = openTestClient()
    const heard = vi.fn()
    bridge.auth.onOAuthCallback(heard)
    expect(sent).toEqual([['ask', 1, 'auth.pendingCallback', []]])
    hostSends(['answer', 1, 'early'])
    await Promise.resolve()
    hostSends(['push', 'auth.onOAuthCallback', ['later']])
    bridge.auth.removeOAuthListener()
    hostSends(['push', 'auth.onOAuthCallback', ['unheard']])
    expect(heard.mock.calls).toEqual([['early'], ['later']])
    expect(sent.slice(1)).toEqual(Array(2).fill(['tell', 'auth.callbackTaken', []]))
  })

  it('leaves a sign-in result with the host if its listener was removed, and never delivers it twice', async () => {
    const { bridge, sent, hostSends } = openTestClient()
    const heard = vi.fn()
    bridge.auth.onOAuthCallback(heard)()
    hostSends(['answer', 1, 'back'])
    await Promise.resolve()
    expect([heard.mock.calls.length, sent.length]).toEqual([0, 1])

    bridge.auth.onOAuthCallback(heard)
    hostSends(['push', 'auth.onOAuthCallback', ['back']])
    hostSends(['answer', 2, 'back'])
    await Promise.resolve()
    expect(heard.mock.calls).toEqual([['back']])
  })

  it('gives a waiting sign-in result only to the newest of two listeners that were added together', async () => {
    const { bridge, hostSends } = openTestClient()
    const [window, screen] = [vi.fn(), vi.fn()]
    bridge.auth.onOAuthCallback(window)
    bridge.auth.onOAuthCallback(screen)
    for (const id of [1, 2]) hostSends(['answer', id, 'early'])
    await Promise.resolve()
    expect([window.mock.calls, screen.mock.calls]).toEqual([[], [['early']]])
  })
})

describe('error messages for the user', () => {
  it.each([
    ['scheduler.runNow', 'Automation not found', 'Automation not found'],
    ['scheduler.runNow', '  Automation not found ', 'Automation not found'],
    ['scheduler.runNow', '', 'Something went wrong.'],
    ['scheduler.runNow', 'the tv is NOT reachable now', /^Your TV isn't reachable right now\./],
    ['scheduler.runNow', 'PUT /api/user-automations/5 failed (502)', /^Orvella's server can't be reached\./],
    ['auth.startOAuth', 'Authentication was canceled by the user', 'Sign-in was canceled.'],
    ['settings.get', 'Disk full', "Error invoking remote method 'settings.get': Error: Disk full"],
  ])('%s failing with "%s"', async (name, message, expected) => {
    const { bridge, hostSends } = openTestClient()
    const failing = {
      'scheduler.runNow': () => bridge.scheduler.runNow('a'),
      'auth.startOAuth': () => bridge.auth.startOAuth('google'),
      'settings.get': () => bridge.settings.get(),
    }[name]!()
    hostSends(['failure', 1, errorMessageWithRequestName(name, new Error(message))])
    const text = await failing.then(String, (error: Error) => error.message)
    expect(text).toEqual(typeof expected === 'string' ? expected : expect.stringMatching(expected))
  })
})

it('an error without a message gets a general message', () => {
  expect(rewordAutomationOrSignInError('scheduler.runNow', new Error(''))).toEqual(
    new Error('Something went wrong.'),
  )
})

describe('the fake for component tests', () => {
  it('returns the given answers, names requests without an answer, and fires events', async () => {
    const fake = createFakeBridge({ file: { deleteTemp: (path) => path === '/a' } })
    await expect(fake.bridge.file.deleteTemp('/a')).resolves.toBe(true)
    await expect(fake.bridge.file.selectImage()).rejects.toThrow('no answer for file.selectImage')
    expect(fake.callsTo('file.deleteTemp')).toEqual([['/a']])

    const heard = vi.fn()
    fake.bridge.menu.onLogOut(heard)
    fake.fire('menu.onLogOut')
    expect(heard).toHaveBeenCalledOnce()
  })
})
