import { execFileSync, spawn } from 'node:child_process'
import { existsSync, readFileSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, posix } from 'node:path'
import { isObject } from '../../../shared/jsonObject'
import { candidateDataDirs, DISCOVERY_FILE } from '../discoveryFile'
import { LineReader } from '../lineReader'
import { addChatGptIfItStartedAdapter } from './clientName'

/** The largest image that the application accepts as data. */
const MAX_RELAYED_IMAGE_BYTES = 30 * 1024 * 1024

const EXECUTABLE = 'Contents/MacOS/Orvella'
const ADAPTER = 'Contents/Resources/app/adapter.cjs'

/**
 * Returns the path of an installed Mac App Store build if requests must go through the adapter inside it: its sandbox
 * prevents this program from reading the file that says how to reach the running Orvella. Otherwise null.
 */
export function appBundleToRelayThrough(): string | null {
  if (process.env.ORVELLA_RELAYED === '1' || process.platform !== 'darwin') return null
  let isBlocked = false
  for (const folder of candidateDataDirs()) {
    try {
      readFileSync(join(folder, DISCOVERY_FILE))
      return null
    } catch (error) {
      isBlocked ||= ['EPERM', 'EACCES'].includes((error as NodeJS.ErrnoException).code ?? '')
    }
  }
  if (!isBlocked) return null
  return (
    possibleInstallPaths(listCommandLinesOfUser()).find((bundle) => existsSync(join(bundle, EXECUTABLE))) ??
    null
  )
}

/**
 * Lists only this user's processes. A program from the list is started with this user's rights, so it must not be
 * another user's program.
 */
function listCommandLinesOfUser(): string {
  try {
    return execFileSync('ps', ['-xww', '-o', 'args='], { encoding: 'utf8' })
  } catch {
    return ''
  }
}

/** Returns the paths at which Orvella may be installed. Running copies come first. */
export function possibleInstallPaths(processList: string): string[] {
  const running = processList
    .split('\n')
    .map((line) => /^(\/(?:.*\/)?Orvella\.app)\/Contents\/MacOS\/Orvella(?:\s|$)/.exec(line.trim())?.[1])
    .filter((bundle) => bundle !== undefined)
  return [...running, '/Applications/Orvella.app']
}

/**
 * Starts the adapter that is inside the Mac App Store build, and passes all messages between that adapter and the AI
 * app. Unlike this process, it may read the files of Orvella. When it ends, this process ends, too.
 */
export function relayThrough(bundle: string, log: (...parts: unknown[]) => void): void {
  const inner = spawn(posix.join(bundle, EXECUTABLE), [posix.join(bundle, ADAPTER)], {
    env: { ...process.env, ORVELLA_RELAYED: '1' },
    stdio: ['pipe', 'inherit', 'inherit'],
  })
  log(`relaying through ${bundle} (App Store sandbox)`)
  inner.on('error', (error) => {
    log(`couldn't start Orvella's own connector: ${error.message}`)
    process.exit(1)
  })
  inner.on('exit', (code) => process.exit(code ?? 0))
  inner.stdin.on('error', () => {})

  // Resolves when all earlier messages have been passed on. Each message waits for this, because "initialize" takes
  // longer to prepare than the messages after it: the name of the AI app has to be looked up.
  let sent: Promise<void> = Promise.resolve()
  const reader = new LineReader((line) => {
    const prepared = addAppNameOrImageData(line)
    sent = sent.then(async () => void inner.stdin.write(`${await prepared}\n`))
  })
  process.stdin.on('data', (chunk) => reader.push(chunk))
  process.stdin.on('end', () => void sent.then(() => inner.stdin.end()))
}

/**
 * Adds to an AI app's message what the adapter inside the sandbox can't find out: the app's name to "initialize", and
 * the content of the user's image file to a tool call.
 */
export async function addAppNameOrImageData(
  line: string,
  nameOf = addChatGptIfItStartedAdapter,
): Promise<string> {
  let message: unknown
  try {
    message = JSON.parse(line)
  } catch {
    return line
  }
  if (!isObject(message) || !isObject(message.params)) return line
  const { method, params } = message
  if (method === 'initialize' && isObject(params.clientInfo) && params.clientInfo.name) {
    params.clientInfo.name = await nameOf(params.clientInfo.name)
  } else if (method === 'tools/call' && isObject(params.arguments)) {
    const { image_path: path, image_data: data, ...others } = params.arguments
    const bytes = typeof path === 'string' && !data ? readSmallFile(path) : null
    if (bytes) params.arguments = { ...others, image_data: bytes.toString('base64') }
  }
  return JSON.stringify(message)
}

function readSmallFile(path: string): Buffer | null {
  try {
    const file = path.replace(/^~(?=\/|$)/, homedir())
    return statSync(file).size <= MAX_RELAYED_IMAGE_BYTES ? readFileSync(file) : null
  } catch {
    // The file can't be read. The application will try the same path, and report what is wrong with it.
    return null
  }
}
