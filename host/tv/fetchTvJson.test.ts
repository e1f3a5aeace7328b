import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Readable } from 'node:stream'
import { expect, onTestFinished, test } from 'vitest'
import type { Lan } from '../../platform/lan'
import { fetchTvJson } from './fetchTvJson'

test.each([
  {
    answers: 'a body',
    by: (tv: ServerResponse) => tv.end('{"a":1}'),
    outcome: { status: 200, data: { a: 1 } },
  },
  { answers: 'nothing', by: (tv: ServerResponse) => tv.end(), outcome: { status: 200, data: null } },
  { answers: 'not found', by: (tv: ServerResponse) => tv.writeHead(404).end(), outcome: 'HTTP 404' },
  {
    answers: 'a redirect',
    by: (tv: ServerResponse) => tv.writeHead(302, { location: '/' }).end(),
    outcome: 'HTTP 302',
  },
  {
    answers: 'an error page',
    by: (tv: ServerResponse) => tv.writeHead(500).end('<html>'),
    outcome: /^Invalid JSON response: /,
  },
  {
    answers: 'an endless body',
    by: (tv: ServerResponse) => Readable.from(endless()).pipe(tv),
    outcome: "The TV's answer is too long",
  },
  { answers: 'half a body', by: (tv: ServerResponse) => tv.write('{"a"'), outcome: 'Timeout' },
])('fetchTvJson when the TV answers: $answers', async ({ by, outcome }) => {
  const tv = createServer((_request, response) => void by(response)).listen(0, '127.0.0.1')
  await once(tv, 'listening')
  onTestFinished(() => tv.closeAllConnections())
  onTestFinished(() => void tv.close())
  const { port } = tv.address() as AddressInfo
  const lan = { tcp: () => ({ host: '127.0.0.1', port }) } as unknown as Lan
  const timeoutMs = outcome === 'Timeout' ? 50 : 5000
  const answer = fetchTvJson(lan, '192.168.77.21', '/api/v2/', { timeoutMs })
  if (typeof outcome === 'string' || outcome instanceof RegExp) await expect(answer).rejects.toThrow(outcome)
  else expect(await answer).toMatchObject(outcome)
})

function* endless() {
  for (;;) yield Buffer.alloc(1024 * 1024, ' ')
}
