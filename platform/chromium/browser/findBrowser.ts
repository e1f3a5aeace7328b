import { basename, join } from 'node:path'
import type { PlatformName } from '../../desktop'
import { foldersOnPath, isExecutableFile } from '../system/programsOnPath'
import { isFromSnapStore } from './snapStore'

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
  'Google Chrome for Testing.app/Contents/MacOS/Google Chrome for Testing',
  'Chromium.app/Contents/MacOS/Chromium',
  'Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  'Google Chrome.app/Contents/MacOS/Google Chrome',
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

/**
 * Returns the path of the browser that shows Orvella's windows, or null if there is none. If ORVELLA_BROWSER is set,
 * only that browser is accepted. Otherwise, the first browser on the PATH or in the usual folders is chosen. Browsers
 * from the Snap Store can open only few folders, so they are the last choice.
 */
export function findBrowser({
  env = process.env,
  platform = process.platform as PlatformName,
  isProgram = isExecutableFile,
}: Search = {}): string | null {
  if (env.ORVELLA_BROWSER) return isProgram(env.ORVELLA_BROWSER) ? env.ORVELLA_BROWSER : null
  const all = listPossiblePaths(env, platform)
  return all.find((path) => isProgram(path) && !isFromSnapStore(path)) ?? all.find(isProgram) ?? null
}

/** Returns `program`, or another browser if the user has uninstalled `program` since Orvella was started. */
export const browserOrReplacement = (program: string, search: Search = {}): string =>
  (search.isProgram ?? isExecutableFile)(program) ? program : (findBrowser(search) ?? program)

/** Returns the path of the browser that shows Orvella's windows. Throws an error for the user if there is none. */
export function findBrowserOrThrow(): string {
  const browser = findBrowser()
  if (browser) return browser
  const named = process.env.ORVELLA_BROWSER
  throw new Error(
    named
      ? `ORVELLA_BROWSER names a browser that isn't there: ${named}`
      : 'Orvella shows its window with Chromium, Chrome or Edge. Install one of them, then start again.',
  )
}

function listPossiblePaths(env: NodeJS.ProcessEnv, platform: PlatformName): string[] {
  const folders = foldersOnPath(env)
  const ending = platform === 'win32' ? '.exe' : ''
  const onPath = NAMES.flatMap((name) => folders.map((folder) => join(folder, name + ending)))
  if (platform === 'darwin') {
    const roots = ['/Applications', join(env.HOME ?? '', 'Applications')]
    const all = [...onPath, ...MAC_PLACES.flatMap((place) => roots.map((root) => join(root, place)))]
    // On macOS, Chrome is the last choice: if Orvella used Chrome, macOS might open the user's links in Orvella's
    // window.
    return all.sort((a, b) => Number(isChrome(a)) - Number(isChrome(b)))
  }
  if (platform === 'win32') {
    const roots = [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA].filter(
      (root) => root !== undefined,
    )
    return [...onPath, ...WINDOWS_PLACES.flatMap((place) => roots.map((root) => join(root, ...place)))]
  }
  return onPath
}

const isChrome = (path: string) => /^(google-)?chrome(-stable)?$|^Google Chrome$/.test(basename(path))
