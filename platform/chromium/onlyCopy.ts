import { createHash, randomBytes } from 'node:crypto'
import { mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { uptime } from 'node:os'
import { join } from 'node:path'
import { renameOnceFreeSync } from '../renameOnceFree'

/** Below the range from which systems lend ports to anybody. */
const FIRST_PORT = 20_000
const LAST_PORT = 32_000
const KNOCK_MS = 1500
const KNOCK_AGAIN_MS = 50

interface Running {
  port: number
  pid: number
  key: string
}

/**
 * Holds the one port that belongs to a data folder. Who has the port is the running copy: the system gives it to
 * one process only, and takes it back when that one crashes. It also stays the same from start to start, because
 * what the page stores belongs to its address.
 */
export async function beOnlyCopy(
  folder: string,
  argv: string[],
  listen: (port: number) => Promise<void>,
  patienceMs = KNOCK_MS,
): Promise<{ isOnly: boolean; key: string }> {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const key = randomBytes(24).toString('base64url')
  for (let port = rememberedPort(folder); ; port = drawPort(folder, port)) {
    try {
      await listen(port)
      write(join(folder, 'port'), String(port))
      write(join(folder, 'running.json'), JSON.stringify({ port, pid: process.pid, key } satisfies Running))
      return { isOnly: true, key }
    } catch (error) {
      const { code, syscall } = error as NodeJS.ErrnoException
      if (syscall !== 'listen') {
        // It belongs to root since a start by root.
        const advice = code === 'ENOSPC' ? 'Its disk is full: make some room.' : 'Check whom it belongs to.'
        throw new Error(`Orvella can't write to its folder ${folder}. ${advice}`, { cause: error })
      }
      if (code !== 'EADDRINUSE' && code !== 'EACCES') throw error
      if (await isRunningCopy(folder, port, argv, patienceMs)) return { isOnly: false, key: '' }
    }
  }
}

/** Brings the copy that runs on this data forward. Answers what it has to say, or null when there is none. */
export async function callRunningCopy(folder: string, argv: string[]): Promise<string | null> {
  const running = readRunning(folder)
  const answer = running && (await knock(running, argv))
  return answer?.news ?? null
}

/** Another program may have taken the port, or a copy that has only just started. */
async function isRunningCopy(
  folder: string,
  port: number,
  argv: string[],
  patienceMs: number,
): Promise<boolean> {
  for (const end = Date.now() + patienceMs; Date.now() < end;) {
    const running = readRunning(folder)
    if (running?.port === port) {
      const answer = await knock(running, argv)
      if (answer?.news !== undefined) return true
      // It holds the port and is alive, but too busy to answer: a second copy would write over its data.
      const isLastTry = Date.now() + KNOCK_AGAIN_MS >= end
      if (isLastTry && !answer && isOfThisSession(folder) && isAlive(running.pid)) return true
    }
    await new Promise((resolve) => setTimeout(resolve, KNOCK_AGAIN_MS))
  }
  return false
}

/** After a restart of the computer, the process id of the last copy may belong to any program. */
function isOfThisSession(folder: string): boolean {
  const startedAt = Date.now() - uptime() * 1000
  return statSync(join(folder, 'running.json')).mtimeMs > startedAt
}

/** Null for silence, as of a busy copy. Without news it is another program that answers. */
type Answer = { news?: string } | null

/** Another program may agree to everything, also to a key that is wrong. */
async function knock(running: Running, argv: string[]): Promise<Answer> {
  const toWrongKey = await call({ ...running, key: 'wrong' }, [])
  return toWrongKey?.news === undefined ? call(running, argv) : {}
}

function call({ port, key }: Running, argv: string[]): Promise<Answer> {
  return new Promise((resolve) => {
    let isSilent = true
    // Another program's answer may never end.
    const signal = AbortSignal.timeout(KNOCK_MS)
    const question = request(
      { host: '127.0.0.1', port, path: '/launch', method: 'POST', signal },
      (answer) => {
        isSilent = false
        let news = ''
        answer.on('data', (part: Buffer) => (news += part.toString()))
        answer.on('end', () => resolve(answer.statusCode === 200 ? { news } : {}))
      },
    )
    question.on('error', () => resolve(isSilent && signal.aborted ? null : {}))
    question.end(JSON.stringify({ key, argv }))
  })
}

/** The command line of another launch, if it could read our key. */
export function readLaunch(message: string, key: string): string[] | null {
  try {
    const launch = JSON.parse(message) as { key?: unknown; argv?: unknown }
    return launch.key === key && Array.isArray(launch.argv) ? launch.argv.map(String) : null
  } catch {
    return null
  }
}

function rememberedPort(folder: string): number {
  try {
    const port = Number(readFileSync(join(folder, 'port'), 'utf8'))
    if (Number.isInteger(port) && port >= 1024 && port <= 65_535) return port
  } catch {
    // The first start here.
  }
  return drawPort(folder, 0)
}

/** Two copies that start at the same moment draw the same one, and only one of them gets it. */
function drawPort(folder: string, previous: number): number {
  const drawn = createHash('sha256').update(`${folder} ${previous}`).digest().readUInt32BE()
  return FIRST_PORT + (drawn % (LAST_PORT - FIRST_PORT + 1))
}

function readRunning(folder: string): Running | null {
  try {
    return JSON.parse(readFileSync(join(folder, 'running.json'), 'utf8')) as Running
  } catch {
    return null
  }
}

export function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}

function write(path: string, text: string): void {
  writeFileSync(`${path}.new`, text, { mode: 0o600 })
  renameOnceFreeSync(`${path}.new`, path)
}
