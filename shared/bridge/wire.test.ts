import { describe, expect, it } from 'vitest'
import { decodeFrame, encodeMessage } from './wire'
import type { Message } from './wire'

describe('frames between page and host', () => {
  const messages: Record<string, Message> = {
    'plain data': ['ask', 1, 'settings.get', [{ name: 'Wohnzimmer ✨', list: [1, null, false] }]],
    'an argument left out in the middle': ['ask', 2, 'tvConnection.connect', [undefined, 'token']],
    'bytes among arguments': ['ask', 4, 'file.writeTempFromBytes', ['a.jpg', new Uint8Array([0, 255, 7])]],
    'bytes deep in a record': [
      'push',
      'x.onY',
      [
        {
          list: [undefined, { first: new Uint8Array([1]), none: new Uint8Array(0) }, new Uint8Array([2, 3])],
        },
      ],
    ],
  }

  it.each(Object.entries(messages))('carry %s', (_name, message) => {
    expect(decodeFrame(encodeMessage(message))).toEqual(message)
  })

  it('are read from the middle of a larger buffer, because sockets deliver them so', () => {
    const frame = encodeMessage(['answer', 1, new Uint8Array([9, 8, 7])]) as Uint8Array
    const buffer = new Uint8Array(frame.length + 5)
    buffer.set(frame, 5)
    expect(decodeFrame(buffer.subarray(5))).toEqual(['answer', 1, new Uint8Array([9, 8, 7])])
  })

  it("cannot change an object's prototype", () => {
    const head = JSON.stringify({ message: [{}], gaps: [[0, '__proto__', 'polluted']], bytes: [] })
    const frame = new Uint8Array(4 + head.length)
    new DataView(frame.buffer).setUint32(0, head.length)
    frame.set(new TextEncoder().encode(head), 4)
    expect(() => decodeFrame(frame)).toThrow('does not have')
  })
})
