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
 * Returns "ChatGPT" if ChatGPT has started this process, directly or through other processes. Otherwise null, and
 * always on Windows.
 */
export async function chatGptIfItStartedAdapter(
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
 * Returns the name that Orvella shows for a program that introduces itself as `clientName`. If ChatGPT has started that
 * program, this is added, as in "codex (ChatGPT)". Null if the program has no name.
 */
export async function addChatGptIfItStartedAdapter(
  clientName: unknown,
  findHost: () => Promise<string | null> = chatGptIfItStartedAdapter,
): Promise<string | null> {
  if (typeof clientName !== 'string' || !clientName) return null
  const host = await findHost()
  if (!host || clientName.toLowerCase().includes(host.toLowerCase())) return clientName
  return `${clientName} (${host})`
}
