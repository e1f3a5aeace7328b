/*
 * Checks where the user's folders are found on each system, and that only folders which exist and
 * answer are offered. Settings are passed in as text, so the Windows and Linux cases run on any
 * system. The other tests create real folders in a temporary directory and pass them through
 * `onlyReachable`, with `access` replaced for a single path ending.
 */
import { mkdirSync, mkdtempSync } from 'node:fs'
import type * as fileSystem from 'node:fs/promises'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { findUserFolders, onlyReachable } from './userFolders'

/** Simulates a disconnected network drive, "nas". In this process, checking a path on it takes forever. */
vi.mock('node:fs/promises', async (original) => {
  // Everything but `access` stays real. For a path that ends with "nas", the promise never
  // settles, so code that simply awaits it would hang until the test times out.
  const real = await original<typeof fileSystem>()
  const access = (path: string) => (path.endsWith('nas') ? new Promise(() => {}) : real.access(path))
  return { ...real, access }
})

/**
 * String.raw keeps the doubled backslashes, and those at line ends that continue a hex value. The
 * line ends become CRLF.
 */
const registry = String.raw`Windows Registry Editor Version 5.00

[HKEY_CURRENT_USER\Software\Microsoft\Windows\CurrentVersion\Explorer\User Shell Folders]
"Desktop"="D:\\Desktop"
"My Pictures"=hex(2):43,00,3a,00,5c,00,75,00,73,00,65,00,72,00,73,00,5c,00,72,\
  00,6f,00,6f,00,74,00,5c,00,4f,00,6e,00,65,00,44,00,72,00,69,00,76,00,65,00,\
  5c,00,42,00,69,00,6c,00,64,00,65,00,72,00,20,00,66,00,fc,00,72,00,20,00,4f,\
  00,6d,00,61,00,00,00
"{374DE290-123F-4565-9164-39C4925E467B}"=hex(2):25,00,55,00,53,00,45,00,52,00,\
  50,00,52,00,4f,00,46,00,49,00,4c,00,45,00,25,00,5c,00,44,00,00,00
`.replaceAll('\n', '\r\n')

// After the platform and its settings, each row lists the expected desktop, pictures and downloads
// folders. The Linux settings have no entry for downloads, so the folder in the home directory is
// expected.
test.each([
  ['win32', registry, 'D:\\Desktop', 'C:\\users\\root\\OneDrive\\Bilder für Oma', 'C:\\Users\\Jürgen\\D'],
  [
    'linux',
    '# Comment\nXDG_DESKTOP_DIR="/mnt/desktop"\nXDG_PICTURES_DIR="$HOME/Bilder"\n',
    '/mnt/desktop',
    `${homedir()}/Bilder`,
    join(homedir(), 'Downloads'),
  ],
] as const)(
  'on %s, the user’s folders are where the system has them',
  async (platform, settings, ...found) => {
    vi.stubEnv('USERPROFILE', 'C:\\Users\\Jürgen')
    const folders = await findUserFolders(platform, homedir(), () => Promise.resolve(settings))
    const [desktop, pictures, documents, downloads] = folders.map(({ path }) => path)
    expect([desktop, pictures, downloads]).toEqual(found)
    // Neither sample has an entry for documents, so both cases expect the default below the home
    // directory.
    expect(documents).toBe(join(homedir(), 'Documents'))
  },
)

test('a Mac’s iCloud Drive is offered by its name, if the Mac has one', async () => {
  const home = mkdtempSync(join(tmpdir(), 'home-'))
  const findPlaces = async () => onlyReachable(await findUserFolders('darwin', home), home)
  // The new home directory is empty, so even the usual folders must be left out.
  expect(await findPlaces()).toEqual([])
  const path = join(home, 'Library/Mobile Documents/com~apple~CloudDocs')
  mkdirSync(path, { recursive: true })
  expect(await findPlaces()).toEqual([{ name: 'iCloud Drive', path }])
})

test('a folder on a network drive that doesn’t answer is left out, without waiting for it', async () => {
  const root = mkdtempSync(join(tmpdir(), 'folders-'))
  const [home, moved] = [join(root, 'home'), join(root, 'moved')]
  for (const folder of [moved, join(home, 'Desktop')]) mkdirSync(folder, { recursive: true })
  const place = (path: string) => ({ name: path, path })
  const [desktop, pictures] = [place(join(home, 'Desktop')), place(moved)]
  // The last two must disappear for different reasons: Documents was never created, and the check
  // of "nas" never ends. The folder "moved" stays although it lies outside the home directory.
  const folders = [desktop, pictures, place(join(home, 'Documents')), place(join(root, 'nas'))]
  expect(await onlyReachable(folders, home)).toEqual([desktop, pictures])
})
