/*
 * Checks that `reachWebsitesLikeBrowsers` lets fetch accept certificates known only to the system,
 * and that it survives a slow first connection. Both tests use servers on this computer and put
 * substitutes into shared modules, `tls` in the first and `dns` in the second, before they call
 * the function.
 */
import { spawn } from 'node:child_process'
import dns from 'node:dns'
import { once } from 'node:events'
import { createServer } from 'node:https'
import { connect, type AddressInfo } from 'node:net'
import tls from 'node:tls'
import { expect, onTestFinished, test, vi } from 'vitest'
import { eventually } from '../../script/eventually'
import { selfSignedCertificate } from '../../simulators/tv/certificate'
import { reachWebsitesLikeBrowsers } from './websites'

test('websites can be reached through a virus scanner whose certificate only the system knows', async () => {
  const { key, cert } = selfSignedCertificate('localhost')
  const server = createServer({ key, cert }, (_request, response) => response.end('art'))
  await new Promise<void>((resolve) => server.listen(0, resolve))
  onTestFinished(() => void server.close())
  const load = () => fetch(`https://localhost:${(server.address() as AddressInfo).port}`)
  // The self-signed certificate must be refused at first. Otherwise, the success below would prove
  // nothing.
  await expect(load()).rejects.toThrow()

  // Older versions of Node.js lack these functions, and no test may change the system's certificates.
  const { createSecureContext } = tls
  // These substitutes act as a system store that holds only the test's certificate. Setting the
  // default certificates wraps `createSecureContext`, so only contexts created afterwards trust
  // the new list.
  Object.assign(tls, {
    getCACertificates: (from: string) => (from === 'system' ? [cert] : tls.rootCertificates),
    setDefaultCACertificates: (ca: string[]) =>
      (tls.createSecureContext = (options) => createSecureContext({ ...options, ca })),
  })
  reachWebsitesLikeBrowsers()
  const answers = await Promise.all([load(), load()])
  expect(await Promise.all(answers.map((answer) => answer.text()))).toEqual(['art', 'art'])
})

// Other systems refuse connections to a busy program instead of ignoring their first packet.
test.runIf(process.platform === 'linux')(
  'a home without IPv6 reaches a website although the first packet of the connection is lost',
  async () => {
    const program = `require('http').createServer((_, answer) => answer.end('art'))
      .listen({ port: 0, host: '127.0.0.1', backlog: 1 }, function () { console.log(this.address().port) })`
    const website = spawn(process.execPath, ['-e', program], { stdio: ['ignore', 'pipe', 'inherit'] })
    onTestFinished(() => void website.kill('SIGKILL'))
    // The program prints its port once it listens, so this line also waits until it is ready.
    // `Number` ignores the line break at the end.
    const port = Number(await once(website.stdout, 'data'))
    const addresses = [
      { address: '127.0.0.1', family: 4 },
      { address: '::1', family: 6 },
    ]
    const lookUp = (_host: string, _options: object, done: (error: null, found: object) => void) =>
      done(null, addresses)
    vi.spyOn(dns, 'lookup').mockImplementation(lookUp as never)

    reachWebsitesLikeBrowsers()
    await eventually(async () => {
      website.kill('SIGSTOP')
      // These connections wait for the stopped program, so the system ignores further ones.
      const waiting = [1, 2, 3].map(() => connect(port, '127.0.0.1').on('error', () => {}))
      // Linux completes connections for a stopped program until its queue is full. A backlog of 1
      // admits two, so the third stays unconnected and isn't awaited.
      await Promise.all(waiting.slice(0, 2).map((socket) => once(socket, 'connect')))
      // The program runs again after 400 ms, but Linux repeats a lost first packet only after
      // about a second. An attempt that is given up before then fails.
      setTimeout(() => website.kill('SIGCONT'), 400)
      // The waiting sockets are destroyed after a failure too, so that they don't fill the queue
      // in another attempt.
      const answer = await fetch(`http://localhost:${port}`).finally(() =>
        waiting.forEach((socket) => socket.destroy()),
      )
      expect(await answer.text()).toBe('art')
    })
  },
)
