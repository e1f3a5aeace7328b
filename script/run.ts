import { spawn, spawnSync } from 'node:child_process'
import { Console } from 'node:console'
import { existsSync, mkdirSync, openSync, rmSync, statSync, writeSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { createInterface } from 'node:readline'
import { Writable } from 'node:stream'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { defaultDataFolder } from '../host/dataFolder'
import { launcherPath } from '../host/assistant/launcher'
import { startWithEnvironment } from '../host/startWithEnvironment'
import { findBrowser } from '../platform/chromium/browser/findBrowser'
import { showRunningCopyAndGetMessage } from '../platform/chromium/system/singleInstance'
import { profilesFolder } from '../platform/chromium/browser/snapStore'

const { env } = process
const app = fileURLToPath(new URL('.', import.meta.url))
const { lan, fresh, dev } = readOptions()

installBrowserIfMissing()
if (dev) env.ORVELLA_DEV = '1'
if (lan) {
  if (fresh) fail('--fresh begins a simulated home anew. Your own data stays as it is.')
  env.ORVELLA_LAN = 'real'
  const data = env.ORVELLA_DATA || defaultDataFolder({ developmentMode: env.ORVELLA_DEV === '1', env })
  await exitIfAlreadyRunning(data)
  logToFile(join(app, 'output.log'))
  await startWithEnvironment(
    env,
    app,
    env.API_BASE_URL ? undefined : startSimulatedAccount(join(data, 'simulated')),
    print,
  )
} else {
  // Only --lan gives access to the real home network, even if ORVELLA_LAN is set in the user's shell.
  delete env.ORVELLA_LAN
  const folder = await prepareSimulatedFolder()
  logToFile(join(folder, '..', 'output.log'))
  await startWithEnvironment(env, app, startSimulatedHome(folder), print)
}

function readOptions() {
  const isSwitch = { type: 'boolean', default: false } as const
  // The operating system adds `--opened-at-login` when it starts Orvella at login.
  const options = { lan: isSwitch, fresh: isSwitch, dev: isSwitch, 'opened-at-login': isSwitch }
  try {
    return parseArgs({ options }).values
  } catch (error) {
    return fail(`${(error as Error).message}. With --help, you see all options.`)
  }
}

/** Prints a text in the terminal. The output of `console.log` goes to a file instead. */
function print(text: string): void {
  process.stdout.write(`${text}\n`)
}

/** Writes the console's output to a file, because a network scan logs thousands of lines. */
function logToFile(path: string): void {
  // Deletes the file instead of emptying it, because an earlier run may still be writing to it.
  rmSync(path, { force: true })
  const file = openSync(path, 'a', 0o600)
  const stream = new Writable({
    write(text: Buffer, _encoding, done) {
      writeSync(file, text)
      done()
    },
  })
  globalThis.console = new Console(stream)
  print(`What Orvella notes down while it runs: ${path}`)
}

/**
 * Prepares the folders of a simulated home. Returns the folder in which the simulated TVs and the simulated account
 * store their state.
 */
async function prepareSimulatedFolder(): Promise<string> {
  const usual = join(homedir(), dev ? '.orvella-simulated-dev' : '.orvella-simulated')
  // AI apps also use this path, but run in other folders, so the path must be absolute.
  const folder = resolve(env.ORVELLA_SIMULATED || usual)
  env.ORVELLA_DATA = join(folder, 'data')
  env.ORVELLA_HOME = join(folder, 'home')
  env.ORVELLA_DOWNLOADS = join(folder, 'home', 'Downloads')
  await exitIfAlreadyRunning(env.ORVELLA_DATA)
  const simulated = join(folder, 'simulated')
  // `--fresh` deletes the data of earlier simulated homes. If the folder `simulated` is missing, the other folders
  // don't belong to a simulated home and must stay.
  const profiles = profilesFolder(findBrowser(), env.ORVELLA_DATA)
  const parts = [env.ORVELLA_DATA, profiles, env.ORVELLA_HOME, simulated]
  for (const part of fresh && existsSync(simulated) ? parts : [])
    rmSync(part, { recursive: true, force: true })
  mkdirSync(env.ORVELLA_DOWNLOADS, { recursive: true })
  return simulated
}

/** If Orvella is already open with this data folder, brings its window to the front and ends this process. */
async function exitIfAlreadyRunning(data: string): Promise<void> {
  const news = await showRunningCopyAndGetMessage(data, process.argv.slice(2))
  if (news === null) return
  if (fresh) fail('Orvella is open. Quit it first, then begin anew.')
  print(news || 'Orvella is open already: here it comes.')
  const isNewer = modifiedAt(join(app, 'programs-built-from')) > modifiedAt(join(data, 'running.json'))
  if (isNewer)
    print('It is still the version from before the update. To get the new one, quit it and start again.')
  process.exit(0)
}

function modifiedAt(path: string): number {
  return statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0
}

async function startSimulatedHome(folder: string): Promise<NodeJS.ProcessEnv> {
  const aiApp = ['--ai-app-launcher', launcherPath(env.ORVELLA_DATA!)]
  const photos = ['--pictures', join(env.ORVELLA_HOME!, 'Pictures')]
  const { home, account, chat, guest } = await startSimulators('--folder', folder, ...aiApp, ...photos)
  print(`The simulated home, with what hangs on its walls: ${home}`)
  print(`Sign in as ${guest.email} with the password ${guest.password}`)
  return { ORVELLA_LAN: home, API_BASE_URL: account, ORVELLA_CHAT_WEBHOOK: chat }
}

/**
 * Starts a simulated account server for use with real TVs. Users must be signed in to send a photo, and there is no
 * public account server yet.
 */
async function startSimulatedAccount(folder: string): Promise<NodeJS.ProcessEnv> {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const { account, guest } = await startSimulators('--account-only', '--folder', folder)
  print('Your TVs and your own photos are real. The account, found art and AI paintings are simulated.')
  print(`Sign in as ${guest.email} with the password ${guest.password}`)
  return { API_BASE_URL: account, ORVELLA_PHOTO_SERVICE: account }
}

interface Simulated {
  home: string
  account: string
  chat: string
  guest: { email: string; password: string }
}

/** Starts the simulated home, or only its account server, in a process that ends with this one. */
async function startSimulators(...options: string[]): Promise<Simulated> {
  const child = spawn(process.execPath, [join(app, 'home.js'), ...options], {
    stdio: ['ignore', 'pipe', 'inherit'],
    // Without this, the process would open a console window on Windows if Orvella was started at login.
    windowsHide: true,
  })
  child.unref()
  for await (const line of createInterface({ input: child.stdout })) {
    if (line.startsWith('{')) return JSON.parse(line) as Simulated
  }
  return fail('The simulated home could not be started.')
}

/** Installs Chromium if there is no browser, but only for root on a Debian-based system with a display. */
function installBrowserIfMissing(): void {
  const mayInstall = process.getuid?.() === 0 && existsSync('/etc/debian_version')
  if (findBrowser() || env.ORVELLA_BROWSER || !mayInstall || !env.DISPLAY) return
  console.log('Installing Chromium, which shows the window …')
  const quietly = { stdio: ['ignore', 'ignore', 'inherit'] as ('ignore' | 'inherit')[] }
  spawnSync('apt-get', ['update', '-qq'], quietly)
  spawnSync('apt-get', ['install', '-y', '-qq', 'chromium'], quietly)
}

function fail(reason: string): never {
  process.stderr.write(`${reason}\n`)
  process.exit(1)
}
