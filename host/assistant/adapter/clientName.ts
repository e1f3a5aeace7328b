import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

/**
 * AI apps that start the adapter through another program. That program introduces itself with its own name, not the
 * app's.
 */
const HOST_APPS = [{ fragment: '/ChatGPT.app/', name: 'ChatGPT' }]
const MOST_PARENTS = 6

/** Describes one process in a line: the id of its parent process, then its command line. */
export type ProcessLine = (pid: number) => Promise<string>

const readProcess: ProcessLine = async (pid) =>
  (await promisify(execFile)('ps', ['-ww', '-o', 'ppid=,command=', '-p', String(pid)])).stdout

/**
 * The name of the app of `HOST_APPS` that has started this process, directly or through other processes. Null if no
 * such app is found, and always on Windows.
 */
export async function appThatStartedAdapter(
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
    // The processes can't be listed, so no app is found.
  }
  return null
}

/**
 * The name that Orvella shows for a program that introduces itself as `clientName`. If an app of `HOST_APPS` has
 * started that program, the app's name is added, unless `clientName` contains it.
 */
export async function clientNameWithHostApp(
  clientName: unknown,
  findHost: () => Promise<string | null> = appThatStartedAdapter,
): Promise<string | null> {
  if (typeof clientName !== 'string' || !clientName) return null
  const host = await findHost()
  if (!host || clientName.toLowerCase().includes(host.toLowerCase())) return clientName
  return `${clientName} (${host})`
}
