import { chmodSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { renameWithRetriesSync } from '../../platform/busyFiles'
import type { AssistantLaunch } from '../../shared/bridge/assistant'

const LAUNCHER_NAME = 'orvella-mcp'
const ABOUT = "Starts Orvella's connector for AI apps. Orvella rewrites this file each time it starts."

export const launcherPath = (dataDir: string, platform: NodeJS.Platform = process.platform): string =>
  join(dataDir, platform === 'win32' ? `${LAUNCHER_NAME}.cmd` : LAUNCHER_NAME)

export interface LauncherPlace {
  dataDir: string
  execPath: string
  adapterPath: string
  env: Record<string, string>
  platform: NodeJS.Platform
}

/**
 * Writes the script that starts the adapter, and returns the command with which AI apps run this script. The script is
 * in the data folder, so its path stays the same when the application is moved. Each start of Orvella writes the
 * application's current path into the script.
 */
export function installLauncher(place: LauncherPlace): AssistantLaunch {
  const { dataDir, platform } = place
  const file = launcherPath(dataDir, platform)
  const script = launcherScript(place)
  if (readOrNull(file) !== script) {
    mkdirSync(dataDir, { recursive: true })
    const fresh = `${file}.${process.pid}.tmp`
    writeFileSync(fresh, script, { mode: 0o755 })
    renameWithRetriesSync(fresh, file)
  }
  if (platform === 'win32') return { command: 'cmd', args: ['/c', file], env: {} }
  chmodSync(file, 0o755)
  return { command: file, args: [], env: {} }
}

function readOrNull(file: string): string | null {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return null
  }
}

/**
 * Quotes a value for the shell. A quoted text can't contain a single quote, so each one stands between two quoted
 * parts.
 */
const shQuote = (value: string) => `'${value.replaceAll("'", "'\\''")}'`

export function launcherScript({
  execPath,
  adapterPath,
  env,
  platform,
}: Omit<LauncherPlace, 'dataDir'>): string {
  const variables = Object.entries(env)
  if (platform !== 'win32') {
    return [
      '#!/bin/sh',
      `# ${ABOUT}`,
      ...variables.map(([name, value]) => `export ${name}=${shQuote(value)}`),
      `exec ${shQuote(execPath)} ${shQuote(adapterPath)} "$@"`,
      '',
    ].join('\n')
  }
  const quote = (value: string) => `"${value.replaceAll('%', '%%')}"`
  return [
    '@echo off',
    // Switches the console to UTF-8, because the names of folders can contain any characters.
    'chcp 65001 >nul',
    `rem ${ABOUT}`,
    ...variables.map(([name, value]) => `set ${quote(`${name}=${value}`)}`),
    `${quote(execPath)} ${quote(adapterPath)} %*`,
    '',
  ].join('\r\n')
}
