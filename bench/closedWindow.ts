import { spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as pause } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { readConfiguration } from '../host/configuration'
import { AppSettingsService } from '../host/storage/appSettingsService'
import { launchBrowser } from '../script/launchBrowser'
import { storeOnboardingAsCompleted } from '../script/openOrvella'
import type { HostBridge } from '../shared/bridge'
import type { SavedTv } from '../shared/bridge/settings'
import { renderWork } from '../simulators/art/renderWork'
import { findWork } from '../simulators/art/works'
import { startHome } from '../simulators/home'
import { NotMeasurableError, type Comparison } from './compareWithBaseline'
import { openStore } from './openStore'

declare const hostBridge: HostBridge

const MEASURED_MS = 20_000
/** After its start, Orvella still has some work to do, such as reading the art lists of the TVs. */
const SETTLING_MS = 15_000
const PICTURES = 50
/** The process for pictures ends after a minute without work. */
const UNTIL_PICTURES_REST_MS = 65_000

interface Usage {
  memory: number
  processor: number
  wakeUps: number
}

/** What all processes of Orvella together may use while the window is closed, with three connected TVs. */
const limits: Record<keyof Usage, { name: string; unit: string; most: number }> = {
  memory: { name: 'memory', unit: 'MB', most: 80 },
  processor: { name: 'processor time of 20 s', unit: 'ms', most: 300 },
  wakeUps: { name: 'wake-ups in 20 s', unit: 'times', most: 400 },
}

/**
 * The memory, processor time and wake-ups of an Orvella that runs by itself with a closed window, before and after it
 * has made 50 pictures. Baseline: fixed limits.
 */
export async function measureUsageWithClosedWindow(): Promise<
  (Comparison & { name: string; unit: string })[]
> {
  if (process.platform !== 'linux') throw new NotMeasurableError('Only Linux tells what each process uses')
  const folder = mkdtempSync(join(tmpdir(), 'orvella-bench-'))
  const home = await startHome({ tvs: [{ person: 'allows' }, { person: 'allows' }, { person: 'allows' }] })
  const { host, address } = await startHost(folder, home)
  try {
    while (!home.tvs.every((tv) => tv.receivedRequests().length > 0)) await pause(100)
    await pause(SETTLING_MS)
    const before = await measureUsage(host.pid!)
    await makePictures(address, folder)
    await pause(UNTIL_PICTURES_REST_MS)
    const after = await measureUsage(host.pid!)
    return Object.entries({ '': before, [`, after ${PICTURES} pictures`]: after }).flatMap(([when, usage]) =>
      (Object.keys(limits) as (keyof Usage)[]).map((kind) => {
        const { name, unit, most } = limits[kind]
        return { name: `${name}${when}`, unit, ours: usage[kind], baseline: most }
      }),
    )
  } finally {
    const ended = once(host, 'exit')
    host.kill()
    await ended
    home.stop()
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** Starts the built Orvella with three TVs. Without a display, it opens no window, and prints its page's address. */
async function startHost(folder: string, home: Awaited<ReturnType<typeof startHome>>) {
  const data = join(folder, 'data')
  mkdirSync(data)
  const key = readConfiguration().storeKey
  await storeOnboardingAsCompleted(data, key, folder)
  const storage = openStore(data, key)
  const selectedTVs = home.tvs.map(({ ip, name }) => ({ ip, name, deviceKey: ip }) as SavedTv)
  await new AppSettingsService(storage).updateTvPreferences({ selectedTVs, primaryTvIp: selectedTVs[0]!.ip })

  const { DISPLAY: _, WAYLAND_DISPLAY: __, ...env } = process.env
  const ofThisRun = { ORVELLA_DATA: data, ORVELLA_HOME: folder, ORVELLA_LAN: home.address }
  const host = spawn(process.execPath, [fileURLToPath(new URL('orvella.js', import.meta.url))], {
    env: { ...env, ...ofThisRun },
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  for await (const line of createInterface({ input: host.stdout })) {
    const address = /http:\S+\?key=\S+/.exec(line)?.[0]
    if (address) {
      host.stdout.resume()
      return { host, address }
    }
  }
  throw new Error('Orvella has ended')
}

/** Opens Orvella's page in a browser, frames photos of 24 megapixels for TVs there, and closes the browser. */
async function makePictures(address: string, folder: string): Promise<void> {
  const photo = join(folder, 'photo.jpg')
  writeFileSync(photo, await renderWork(findWork('sea-23')!, { width: 6000, height: 4000 }))
  const copies = Array.from({ length: PICTURES }, (_, number) => join(folder, `copy-${number}.jpg`))
  for (const copy of copies) copyFileSync(photo, copy)
  const browser = await launchBrowser()
  try {
    const page = await browser.context.newPage()
    await page.goto(address)
    await page.evaluate(async (paths) => {
      const frame = (path: string) =>
        hostBridge.image.frameForPanel(path, null, { orientationMode: 'landscape' })
      for (let i = 0; i < paths.length; i += 4) await Promise.all(paths.slice(i, i + 4).map(frame))
    }, copies)
  } finally {
    await browser.close()
  }
}

async function measureUsage(host: number): Promise<Usage> {
  const earlier = usageOf(processesBelow(host))
  await pause(MEASURED_MS)
  const now = usageOf(processesBelow(host))
  return {
    memory: now.memory,
    processor: now.processor - earlier.processor,
    wakeUps: now.wakeUps - earlier.wakeUps,
  }
}

/** The ids of a process and of all processes that it has started, directly or through others. */
function processesBelow(first: number): number[] {
  const parents = readdirSync('/proc').flatMap((name) => {
    const parent = /^\d+$/.test(name) && statOf(Number(name))?.[1]
    return parent ? [{ pid: Number(name), parent: Number(parent) }] : []
  })
  const found = [first]
  for (const pid of found) found.push(...parents.flatMap((one) => (one.parent === pid ? one.pid : [])))
  return found
}

function usageOf(pids: readonly number[]): Usage {
  const total = { memory: 0, processor: 0, wakeUps: 0 }
  for (const pid of pids) {
    const stat = statOf(pid)
    if (!stat) continue
    // Leaves out the memory for the program's own code, because other programs that run on Node.js share it.
    total.memory += numberIn(`/proc/${pid}/smaps_rollup`, /^Anonymous:\s+(\d+)/m) / 1024
    total.processor += (Number(stat[11]) + Number(stat[12])) * 10
    for (const thread of readdirSync(`/proc/${pid}/task`)) {
      total.wakeUps += numberIn(`/proc/${pid}/task/${thread}/status`, /^voluntary_ctxt_switches:\s+(\d+)/m)
    }
  }
  return total
}

/** The fields of `/proc/<pid>/stat` that follow the program's name. Null if the process has ended. */
function statOf(pid: number): string[] | null {
  try {
    const stat = readFileSync(`/proc/${pid}/stat`, 'utf8')
    return stat.slice(stat.lastIndexOf(')') + 2).split(' ')
  } catch {
    return null
  }
}

const numberIn = (file: string, pattern: RegExp) => Number(pattern.exec(readFileSync(file, 'utf8'))?.[1] ?? 0)
