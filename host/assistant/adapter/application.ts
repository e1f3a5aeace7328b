import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'
import { CONNECTOR_VERSION } from '../connectorVersion'
import { candidateDataDirs, DISCOVERY_FILE, type AssistantDiscovery } from '../dataFolders'
import { LineReader } from '../lineReader'

/** A large picture takes minutes to its TV. */
const CALL_TIMEOUT_MS = 5 * 60_000
const PRESENCE_RETRY_MS = 5000

/** By the name of its chat, Orvella knows which TV this adapter has chosen, for as long as it runs. */
const sender = { chat: randomUUID(), connectorVersion: CONNECTOR_VERSION }

export class AppUnavailable extends Error {
  override readonly name = 'AppUnavailable'

  constructor() {
    super("Orvella isn't running. Open the Orvella app on this computer, then try again.")
  }
}

/** The running application. A crash leaves its file behind, so one whose process lives comes first. */
export function findApp(folders = candidateDataDirs()): AssistantDiscovery {
  const found = folders.map(readDiscovery).filter((one) => one !== null)
  const app = found.find(({ pid }) => !pid || isRunning(pid)) ?? found[0]
  if (!app) throw new AppUnavailable()
  return app
}

function readDiscovery(folder: string): AssistantDiscovery | null {
  try {
    const record = JSON.parse(readFileSync(join(folder, DISCOVERY_FILE), 'utf8')) as AssistantDiscovery | null
    return record?.socketPath ? record : null
  } catch {
    return null
  }
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch (error) {
    return codeOf(error) === 'EPERM'
  }
}

/** Nobody listens, or Orvella has quit in the middle. */
const signsOfNoApp = ['ENOENT', 'ECONNREFUSED', 'ECONNRESET', 'EPIPE']

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code

/** One request over a connection of its own, so that slow ones hold up nobody. */
export async function callApp(
  method: string,
  params: Record<string, unknown>,
  timeoutMs = CALL_TIMEOUT_MS,
): Promise<unknown> {
  const { socketPath } = findApp()
  return new Promise((resolve, reject) => {
    const socket = connect(socketPath)
    const timer = setTimeout(() => {
      socket.destroy()
      reject(new Error('Orvella took too long to answer.'))
    }, timeoutMs)
    const reader = new LineReader((line) => {
      clearTimeout(timer)
      socket.end()
      try {
        const { result, error } = JSON.parse(line) as { result?: unknown; error?: { message: string } }
        if (error) reject(new Error(error.message))
        else resolve(result)
      } catch (error) {
        reject(error as Error)
      }
    })
    socket.on('data', (chunk) => reader.push(chunk))
    socket.on('error', (error) => {
      clearTimeout(timer)
      reject(signsOfNoApp.includes(codeOf(error) ?? '') ? new AppUnavailable() : error)
    })
    // Without an answer, Orvella has quit. Otherwise this changes nothing.
    socket.on('close', () => {
      clearTimeout(timer)
      reject(new AppUnavailable())
    })
    const request = { id: 1, method, params: { ...params, ...sender } }
    socket.write(`${JSON.stringify(request)}\n`)
  })
}

/**
 * Stays connected, so that Orvella shows which AI apps there are. While the application is closed it tries again every
 * few seconds; `onConnected` hears of each time that it is back.
 */
export function stayPresent(client: string | null, onConnected: () => void): void {
  const later = () => void setTimeout(() => stayPresent(client, onConnected), PRESENCE_RETRY_MS).unref()
  let socketPath
  try {
    socketPath = findApp().socketPath
  } catch {
    return later()
  }
  const socket = connect(socketPath, () => {
    const request = { id: 0, method: 'presence', params: { client, ...sender } }
    socket.write(`${JSON.stringify(request)}\n`)
    onConnected()
  })
  socket.resume()
  socket.on('error', () => {})
  socket.on('close', later)
}
