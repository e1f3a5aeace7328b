/*
 * Serves a small built page over a real HTTP port, then changes its folder on disk to check that
 * answers still come from memory.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createBuiltPageSource } from './createBuiltPageSource'

test('a running copy keeps its page when a newer one is built', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'page-'))
  mkdirSync(join(folder, 'assets'))
  writeFileSync(join(folder, 'index.html'), 'old page')
  writeFileSync(join(folder, 'assets', 'screen.js'), 'old screen')
  const page = createBuiltPageSource(folder)
  const server = createServer((request, response) => void page.serve(request, response))
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  const load = (path: string) => fetch(`http://127.0.0.1:${port}${path}`)
  // Waits until both files have been read. `createBuiltPageSource` only starts the reads, so
  // deleting the script earlier could make its read fail.
  await Promise.all([page.html('/'), load('/assets/screen.js')])

  rmSync(join(folder, 'assets', 'screen.js'))
  writeFileSync(join(folder, 'index.html'), 'new page')
  expect(await page.html('/')).toBe('old page')
  const answer = await load('/assets/screen.js')
  expect(answer.headers.get('content-type')).toContain('javascript')
  expect(await answer.text()).toBe('old screen')
  // The asset names are listed once, when the source is created, and a path outside that list gets
  // a 404.
  expect((await load('/assets/missing.js')).status).toBe(404)
})
