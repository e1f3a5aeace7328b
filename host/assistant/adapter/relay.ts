import { execFileSync, spawn } from 'node:child_process'
import { existsSync, readFileSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, posix } from 'node:path'
import { isObject } from '../../../shared/jsonObject'
import { candidateDataDirs, DISCOVERY_FILE } from '../dataFolders'
import { LineReader } from '../lineReader'
import { reportedClientName } from './clientName'

/** As much as the application takes as image data. */
const MAX_RELAYED_IMAGE_BYTES = 30 * 1024 * 1024

const EXECUTABLE = 'Contents/MacOS/Orvella'
const ADAPTER = 'Contents/Resources/app/adapter.cjs'

/**
 * The installed application that has to be asked by way of its own program: the Mac App Store's sandbox lets no other
 * program read where it listens. Null where the usual way is open.
 */
export function sandboxedAppBundle(): string | null {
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
  return candidateBundles(ownProcesses()).find((bundle) => existsSync(join(bundle, EXECUTABLE))) ?? null
}

/** Only this user's: what is found gets started with their rights. */
function ownProcesses(): string {
  try {
    return execFileSync('ps', ['-xww', '-o', 'args='], { encoding: 'utf8' })
  } catch {
    return ''
  }
}

export function candidateBundles(processList: string): string[] {
  const running = processList
    .split('\n')
    .map((line) => /^(\/(?:.*\/)?Orvella\.app)\/Contents\/MacOS\/Orvella(?:\s|$)/.exec(line.trim())?.[1])
    .filter((bundle) => bundle !== undefined)
  return [...running, '/Applications/Orvella.app']
}

/** Becomes a pipe between the AI app and the adapter inside the application. */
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

  // The name of the app is looked up meanwhile, and "initialize" comes first.
  let sent: Promise<void> = Promise.resolve()
  const reader = new LineReader((line) => {
    const prepared = prepareForSandbox(line)
    sent = sent.then(async () => void inner.stdin.write(`${await prepared}\n`))
  })
  process.stdin.on('data', (chunk) => reader.push(chunk))
  process.stdin.on('end', () => void sent.then(() => inner.stdin.end()))
}

/** Does outside what the sandbox forbids: reading the list of processes, and a picture of the user's. */
export async function prepareForSandbox(line: string, nameOf = reportedClientName): Promise<string> {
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
    // The application says what is wrong with the path.
    return null
  }
}
