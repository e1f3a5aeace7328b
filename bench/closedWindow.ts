import { readdirSync, readFileSync } from 'node:fs'
import { setTimeout as pause } from 'node:timers/promises'
import { openOrvella } from '../script/openOrvella'
import { NotMeasurableError, type Comparison } from './compareWithBaseline'

const MEASURED_MS = 20_000

interface Usage {
  memory: number
  processor: number
  wakeUps: number
}

/**
 * The memory, processor time and wake-ups of all processes of Orvella after the window was closed. Baseline: the host's
 * process alone.
 */
export async function measureUsageWithClosedWindow(): Promise<
  (Comparison & { name: string; unit: string })[]
> {
  if (process.platform !== 'linux') throw new NotMeasurableError('Only Linux tells what each process uses')
  const orvella = await openOrvella({
    tvs: [{ person: 'allows' }, { person: 'allows' }, { person: 'allows' }],
  })
  try {
    const window = orvella.host.windows.mainWindow!
    window.close()
    // Ends the window's page now. Orvella itself does this an hour after the window was closed.
    window.unloadPage()
    while (window.loaded) await pause(100)
    await pause(3000)
    const [all, host] = [usage(processesBelow(process.pid)), usage([process.pid])]
    await pause(MEASURED_MS)
    const [allLater, hostLater] = [usage(processesBelow(process.pid)), usage([process.pid])]
    return [
      { name: 'memory', unit: 'MB', ours: allLater.memory, baseline: hostLater.memory },
      ...(['processor', 'wakeUps'] as const).map((name) => ({
        name: name === 'processor' ? 'processor time' : 'wake-ups',
        unit: name === 'processor' ? 'ms' : 'times',
        ours: allLater[name] - all[name],
        baseline: hostLater[name] - host[name],
      })),
    ]
  } finally {
    await orvella.end()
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

function usage(pids: readonly number[]): Usage {
  const total = { memory: 0, processor: 0, wakeUps: 0 }
  for (const pid of pids) {
    const stat = statOf(pid)
    if (!stat) continue
    total.memory += numberIn(`/proc/${pid}/smaps_rollup`, /^Pss:\s+(\d+)/m) / 1024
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
