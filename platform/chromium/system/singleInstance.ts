import { createHash, createHmac, randomBytes } from 'node:crypto'
import { mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { uptime } from 'node:os'
import { join } from 'node:path'
import { readWithRetriesSync, renameWithRetriesSync } from '../../busyFiles'

/**
 * Orvella's ports are below the range from which systems give ports to programs automatically, so they are rarely in
 * use.
 */
const FIRST_PORT = 20_000
const LAST_PORT = 32_000
const ANSWER_MS = 1500
const TRY_AGAIN_MS = 50

/** What a copy answers to another launch while it is quitting. The new copy then waits until the old one has ended. */
export const ENDING = 'ending'

interface Running {
  port: number
  pid: number
  key: string
  /** True if the running copy can prove that it knows `key`. Earlier versions can't. */
  provesKey?: boolean
}

/** What a copy that was just started tells the running one. */
interface Launch {
  argv: string[]
  /** The new copy's version, if it can replace an older one. */
  version?: string
}

/**
 * Makes sure that only one copy of Orvella uses a data folder. Returns the key for `parseLaunchMessage`, or null if
 * another copy is running. That copy then gets `launch`, and this one must quit. If the other copy is already ending,
 * this first waits for its end, which can take seconds if it still saves something.
 *
 * Each data folder has its own port. The copy that listens on this port is the running one, because the system gives a
 * port to only one process, and frees it after a crash. The port stays the same at each start unless another program
 * uses it, because the page's local storage belongs to its address.
 */
export async function becomeOnlyCopyAndGetKey(
  folder: string,
  launch: Launch,
  listen: (port: number) => Promise<void>,
  patienceMs = ANSWER_MS,
): Promise<string | null> {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const key = randomBytes(24).toString('base64url')
  /** A port that is in use, although no copy of Orvella has answered there. */
  let silentPort = 0
  for (let port = readOrChoosePort(folder); ;) {
    try {
      await listen(port)
      writeAtomically(join(folder, 'port'), String(port))
      const running: Running = { port, pid: process.pid, key, provesKey: true }
      writeAtomically(join(folder, 'running.json'), JSON.stringify(running))
      return key
    } catch (error) {
      throwUnlessPortIsInUse(error, folder)
      const copy = port === silentPort ? 'none' : await findRunningCopy(folder, port, launch, patienceMs)
      if (copy === 'running') return null
      if (copy === 'ending') continue
      // Tries the port once more, because an ending copy may have freed it after its last answer.
      if (port === silentPort) port = choosePort(folder, port)
      else silentPort = port
    }
  }
}

/** Throws an error for the user, unless the start has failed because another program uses the port. */
function throwUnlessPortIsInUse(error: unknown, folder: string): void {
  const { code, syscall } = error as NodeJS.ErrnoException
  if (syscall !== 'listen') {
    // If Orvella was first started as root, its folder belongs to root, and other users can't write to it.
    const advice = code === 'ENOSPC' ? 'Its disk is full: make some room.' : 'Check whom it belongs to.'
    throw new Error(`Orvella can't write to its folder ${folder}. ${advice}`, { cause: error })
  }
  if (code !== 'EADDRINUSE' && code !== 'EACCES') throw error
}

/**
 * Brings the running copy to the front. Returns its message for the user, which is empty if the copy has nothing to
 * say. Returns null if no copy has answered. If the copy is ending, waits until it has ended.
 */
export async function showRunningCopyAndGetMessage(folder: string, argv: string[]): Promise<string | null> {
  for (;;) {
    const running = readRunningCopy(folder)
    const answer = running && (await sendLaunchToVerifiedCopy(running, { argv }))
    if (answer?.text !== ENDING) return answer?.text ?? null
    await pauseBeforeRetry()
  }
}

const pauseBeforeRetry = () => new Promise((resolve) => setTimeout(resolve, TRY_AGAIN_MS))

/**
 * Passes `launch` to the copy of Orvella that uses the port. Returns "none" if another program uses the port. Asks
 * several times, because a copy that has just started may answer a little later.
 */
async function findRunningCopy(
  folder: string,
  port: number,
  launch: Launch,
  patienceMs: number,
): Promise<'running' | 'ending' | 'none'> {
  for (const end = Date.now() + patienceMs; Date.now() < end;) {
    const running = readRunningCopy(folder)
    if (running?.port === port) {
      const answer = await sendLaunchToVerifiedCopy(running, launch)
      if (answer?.text === ENDING) {
        await pauseBeforeRetry()
        return 'ending'
      }
      if (answer?.text !== undefined) return 'running'
      // A running copy that doesn't answer may only be busy. A second copy would overwrite its data, so the second copy
      // must not start.
      const isLastTry = Date.now() + TRY_AGAIN_MS >= end
      if (isLastTry && !answer && hasRunSinceBoot(folder) && isProcessRunning(running.pid)) return 'running'
    }
    await pauseBeforeRetry()
  }
  return 'none'
}

/**
 * False if the computer was restarted after Orvella's last start. Another program may then have the saved process id.
 */
function hasRunSinceBoot(folder: string): boolean {
  const startedAt = Date.now() - uptime() * 1000
  return statSync(join(folder, 'running.json')).mtimeMs > startedAt
}

/**
 * The answer from the running copy's port. Null if there was no answer in time, for example because the copy is busy.
 * Without a `text`, the request has failed or was refused.
 */
type Answer = { text?: string } | null

/**
 * Sends `launch` to the running copy, but first lets it prove that it knows the key. Without this proof, another user's
 * program could answer in its place and keep Orvella from starting.
 */
async function sendLaunchToVerifiedCopy(running: Running, launch: Launch): Promise<Answer> {
  const { port, key, pid, provesKey } = running
  if (!provesKey) {
    // Another program may accept any key. So the answer only counts if a wrong key is refused and the running copy's
    // process exists.
    const toWrongKey = await postLaunchMessage(port, { key: 'wrong', argv: [] })
    return toWrongKey?.text === undefined && isProcessRunning(pid)
      ? postLaunchMessage(port, { key, ...launch })
      : {}
  }
  const challenge = randomBytes(24).toString('base64url')
  const proof = await postLaunchMessage(port, { challenge })
  if (proof?.text !== proofOf(key, challenge)) return proof && {}
  if (process.platform === 'win32') await letRunningCopyComeToFront()
  return postLaunchMessage(port, { key, ...launch })
}

/**
 * Allows the running copy to bring its window to the front. On Windows, only the program that the user has just started
 * can allow this, which is this copy.
 */
async function letRunningCopyComeToFront(): Promise<void> {
  try {
    // Only Windows has the package that this module loads.
    const { letWindowComeToFront } = await import('./windowsFunctions')
    letWindowComeToFront()
  } catch (error) {
    console.warn("[Desktop] Orvella's window may stay behind others:", error)
  }
}

const proofOf = (key: string, challenge: string) =>
  createHmac('sha256', key).update(challenge).digest('base64url')

function postLaunchMessage(port: number, message: object): Promise<Answer> {
  return new Promise((resolve) => {
    let isSilent = true
    // Sets a time limit, because another program's answer may never end.
    const signal = AbortSignal.timeout(ANSWER_MS)
    const question = request(
      { host: '127.0.0.1', port, path: '/launch', method: 'POST', signal },
      (answer) => {
        isSilent = false
        let text = ''
        answer.on('data', (part: Buffer) => (text += part.toString()))
        answer.on('end', () => resolve(answer.statusCode === 200 ? { text } : {}))
      },
    )
    question.on('error', () => resolve(isSilent && signal.aborted ? null : {}))
    question.end(JSON.stringify(message))
  })
}

/**
 * Reads a message of another launch. Returns null if the message has a wrong key. If the message is a challenge,
 * returns the proof that this copy knows the key.
 */
export function parseLaunchMessage(message: string, key: string): Launch | { proof: string } | null {
  try {
    const sent = JSON.parse(message) as Record<'key' | 'argv' | 'version' | 'challenge', unknown>
    if (typeof sent.challenge === 'string') return { proof: proofOf(key, sent.challenge) }
    if (sent.key !== key || !Array.isArray(sent.argv)) return null
    const version = typeof sent.version === 'string' ? sent.version : undefined
    return { argv: sent.argv.map(String), version }
  } catch {
    return null
  }
}

function readOrChoosePort(folder: string): number {
  try {
    const port = Number(readWithRetriesSync(join(folder, 'port')).toString())
    if (Number.isInteger(port) && port >= 1024 && port <= 65_535) return port
  } catch {
    // No port is saved before the first start.
  }
  return choosePort(folder, 0)
}

/**
 * Chooses the port by which a second copy finds the running one. It is calculated from the folder's path, so that two
 * copies that start at the same moment try the same port, and only one gets it. `previous` is a port that another
 * program uses, or 0.
 */
function choosePort(folder: string, previous: number): number {
  const drawn = createHash('sha256').update(`${folder} ${previous}`).digest().readUInt32BE()
  return FIRST_PORT + (drawn % (LAST_PORT - FIRST_PORT + 1))
}

function readRunningCopy(folder: string): Running | null {
  try {
    return JSON.parse(readFileSync(join(folder, 'running.json'), 'utf8')) as Running
  } catch {
    return null
  }
}

export function isProcessRunning(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}

function writeAtomically(path: string, text: string): void {
  writeFileSync(`${path}.new`, text, { mode: 0o600 })
  renameWithRetriesSync(`${path}.new`, path)
}
