import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

/** Apps that start the adapter by way of another program, under whose name they come. */
const HOST_APPS = [{ fragment: '/ChatGPT.app/', name: 'ChatGPT' }]
const MOST_PARENTS = 6

/** What the system's list says of one process: its parent's number, then its command line. */
export type ProcessLine = (pid: number) => Promise<string>

const readProcess: ProcessLine = async (pid) =>
  (await promisify(execFile)('ps', ['-ww', '-o', 'ppid=,command=', '-p', String(pid)])).stdout

/** The app that its user knows, found among the processes above this one. */
export async function hostAppName(
  platform: NodeJS.Platform = process.platform,
  lineOf = readProcess,
  parent = process.ppid,
): Promise<string | null> {
  if (platform === 'win32') return null
  try {
    let pid = parent
    for (let looked = 0; looked < MOST_PARENTS && pid > 1; looked++) {
      const [next, ...words] = (await lineOf(pid)).trim().split(/\s+/)
      const command = words.join(' ')
      const app = HOST_APPS.find(({ fragment }) => command.includes(fragment))
      if (app) return app.name
      pid = Number(next)
    }
  } catch {
    // Without the list the program's own name has to do.
  }
  return null
}

/** Under which name Orvella shows whoever has introduced itself as `clientName`. */
export async function reportedClientName(
  clientName: unknown,
  findHost: () => Promise<string | null> = hostAppName,
): Promise<string | null> {
  if (typeof clientName !== 'string' || !clientName) return null
  const host = await findHost()
  if (!host || clientName.toLowerCase().includes(host.toLowerCase())) return clientName
  return `${clientName} (${host})`
}
