import { execFileSync } from 'node:child_process'
import { chmodSync, cpSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'
import { startDetached, windowsStartFile } from '../platform/chromium/system/windowsStartFile.mjs'
import { buildAll } from './build.mjs'
import { collectLicences } from './licences.mjs'

const root = fileURLToPath(new URL('..', import.meta.url))
const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'))
const isWindows = process.platform === 'win32'

/**
 * The packages that the host loads while it is running. The packages of the page aren't needed, because the build has
 * put their code into the page.
 */
const packages = [
  'croner',
  'heic-decode',
  'sharp',
  'ws',
  // Only installed on Windows.
  '@koromix/koffi-win32-arm64',
  '@koromix/koffi-win32-x64',
]

/** The environment variables whose values are stored in the packaged copy when it is built. */
const settings = [
  'API_BASE_URL',
  'APP_RELEASE_CHANNEL',
  'ORVELLA_APP_IDENTITY',
  'ORVELLA_CHAT_WEBHOOK',
  'ORVELLA_PHOTO_SERVICE',
  'ORVELLA_STORE_KEY',
  'ORVELLA_SUPPORT_ADDRESS',
  'ORVELLA_UPDATE_FEED',
  'ORVELLA_UPDATE_KEY',
  'ORVELLA_WEBSITE',
]

/**
 * Makes a copy of Orvella that contains Node.js and all packages. Replaces `folder` if it exists. Returns the program
 * and the arguments that start the copy.
 */
export async function packageOrvella(folder, env = process.env) {
  await buildAll()
  rmSync(folder, { recursive: true, force: true })
  const app = join(folder, 'app')
  mkdirSync(app, { recursive: true })
  const input = {
    orvella: 'host/orvella.ts',
    swapCopies: 'platform/updater/swapCopies.ts',
  }
  const output = { entryFileNames: '[name].js' }
  await build({
    logLevel: 'warn',
    configFile: false,
    root,
    build: { ssr: true, target: 'node20', outDir: app, emptyOutDir: false, rollupOptions: { input, output } },
  })
  for (const part of [
    'ui',
    'icons',
    'overlay.js',
    'adapter.cjs',
    'pictures.cjs',
    'windowsTray.cjs',
    'orvella.mcpb',
  ]) {
    cpSync(join(root, 'dist', part), join(app, part), { recursive: true })
  }
  for (const name of packages) copyPackage(name, app)
  writeFileSync(join(app, 'package.json'), JSON.stringify({ type: 'module' }))

  const chosen = settings.filter((name) => env[name]).map((name) => [name, env[name]])
  const built = { ORVELLA_LAN: 'real', ...Object.fromEntries(chosen) }
  writeFileSync(join(app, 'packaged.json'), JSON.stringify(built, null, 2))

  cpSync(process.execPath, join(folder, isWindows ? 'node.exe' : 'node'))
  writeFileSync(join(folder, 'licences.txt'), collectLicences(root))
  const command = join(folder, isWindows ? 'orvella.cmd' : 'orvella')
  writeFileSync(command, isWindows ? windowsStart : start)
  chmodSync(command, 0o755)
  // Node.js can't start the .cmd file without a shell.
  return isWindows
    ? { program: join(folder, 'node.exe'), args: [join(app, 'orvella.js')] }
    : { program: command, args: [] }
}

/**
 * The file that starts a copy on macOS and Linux. On a Mac, a double-click on it opens a Terminal window, and closing
 * this window must not end Orvella.
 *
 * @internal
 */
export const start = `#!/bin/sh
folder=$(dirname "$(readlink -f "$0")")
if [ "$(uname)" = Darwin ] && [ -t 1 ]; then
  exec "$folder/node" -e "${startDetached}" "$folder/app/orvella.js" "$@"
fi
exec "$folder/node" "$folder/app/orvella.js" "$@"
`
/**
 * The file that starts a copy on Windows. If a user double-clicks it inside the downloaded archive, Windows extracts
 * only this file. Without a pause, its window would then close before the user could read the error.
 */
const windowsStart = [
  `@if not exist "%~dp0node.exe" (echo Orvella can't start inside its archive. Extract the whole folder first, then start Orvella there.& pause& exit /b 1)\r\n`,
  windowsStartFile('"%~dp0node.exe"', ['"%~dp0app\\orvella.js"', '%*']),
].join('')

/**
 * Whether this Node.js only starts on computers that also have its libraries. That is so if it comes from Homebrew or
 * from a Linux distribution, but not if it comes from nodejs.org.
 *
 * @internal
 */
export const needsSharedLibraries = ({ variables } = process.config) =>
  Object.entries(variables).some(([name, value]) => name.startsWith('node_shared') && value === true)

/** Copies a package with all its dependencies. */
function copyPackage(name, app) {
  const [from, to] = [root, app].map((place) => join(place, 'node_modules', name))
  if (!existsSync(from) || existsSync(to)) return
  cpSync(from, to, { recursive: true })
  const { dependencies, optionalDependencies } = JSON.parse(readFileSync(join(from, 'package.json'), 'utf8'))
  for (const other of Object.keys({ ...dependencies, ...optionalDependencies })) copyPackage(other, app)
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const folder = resolve(process.argv[2] ?? join(root, 'release'))
  const { program, args } = await packageOrvella(join(folder, 'Orvella'))
  const said = execFileSync(program, args, {
    env: { ...process.env, ORVELLA_SMOKE_TEST: '1' },
    encoding: 'utf8',
  })
  if (!said.includes(`ORVELLA_SMOKE_OK ${version}`)) throw new Error(`The copy doesn't start: ${said}`)
  const archive = join(folder, `orvella-${version}-${process.platform}-${process.arch}.tar.gz`)
  execFileSync('tar', ['-czf', archive, '-C', folder, 'Orvella'])
  console.log(`${[program, ...args].join(' ')}\n${archive}`)
  if (!process.env.API_BASE_URL)
    console.warn('Nobody can sign in to this copy, because API_BASE_URL is not set.')
  if (needsSharedLibraries())
    console.warn(
      "This copy doesn't start on most other computers, because they lack libraries of its Node.js. Make it again with Node.js from nodejs.org.",
    )
}
