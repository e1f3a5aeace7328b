/*
 * Finds a Chromium-family browser by listing full paths and taking the first that passes the
 * check. Folders on the PATH come before the platform's usual install places, while a path named
 * in the environment bypasses the list. Environment, platform and check can be passed in, so a
 * search can run without the real system.
 */
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'
import type { PlatformName } from '../desktop'

/**
 * Order is preference: each name is tried in all PATH folders before the next, so `chromium` in
 * the last folder beats `google-chrome` in the first.
 */
const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'msedge',
]

const MAC_PLACES = [
  'Chromium.app/Contents/MacOS/Chromium',
  'Google Chrome.app/Contents/MacOS/Google Chrome',
  'Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
]

const WINDOWS_PLACES = [
  ['Chromium', 'Application', 'chrome.exe'],
  ['Google', 'Chrome', 'Application', 'chrome.exe'],
  ['Microsoft', 'Edge', 'Application', 'msedge.exe'],
]

interface Search {
  env?: NodeJS.ProcessEnv
  platform?: PlatformName
  isProgram?: (path: string) => boolean
}

/** The browser that ORVELLA_BROWSER names, else the first one on the PATH, else in the usual places. */
export function findBrowser({
  env = process.env,
  platform = process.platform as PlatformName,
  isProgram = canRun,
}: Search = {}): string | null {
  // A named browser that can't be run gives null, with no fallback to another.
  if (env.ORVELLA_BROWSER) return isProgram(env.ORVELLA_BROWSER) ? env.ORVELLA_BROWSER : null
  return candidates(env, platform).find(isProgram) ?? null
}

export function isOnPath(name: string, env = process.env): boolean {
  return foldersOf(env).some((folder) => canRun(join(folder, name)))
}

/**
 * Empty entries are dropped, because joining a name to one would give a path relative to the
 * working directory.
 */
const foldersOf = (env: NodeJS.ProcessEnv) => (env.PATH ?? '').split(delimiter).filter(Boolean)

function candidates(env: NodeJS.ProcessEnv, platform: PlatformName): string[] {
  const folders = foldersOf(env)
  const ending = platform === 'win32' ? '.exe' : ''
  const onPath = NAMES.flatMap((name) => folders.map((folder) => join(folder, name + ending)))
  if (platform === 'darwin') {
    const roots = ['/Applications', join(env.HOME ?? '', 'Applications')]
    return [...onPath, ...MAC_PLACES.flatMap((place) => roots.map((root) => join(root, place)))]
  }
  if (platform === 'win32') {
    // `join` throws on undefined, so unset variables are left out.
    const roots = [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA].filter(
      (root) => root !== undefined,
    )
    return [...onPath, ...WINDOWS_PLACES.flatMap((place) => roots.map((root) => join(root, ...place)))]
  }
  return onPath
}

function canRun(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
