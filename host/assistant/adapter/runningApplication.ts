import { randomUUID } from 'node:crypto'
import { readFileSync, statSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'
import type { ChatMemory } from '../chat'
import { CONNECTOR_VERSION } from '../connectorVersion'
import { candidateDataDirs, DISCOVERY_FILE, type AssistantDiscovery } from '../discoveryFile'
import { LineReader } from '../lineReader'

/** Sending a large picture to a TV can take minutes. */
const CALL_TIMEOUT_MS = 5 * 60_000
const PRESENCE_RETRY_MS = 5000

/** Sent with each request. `chat` is the id of this adapter's chat. */
const sender = { chat: randomUUID(), connectorVersion: CONNECTOR_VERSION }

/**
 * What Orvella must know about this chat after a restart. It comes with each answer to a tool call, and is sent back
 * with each request.
 */
let memory: ChatMemory = {}

interface Answer extends ChatMemory {
  id?: unknown
  result?: unknown
  error?: { message: string }
}

class AppUnavailable extends Error {
  override readonly name = 'AppUnavailable'

  constructor() {
    super("Orvella isn't running. Open the Orvella app on this computer, then try again.")
  }
}

/**
 * Finds the running application by the file that it writes into its data folder. After a crash, an old file remains, so
 * files whose process still runs are preferred.
 */
function findApp(): AssistantDiscovery {
  const found = candidateDataDirs()
    .map(readDiscovery)
    .filter((one) => one !== null)
  const app = found.find(({ pid }) => !pid || isRunning(pid)) ?? found[0]
  if (!app || !isOwnSocket(app.socketPath)) throw new AppUnavailable()
  return app
}

/**
 * Whether the socket file belongs to this user. On some systems, all users share the temp folder. While Orvella is
 * closed, another user could create a socket there and receive this user's pictures.
 */
function isOwnSocket(path: string): boolean {
  if (process.platform === 'win32') return true
  try {
    return statSync(path).uid === process.getuid?.()
  } catch {
    return false
  }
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

/** Error codes that mean that Orvella isn't running, or has quit during the request. */
const signsOfNoApp = ['ENOENT', 'ECONNREFUSED', 'ECONNRESET', 'EPIPE']

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code

/**
 * Sends a request to the application. Each request has its own connection, so that a slow request doesn't delay others.
 */
export async function callApplication(
  method: string,
  params: Record<string, unknown>,
  timeoutMs = CALL_TIMEOUT_MS,
): Promise<unknown> {
  // The assistant wants another TV now, so the chat's previous TV is forgotten before the request. Otherwise, if
  // Orvella quits before it answers, the next calls would go to the previous TV.
  if (params.name === 'connect_tv') memory = { ...memory, tvKey: null, tvUsedAt: Date.now() }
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
        const { id: _, result, error, ...latest } = JSON.parse(line) as Answer
        if (method === 'callTool') memory = latest
        if (error) reject(new Error(error.message))
        else resolve(result)
      } catch (error) {
        reject(error)
      }
    })
    socket.on('data', (chunk) => reader.push(chunk))
    socket.on('error', (error) => {
      clearTimeout(timer)
      reject(signsOfNoApp.includes(codeOf(error) ?? '') ? new AppUnavailable() : error)
    })
    // If the connection closes without an answer, Orvella has quit. After an answer, this rejection has no effect.
    socket.on('close', () => {
      clearTimeout(timer)
      reject(new AppUnavailable())
    })
    const request = { id: 1, method, params: { ...params, ...sender, ...memory } }
    socket.write(`${JSON.stringify(request)}\n`)
  })
}

/**
 * Keeps a connection open, so that Orvella can show which AI apps are connected. While the application is closed, this
 * function tries again every few seconds. It calls `onConnected` after each successful connection.
 */
export function keepConnectedToApplication(client: string | null, onConnected: () => void): void {
  const retryLater = () =>
    void setTimeout(() => keepConnectedToApplication(client, onConnected), PRESENCE_RETRY_MS).unref()
  let socketPath
  try {
    socketPath = findApp().socketPath
  } catch {
    return retryLater()
  }
  const socket = connect(socketPath, () => {
    const request = { id: 0, method: 'presence', params: { client, ...sender } }
    socket.write(`${JSON.stringify(request)}\n`)
    onConnected()
  })
  socket.resume()
  socket.on('error', () => {})
  socket.on('close', retryLater)
}
