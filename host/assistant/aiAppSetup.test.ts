/*
 * Checks how AI apps get to the right running copy of Orvella: which data folders are searched,
 * which socket is used, what the launcher script contains, and what is reported about Claude
 * Desktop's extension. Most cases pass the platform, home and environment as plain values, so one
 * system can check the rules of another. Where files matter, they are written to test folders and
 * read back through the real functions.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { defaultDataFolder } from '../dataFolder'
import { testFolder } from '../storage/testFolder'
import { createTestHost } from '../testHost'
import { claudeDesktopExtensionState, readExtensionStateFromDisk } from './claudeExtensionState'
import { candidateDataDirs } from './discoveryFile'
import { installLauncher, launcherScript } from './launcher'
import { socketPathFor } from './socketPath'

const onUnix = test.runIf(process.platform !== 'win32')

onUnix('an AI app never reaches a copy of Orvella with another data folder than its own copy', () => {
  const home = '/home/ada'
  const folders = (env: NodeJS.ProcessEnv, platform: NodeJS.Platform = 'linux') =>
    candidateDataDirs({ env, home, platform })
  // The order matters, because the adapter takes the first folder whose recorded process still
  // runs. ORVELLA_DEV swaps the two.
  expect(folders({})).toEqual(['/home/ada/.config/Orvella', '/home/ada/.config/Orvella Dev'])
  expect(folders({ ORVELLA_DEV: '1', XDG_CONFIG_HOME: '/c' })).toEqual(['/c/Orvella Dev', '/c/Orvella'])
  // A relative XDG_CONFIG_HOME is ignored, as if it weren't set.
  expect(folders({ XDG_CONFIG_HOME: 'c' })).toEqual(folders({}))
  expect(folders({}, 'darwin')[1]).toMatch(/^\/home\/ada\/Library\/Containers\/.*\/Orvella$/)
  // ORVELLA_DATA replaces the whole list, even beside ORVELLA_DEV. With a fallback, the adapter of
  // a simulated home could reach the user's usual copy.
  expect(folders({ ORVELLA_DATA: '/simulated', ORVELLA_DEV: '1' })).toEqual(['/simulated'])

  const place = { platform: 'linux', tempDir: '/tmp', login: 'Zoë K.', developmentMode: false } as const
  const usual = socketPathFor({ ...place, ownDataFolder: null })
  expect(usual).toBe('/tmp/orvella-assistant.sock')
  expect(socketPathFor({ ...place, ownDataFolder: '/simulated' })).toMatch(/assistant-[0-9a-f]{8}\.sock$/)
  // The pipe name keeps only the plain letters of the login: "Zoë K." becomes "ZoK".
  expect(socketPathFor({ ...place, platform: 'win32', developmentMode: true, ownDataFolder: null })).toBe(
    '\\\\.\\pipe\\orvella-assistant-dev-ZoK',
  )
})

onUnix(
  'the launcher passes arguments and variables on unchanged, and is only written again after a change',
  () => {
    const dataDir = join(testFolder(), "Ada's data")
    // With printf as the program, the adapter path becomes its format string. The two arguments
    // fill the two %s, so the output shows that "two words" stays one argument and that $HOME
    // isn't expanded.
    const place = {
      dataDir,
      execPath: '/usr/bin/printf',
      adapterPath: "%s|%s|$HOME 'quoted'",
      env: { ORVELLA_DATA: "it's $here" },
      platform: 'linux',
    } as const
    const { command, args } = installLauncher(place)
    expect(args).toEqual([])
    expect(execFileSync(command, ['two words', 'b'], { encoding: 'utf8' })).toBe("two words|b|$HOME 'quoted'")
    // An unchanged inode number shows that the file wasn't replaced. It is read as a bigint
    // because large inode numbers lose precision as ordinary numbers.
    const fileNumber = () => statSync(command, { bigint: true }).ino
    const first = fileNumber()
    installLauncher(place)
    expect(fileNumber()).toBe(first)
    installLauncher({ ...place, execPath: '/moved' })
    expect(fileNumber()).not.toBe(first)
  },
)

onUnix('the launcher contains XDG_CONFIG_HOME, because AI apps don’t pass it on', () => {
  const folder = testFolder()
  vi.stubEnv('XDG_CONFIG_HOME', folder)
  onTestFinished(() => void vi.unstubAllEnvs())
  const host = createTestHost({ platform: 'linux' })
  const userData = defaultDataFolder({ ...host.configuration, platform: 'linux' })
  // Must come before the status is requested, since the service keeps its first launcher. With any
  // other data folder, the launcher would get ORVELLA_DATA instead of XDG_CONFIG_HOME.
  Object.assign(host.desktop.paths, { userData })
  const { command } = host.assistant.getAssistantStatus(host).launch
  expect(readFileSync(command, 'utf8')).toContain(`export XDG_CONFIG_HOME='${folder}'`)
})

test('the launcher script for Windows works with any folder names', () => {
  const script = launcherScript({
    execPath: 'C:\\100% Łucja\\node.exe',
    adapterPath: 'C:\\a.cjs',
    env: { ORVELLA_DEV: '1' },
    platform: 'win32',
  })
  // A batch file needs %% for a literal percent sign, and code page 65001 (UTF-8) for letters such
  // as Ł. %* passes on all arguments.
  expect(script.split('\r\n')).toEqual([
    '@echo off',
    'chcp 65001 >nul',
    expect.stringMatching(/^rem /),
    'set "ORVELLA_DEV=1"',
    '"C:\\100%% Łucja\\node.exe" "C:\\a.cjs" %*',
    '',
  ])
})

const extension = { installed: true, enabled: true, connectorVersion: 2 }
const missing = { installed: false, enabled: false, connectorVersion: null }
// A live "claude-ai" connection proves an installation that the disk doesn't show, but doesn't
// override "disabled". An outdated connection counts only if it comes from Claude Desktop, so
// "claude-code" changes nothing.
test.each([
  [extension, [], [], 'installed'],
  [{ ...extension, enabled: false }, ['claude-ai'], [], 'disabled'],
  [{ ...extension, connectorVersion: 1 }, [], [], 'outdated'],
  [extension, ['claude-ai'], ['Local-Agent-Mode-7'], 'outdated'],
  [extension, [], ['claude-code'], 'installed'],
  [missing, [null, 'claude-ai-2'], [], 'not_installed'],
  [missing, ['claude-ai'], [], 'installed'],
  [null, ['claude-ai'], [], 'installed'],
  [null, ['cursor'], [], 'unknown'],
] as const)('the state of Claude Desktop’s extension: %#', (disk, liveClients, outdatedClients, state) => {
  expect(claudeDesktopExtensionState({ disk, liveClients, outdatedClients })).toBe(state)
})

test('Claude Desktop’s extension isn’t installed from a simulated home, which it can’t reach', async () => {
  const host = createTestHost()
  writeFileSync(join(host.desktop.paths.app, 'orvella.mcpb'), '')
  const install = () => host.assistant.openClaudeDesktopExtension(host)
  expect(await install()).toEqual({ ok: false, error: expect.stringContaining('--lan') as string })
  // The folder is compared again on each call, so the same host now gets past the refusal. The
  // empty file is enough, because only its existence is checked.
  Object.assign(host.desktop.paths, { userData: defaultDataFolder(host.configuration) })
  expect(await install()).toEqual({ ok: true })
})

test("Claude Desktop's folder shows whether the extension is installed and enabled, and its version", () => {
  const home = testFolder()
  const read = () => readExtensionStateFromDisk({ platform: 'darwin', home, env: {} })
  // Null means that Claude's own folder doesn't exist, so nothing is known. Once it exists, a
  // lacking extension is reported as not installed.
  expect(read()).toBeNull()
  const claude = join(home, 'Library/Application Support/Claude')
  const server = join(claude, 'Claude Extensions/local.mcpb.orvella.orvella/server')
  mkdirSync(claude, { recursive: true })
  expect(read()).toEqual(missing)
  mkdirSync(server, { recursive: true })
  writeFileSync(join(server, 'connectorVersion.js'), 'nothing')
  // Without a readable version number, the extension counts as version 1, and without a settings
  // file as enabled.
  expect(read()).toEqual({ ...extension, connectorVersion: 1 })
  writeFileSync(join(server, 'connectorVersion.js'), 'export const CONNECTOR_VERSION = 12\n')
  mkdirSync(join(claude, 'Claude Extensions Settings'))
  writeFileSync(
    join(claude, 'Claude Extensions Settings/local.mcpb.orvella.orvella.json'),
    '{"isEnabled":false}',
  )
  expect(read()).toEqual({ installed: true, enabled: false, connectorVersion: 12 })
})
