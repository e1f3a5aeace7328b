import { Writable } from 'node:stream'
import { expect, test, vi } from 'vitest'
import { eventually } from '../script/eventually'
import { guardAgainstBrokenOutputPipe } from './brokenOutputGuard'

test('output to a closed terminal is dropped, and the callbacks of `write` are still called', async () => {
  const taken: string[] = []
  const stream = new Writable({
    write(chunk: Buffer, _encoding, done) {
      taken.push(chunk.toString())
      done(Object.assign(new Error('write EPIPE'), { code: 'EPIPE' }))
    },
  }) as unknown as NodeJS.WriteStream
  guardAgainstBrokenOutputPipe(stream)
  stream.write('first')
  await eventually(() => expect(stream.destroyed).toBe(true))

  const later = vi.fn()
  expect(stream.write('second', later)).toBe(true)
  expect(later).not.toHaveBeenCalled()
  await eventually(() => expect(later).toHaveBeenCalledOnce())
  expect(taken).toEqual(['first'])
})
