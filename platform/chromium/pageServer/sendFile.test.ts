/*
 * Runs `sendFile` behind a real HTTP server on the loopback address and checks what `fetch` gets
 * back. One temporary file of ten bytes serves all tests, and the address of a request decides
 * which `Shrink` goes along with it, if any. The counter and the two flags are shared between
 * these functions and the tests, and they are never reset.
 */
import { mkdtempSync, utimesSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { eventually } from '../../../script/eventually'
import type { Shrink } from '../../desktop'
import { sendFile } from './sendFile'

const path = join(mkdtempSync(join(tmpdir(), 'file-answer-')), 'wall.jpg')
let server: Server
const ask = (headers: Record<string, string> = {}, address = '/', signal?: AbortSignal) =>
  fetch(`http://127.0.0.1:${(server.address() as AddressInfo).port}${address}`, { headers, signal })
let copiesMade = 0
const shrink = async () => {
  copiesMade += 1
  return { type: 'image/webp', bytes: Buffer.from('0') }
}
let hasBegun = false
let hasEnded = false
/**
 * Holds the request open until `isWanted` returns false. `hasEnded` can therefore only become true
 * if the closed connection is noticed through that callback.
 */
const shrinkUntilUnwanted: Shrink = async (isWanted) => {
  hasBegun = true
  await eventually(() => expect(isWanted()).toBe(false))
  hasEnded = true
  return null
}

beforeAll(async () => {
  writeFileSync(path, '0123456789')
  server = createServer((request, response) => {
    const shrinks: Record<string, Shrink> = { '/small': shrink, '/slow': shrinkUntilUnwanted }
    // The address `/` finds no entry, so `sendFile` gets no `shrink` and sends the file itself.
    const answer = sendFile(path, request, response, {}, shrinks[request.url!])
    answer.catch(() => response.writeHead(403).end())
  })
  // With port 0 the system picks a free port. `ask` reads it from the server, so nothing may be
  // asked before this has settled.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
})
afterAll(() => server.close())

describe('a file', () => {
  // The bytes stand at positions 0 to 9: `bytes=-3` starts at 10 - 3 = 7, and an end of 99 is cut
  // to 9. Two ranges don't fit the pattern of `readRange`, so they get the whole file.
  it.each([
    [undefined, 200, '0123456789', null],
    ['bytes=2-4', 206, '234', 'bytes 2-4/10'],
    ['bytes=7-', 206, '789', 'bytes 7-9/10'],
    ['bytes=-3', 206, '789', 'bytes 7-9/10'],
    ['bytes=8-99', 206, '89', 'bytes 8-9/10'],
    ['bytes=10-', 416, '', 'bytes */10'],
    ['bytes=0-1,4-5', 200, '0123456789', null],
  ])('is answered for the range %s with status %i', async (range, status, text, contentRange) => {
    const answer = await ask(range ? { range } : {})
    expect([answer.status, await answer.text()]).toEqual([status, text])
    expect(answer.headers.get('content-range')).toBe(contentRange)
    expect(answer.headers.get('content-type')).toBe('image/jpeg')
  })

  it('is sent again only after it has changed', async () => {
    const validator = (await ask()).headers.get('etag')!
    expect((await ask({ 'if-none-match': validator })).status).toBe(304)
    // The size stays at 10 bytes, so the new validator comes from the date alone.
    utimesSync(path, new Date(), new Date(Date.now() + 5000))
    expect((await ask({ 'if-none-match': validator })).status).toBe(200)
  })

  it('is sent as a small copy, which isn’t made again while the browser has it in its cache', async () => {
    const answer = await ask({}, '/small')
    expect([answer.headers.get('content-type'), await answer.text()]).toEqual(['image/webp', '0'])
    // The validator describes the original file, so it is compared before `shrink` is called, and
    // the counter stays at 1.
    expect((await ask({ 'if-none-match': answer.headers.get('etag')! }, '/small')).status).toBe(304)
    expect(copiesMade).toBe(1)
  })

  it('needs no small copy any more when the browser has cancelled the request', async () => {
    const cancelling = new AbortController()
    const answer = ask({}, '/slow', cancelling.signal)
    // If it were cancelled sooner, the request might never reach `shrink`, and `hasEnded` would
    // stay false.
    await eventually(() => expect(hasBegun).toBe(true))
    cancelling.abort()
    await expect(answer).rejects.toThrow()
    await eventually(() => expect(hasEnded).toBe(true))
  })
})
