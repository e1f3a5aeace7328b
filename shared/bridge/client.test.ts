import { describe, expect, it, vi } from 'vitest'
import { PageConnection, createBridgeClient } from './client'
import { event, lastingRawEvent, local, rawEvent, remover, request, synchronous, value } from './members'
import { decode, encode } from './wire'
import type { Frame, Message } from './wire'

const contract = {
  tv: {
    connect: request<(ip?: string, token?: string) => { ok: boolean }>(),
    read: synchronous<() => { ok: boolean }>(),
    onArt: event<[id: string]>(),
    onState: rawEvent<[state: string]>(),
    onFound: lastingRawEvent<[ip: string]>(),
    removeListeners: remover(),
  },
  isStore: value<boolean>(),
  pathOf: local<(name: string) => string>(),
}

function open() {
  const sent: Message[] = []
  let receive: (frame: Frame) => void = () => {}
  let close: () => void = () => {}
  const connection = new PageConnection({
    send: (frame) => void sent.push(decode(frame)),
    onFrame: (listener) => void (receive = listener),
    onClosed: (listener) => void (close = listener),
    askBlocking: (text) => JSON.stringify([{ ok: true, asked: JSON.parse(text) as unknown }]),
  })
  const bridge = createBridgeClient(contract, connection, { isStore: true, pathOf: () => '/a' })
  return { bridge, sent, hostSends: (message: Message) => receive(encode(message)), close: () => close() }
}

describe('the page’s client', () => {
  it('matches answers and failures to their requests in any order', async () => {
    const { bridge, sent, hostSends } = open()
    const first = bridge.tv.connect(undefined, 'token')
    const second = bridge.tv.connect()
    expect(sent).toEqual([
      ['ask', 1, 'tv.connect', [undefined, 'token']],
      ['ask', 2, 'tv.connect', []],
    ])
    hostSends(['failure', 2, 'gone'])
    hostSends(['answer', 1, { ok: true }])
    await expect(second).rejects.toThrow(/^gone$/)
    await expect(first).resolves.toEqual({ ok: true })
  })

  it('fails what waits and what comes later when the host has gone', async () => {
    const { bridge, close } = open()
    const waiting = bridge.tv.connect()
    close()
    await expect(waiting).rejects.toThrow("remote method 'tv.connect': Error: Orvella has stopped")
    await expect(bridge.tv.connect()).rejects.toThrow('Orvella has stopped')
  })

  it('gives each listener exactly what its kind promises', () => {
    const { bridge, hostSends } = open()
    const heard = vi.fn()
    const removeOne = bridge.tv.onArt(heard)
    bridge.tv.onArt(heard)
    hostSends(['push', 'tv.onArt', ['a']])
    removeOne()
    hostSends(['push', 'tv.onArt', ['b']])
    expect(heard.mock.calls).toEqual([['a'], ['a'], ['b']])

    const raw = vi.fn()
    const removeRaw = bridge.tv.onState(raw)
    expect(bridge.tv.onFound(raw)).toBeUndefined()
    hostSends(['push', 'tv.onState', ['connected']])
    hostSends(['push', 'tv.onFound', ['192.168.77.21']])
    expect(raw.mock.calls.map((call) => call.slice(1))).toEqual([['connected'], ['192.168.77.21']])

    removeRaw()
    bridge.tv.removeListeners()
    hostSends(['push', 'tv.onArt', ['c']])
    hostSends(['push', 'tv.onState', ['x']])
    expect(heard).toHaveBeenCalledTimes(3)
    expect(raw).toHaveBeenCalledTimes(2)
  })

  it('answers at once what blocks and what the page owns', () => {
    const { bridge } = open()
    expect(bridge.tv.read()).toEqual({ ok: true, asked: ['tv.read', []] })
    expect(bridge.isStore).toBe(true)
    expect(bridge.pathOf('x')).toBe('/a')
  })
})
