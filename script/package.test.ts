import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import sharp from 'sharp'
import { expect, it as itAnywhere, onTestFinished } from 'vitest'
import type { HostBridge } from '../shared/bridge'
import { startAccountServer } from '../simulators/account/accountServer'
import { startFeedServer } from '../simulators/feed/feedServer'
import { eventually } from './eventually'
import { launchBrowser } from './launchBrowser'
import { needsSharedLibraries, packageOrvella, start } from './package.mjs'

declare const hostBridge: HostBridge

// Orvella runs without a display only on Linux. On other systems, this test would open its window.
const it = itAnywhere.runIf(process.platform === 'linux')
const [now, next] = ['1.0.80', '1.0.100']

/** Packs a copy of Orvella with a higher version number, as an update for the feed. */
function packNextVersion(copy: string, folder: string): Buffer {
  cpSync(copy, join(folder, 'Orvella'), { recursive: true })
  const program = join(folder, 'Orvella', 'app', 'orvella.js')
  writeFileSync(program, readFileSync(program, 'utf8').replaceAll(now, next))
  return execFileSync('tar', ['-c', '-C', folder, 'Orvella'], { maxBuffer: 1024 ** 3 })
}

function killIfRunning(pid: number): void {
  try {
    process.kill(pid)
  } catch {
    // The process has ended already.
  }
}

it('a packaged copy can work on pictures, updates itself when its user agrees, and comes back with its data', async ({
  signal,
}) => {
  const folder = mkdtempSync(join(tmpdir(), 'packaged-'))
  const [account, feed] = await Promise.all([startAccountServer(), startFeedServer()])
  const data = join(folder, 'data')
  mkdirSync(data)
  writeFileSync(join(data, 'onboarding-complete'), '1')
  const running = join(data, 'running.json')
  onTestFinished(async () => {
    // Ends the new copy that the update has started.
    if (existsSync(running)) killIfRunning((JSON.parse(readFileSync(running, 'utf8')) as { pid: number }).pid)
    await Promise.all([account.close(), feed.close()])
    // Deleting fails as long as the new copy writes into its folders.
    await eventually(() => rmSync(folder, { recursive: true, force: true }))
  })

  const settings = { ORVELLA_UPDATE_FEED: feed.address, ORVELLA_UPDATE_KEY: feed.publicKey }
  const { program, args } = await packageOrvella(join(folder, 'Orvella'), settings)
  const files = {
    [`${process.platform}-${process.arch}`]: packNextVersion(join(folder, 'Orvella'), join(folder, 'next')),
  }
  feed.behaviour.release = { version: next, releaseNotes: 'Fewer clicks', files }

  // If building the copy has taken longer than the test's time limit, the code below must not run, because nothing
  // would end the processes that it starts.
  signal.throwIfAborted()
  const { DISPLAY: _, WAYLAND_DISPLAY: __, ...env } = process.env
  const ofThisRun = {
    ORVELLA_DATA: data,
    ORVELLA_HOME: folder,
    ORVELLA_LAN: '',
    API_BASE_URL: account.origin,
  }
  const host = spawn(program, args, { env: { ...env, ...ofThisRun }, stdio: ['ignore', 'pipe', 'inherit'] })
  onTestFinished(() => void host.kill())
  let address = ''
  for await (const line of createInterface({ input: host.stdout })) {
    address = /http:\S+\?key=\S+/.exec(line)?.[0] ?? ''
    if (address) break
  }
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const page = await browser.context.newPage()
  await page.goto(address)

  const photo = join(folder, 'photo.png')
  await sharp({ create: { width: 40, height: 30, channels: 3, background: 'red' } }).toFile(photo)
  const size = await page.evaluate((path) => hostBridge.image.getDimensions(path), photo)
  expect(size).toEqual({ width: 40, height: 30 })

  const statusOf = () => page.evaluate(async () => (await hostBridge.updater.getStatus()).status)
  expect(await page.evaluate(async () => (await hostBridge.updater.check()).status)).toBe('available')
  expect(feed.requests.every(({ path }) => path === '/update.json')).toBe(true)
  await page.evaluate(() => hostBridge.updater.download())
  await eventually(async () => expect(await statusOf()).toBe('ready'))
  expect(await page.evaluate(() => hostBridge.updater.install())).toMatchObject({ ok: true })

  const launches = () =>
    account.state.heartbeats.map(({ installation_id: id, app_version: version }) => ({ id, version }))
  await eventually(() => expect(launches().at(-1)).toMatchObject({ version: next }))
  expect(new Set(launches().map(({ id }) => id)).size).toBe(1)
})

it('on a Mac, a copy that was started with a double-click runs on after its Terminal window was closed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'double-click-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const executable = { mode: 0o755 }
  writeFileSync(join(folder, 'uname'), '#!/bin/sh\necho Darwin\n', executable)
  writeFileSync(join(folder, 'orvella'), start, executable)
  symlinkSync(process.execPath, join(folder, 'node'))
  mkdirSync(join(folder, 'app'))
  const [started, closed, survived] = ['started', 'closed', 'survived'].map((name) => join(folder, name))
  writeFileSync(
    join(folder, 'app', 'orvella.js'),
    `const { existsSync, writeFileSync } = require('fs')
     writeFileSync('${started}', '')
     const timer = setInterval(() => {
       if (!existsSync('${closed}')) return
       writeFileSync('${survived}', process.argv.slice(2).join())
       clearInterval(timer)
     }, 100)`,
  )
  // The program `script` runs a command in a terminal of its own.
  const terminal = spawn('script', ['-qc', `"${folder}/orvella" --lan`, '/dev/null'], {
    env: { ...process.env, PATH: `${folder}:${process.env.PATH}` },
    stdio: 'ignore',
  })
  await eventually(() => expect(existsSync(started!)).toBe(true))
  if (terminal.exitCode === null && terminal.kill('SIGKILL')) await once(terminal, 'exit')
  await new Promise((resolve) => setTimeout(resolve, 300))
  writeFileSync(closed!, '')
  await expect
    .poll(() => existsSync(survived!) && readFileSync(survived!, 'utf8'), { timeout: 20_000 })
    .toBe('--lan')
})

itAnywhere.each([
  ['Debian or Homebrew', { node_shared: false, node_shared_openssl: true }, true],
  ['nodejs.org', { node_shared: false, node_shared_openssl: false, v8_enable_i18n_support: true }, false],
])(
  'the maker of a copy is warned if Node.js from %s wouldn’t start elsewhere',
  (_source, variables, isWarned) => {
    expect(needsSharedLibraries({ variables } as never)).toBe(isWarned)
  },
)
