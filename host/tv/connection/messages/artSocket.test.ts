import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { ArtSocket } from './artSocket'
import { defaultTimeLimits as limits } from '../../timeLimits'

beforeEach(() => {
  vi.useFakeTimers()
})

afterEach(() => {
  vi.useRealTimers()
})

/** Simulates a TV that answers the first ping and then says nothing more. */
function fallSilent() {
  const wire = Object.assign(new EventEmitter(), {
    readyState: WebSocket.OPEN,
    bufferedAmount: 0,
    ping: vi.fn(),
    terminate: vi.fn(),
  })
  const receiver = { opened() {}, isRightTv: async () => true, received() {}, closed() {} }
  new ArtSocket(wire as unknown as WebSocket, { ip: '192.168.77.21' }, receiver, { limits })
  wire.emit('open')
  wire.emit('pong')
  return wire
}

test('the socket of a silent TV is closed after 15 to 20 s', () => {
  const wire = fallSilent()
  vi.advanceTimersByTime(15_000)
  expect(wire.terminate).not.toHaveBeenCalled()
  vi.advanceTimersByTime(5000)
  expect(wire.terminate).toHaveBeenCalledOnce()
})

test('a TV stays connected if Orvella itself was too busy to read its answers', () => {
  const wire = fallSilent()
  vi.setSystemTime(Date.now() + 60_000)
  vi.advanceTimersByTime(5000)
  expect(wire.terminate).not.toHaveBeenCalled()
})

test('while a picture is on its way, the socket stays open for as long as an upload may take', () => {
  const wire = fallSilent()
  wire.bufferedAmount = 5_000_000
  vi.advanceTimersByTime(40_000)
  wire.bufferedAmount = 0
  vi.advanceTimersByTime(15_000)
  expect(wire.terminate).not.toHaveBeenCalled()

  wire.bufferedAmount = 5_000_000
  vi.advanceTimersByTime(60_000)
  expect(wire.terminate).toHaveBeenCalled()
})
