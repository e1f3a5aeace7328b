/*
 * Puts the loopback restriction on this process and then tries it through fetch, `node:http`, a
 * WebSocket and a bare socket. Nothing here removes the restriction, so code that runs later in
 * the same process is bound by it too.
 */
import { createServer, get } from 'node:http'
import { connect, type AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { allowOnlyLoopbackTcpConnections } from './loopbackOnly'

test('after allowOnlyLoopbackTcpConnections, connections to this computer still work, and all others fail', async () => {
  allowOnlyLoopbackTcpConnections()
  const server = createServer((_request, response) => response.end('here'))
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  for (const host of ['127.0.0.1', 'localhost']) {
    expect(await (await fetch(`http://${host}:${port}`)).text()).toBe('here')
  }

  const refusal = expect.stringContaining('is not on this machine') as string
  // These hosts are reserved for tests and examples. So even if the test fails, no real server gets a request.
  for (const address of ['http://192.0.2.1/', 'https://pictures.invalid/', 'http://127.0.0.1.invalid/']) {
    // fetch hides the socket's error in `cause`. The last address begins like a loopback address,
    // so it passes only if the whole host name is compared.
    await expect(fetch(address)).rejects.toMatchObject({ cause: { message: refusal } })
  }
  const others = [get('http://192.0.2.1/'), new WebSocket('wss://192.0.2.1/'), connect(80, '192.0.2.1')]
  const errors = others.map((other) => new Promise((resolve) => other.on('error', resolve)))
  for (const error of await Promise.all(errors)) expect(error).toMatchObject({ message: refusal })
  server.close()
})
