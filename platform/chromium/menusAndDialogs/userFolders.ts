import { execFile } from 'node:child_process'
import { readFile, rm } from 'node:fs/promises'
import { homedir, tmpdir } from 'node:os'
import { join, sep } from 'node:path'
import { promisify } from 'node:util'
import type { PlatformName } from '../../desktop'
import { findReachablePaths } from './drives'
import { pathExists } from './folders'
import type { Folder } from './overlay/messages'

/**
 * The folders that file dialogs offer, with their names in the Windows registry and in the settings of Linux desktops.
 */
const FOLDERS = [
  { name: 'Desktop', win32: 'Desktop', linux: 'XDG_DESKTOP_DIR' },
  { name: 'Pictures', win32: 'My Pictures', linux: 'XDG_PICTURES_DIR' },
  { name: 'Documents', win32: 'Personal', linux: 'XDG_DOCUMENTS_DIR' },
  { name: 'Downloads', win32: '{374DE290-123F-4565-9164-39C4925E467B}', linux: 'XDG_DOWNLOAD_DIR' },
]

/**
 * A Mac's iCloud Drive, in which iPhones save pictures from websites. Finder hides the folder "Library", so few users
 * know this path.
 */
const ICLOUD_DRIVE = join('Library', 'Mobile Documents', 'com~apple~CloudDocs')

const REGISTRY_KEY = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\Explorer\User Shell Folders`
const PATIENCE_MS = 1000

/**
 * Returns the paths of the user's Desktop, Pictures, Documents and Downloads, and of a Mac's iCloud Drive. They needn't
 * be in the home folder under these names: on Windows, OneDrive moves some of them into its own folder, and Linux
 * desktops translate the names.
 */
export async function findUserFolders(
  platform: PlatformName,
  home: string,
  readSettings = readSystemSettings,
): Promise<Folder['places']> {
  // The system's settings only have the folders of the user's real home. Tests and the simulated home use another one.
  const settings =
    platform !== 'darwin' && home === homedir() ? await readSettings(platform).catch(() => '') : ''
  const paths = platform === 'win32' ? pathsInRegistryFile(settings) : pathsInLinuxSettings(settings)
  const folders = FOLDERS.map(({ name, ...names }) => ({
    name,
    path: (platform !== 'darwin' && paths.get(names[platform])) || join(home, name),
  }))
  return platform === 'darwin'
    ? [...folders, { name: 'iCloud Drive', path: join(home, ICLOUD_DRIVE) }]
    : folders
}

/** Leaves out folders that are missing, or on a network drive that doesn't answer. */
export async function onlyReachable(folders: Folder['places'], home: string): Promise<Folder['places']> {
  const isInHome = ({ path }: { path: string }) => path.startsWith(join(home, sep))
  const outside = folders.filter((folder) => !isInHome(folder)).map(({ path }) => path)
  const reachable = outside.length > 0 ? await findReachablePaths(outside) : []
  const areThere = await Promise.all(
    folders.map((folder) => (isInHome(folder) ? pathExists(folder.path) : reachable.includes(folder.path))),
  )
  return folders.filter((_folder, index) => areThere[index])
}

function readSystemSettings(platform: PlatformName): Promise<string> {
  return platform === 'win32'
    ? exportRegistryKey()
    : readFile(join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs'), 'utf8')
}

/**
 * Returns the registry key that has the paths of the user's folders. Exports it to a file instead of reading what `reg
 * query` prints, because a printed path would lose letters such as "ü".
 */
async function exportRegistryKey(): Promise<string> {
  const file = join(tmpdir(), `orvella-folders-${process.pid}.reg`)
  try {
    const options = { timeout: PATIENCE_MS, windowsHide: true }
    await promisify(execFile)('reg', ['export', REGISTRY_KEY, file, '/y'], options)
    return await readFile(file, 'utf16le')
  } finally {
    await rm(file, { force: true })
  }
}

/**
 * In the file, a path is normal text, or UTF-16 in hexadecimal bytes if it can contain variables such as
 * "%USERPROFILE%".
 */
function pathsInRegistryFile(content: string): Map<string, string> {
  const lines = content.replace(/\\\r\n */g, '').matchAll(/^"(.+?)"=(?:"(.*)"|hex\(2\):(.*))\r$/gm)
  return new Map(
    [...lines].map(([, name, text, bytes]) => [
      name!,
      text?.replaceAll('\\\\', '\\') ??
        Buffer.from(bytes!.replaceAll(',', ''), 'hex')
          .toString('utf16le')
          .replace(/\0+$/, '')
          .replace(/%(.+?)%/g, (all, variable: string) => process.env[variable] ?? all),
    ]),
  )
}

const pathsInLinuxSettings = (content: string): Map<string, string> =>
  new Map(
    [...content.matchAll(/^(\w+)="(.+)"$/gm)].map(([, name, path]) => [
      name!,
      path!.replace(/^\$HOME(?=\/)/, homedir()),
    ]),
  )
