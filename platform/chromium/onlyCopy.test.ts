import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { Server } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, describe, expect, it } from 'vitest'
import { beOnlyCopy, readLaunch } from './onlyCopy'

const servers: Server[] = []
afterEach(() => servers.splice(0).forEach((server) => server.close()))

function listener(answer?: (message: string) => number) {
  return (port: number) =>
    new Promise<void>((resolve, reject) => {
      const server = createServer((request, response) => {
        let message = ''
        request.on('data', (part: Buffer) => (message += part.toString()))
        request.on('end', () => response.writeHead(answer?.(message) ?? 404).end())
      })
      server.on('error', reject)
      server.listen(port, '127.0.0.1', () => {
        servers.push(server)
        resolve()
      })
    })
}

const newFolder = () => mkdtempSync(join(tmpdir(), 'only-copy-'))
const portOf = (folder: string) => Number(readFileSync(join(folder, 'port'), 'utf8'))

describe('the only copy', () => {
  it('keeps its port from start to start, below those that systems lend', async () => {
    const folder = newFolder()
    await beOnlyCopy(folder, [], listener())
    const port = portOf(folder)
    expect(port).toBeGreaterThanOrEqual(20_000)
    expect(port).toBeLessThanOrEqual(32_000)
    servers.splice(0).forEach((server) => server.close())
    // What a killed copy left behind keeps nobody out.
    expect((await beOnlyCopy(folder, [], listener())).isOnly).toBe(true)
    expect(portOf(folder)).toBe(port)
  })

  it('is one also when two start at the same moment', async () => {
    const folder = newFolder()
    const answers = async () => {
      let key = ''
      const copy = await beOnlyCopy(
        folder,
        ['--me'],
        listener((message) => (readLaunch(message, key) ? 200 : 403)),
      )
      key = copy.key
      return copy.isOnly
    }
    expect((await Promise.all([answers(), answers()])).sort()).toEqual([false, true])
  })

  it.each([404, 200])(
    'moves on when a program that answers everything with %i holds the port',
    async (answer) => {
      const folder = newFolder()
      const taken = 20_000 + Math.floor(Math.random() * 12_000)
      await listener(() => answer)(taken)
      writeFileSync(join(folder, 'port'), String(taken))
      // It ended long ago, without a chance to take this back.
      writeFileSync(join(folder, 'running.json'), JSON.stringify({ port: taken, pid: 2 ** 30, key: 'old' }))
      expect((await beOnlyCopy(folder, [], listener(), 100)).isOnly).toBe(true)
      expect(portOf(folder)).not.toBe(taken)
    },
  )

  it('names the folder in which it may not write', async () => {
    const folder = newFolder()
    mkdirSync(join(folder, 'port.new'))
    await expect(beOnlyCopy(folder, [], listener())).rejects.toThrow(`can't write to its folder ${folder}`)
  })
})
