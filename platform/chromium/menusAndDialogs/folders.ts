import type { Dirent } from 'node:fs'
import { access, mkdir, opendir, readdir, stat } from 'node:fs/promises'
import { dirname, join, parse, resolve } from 'node:path'
import type { Folder, FolderEntry } from './overlay/messages'

const AT_ONCE = 64

/** Names that begin with a dot, and folders that Windows hides: on each drive, and in the user's home folder. */
const HIDDEN = /^(\.|(\$RECYCLE\.BIN|System Volume Information|AppData)$)/i

/** The folders and drives that a file dialog offers, whichever folder it shows. */
export type Shortcuts = Pick<Folder, 'places' | 'drives'>

/** Shown for the library of a Mac's Photos app, because its files have names that tell users nothing. */
const PHOTOS_APP_HINT =
  "These photos belong to the Photos app. Close this dialog, then drag them from Photos onto Orvella's window."

/** Keep the names of the programs the same as in `macPermissionHint` (`ui/window/`). */
const MAC_PERMISSION_HINT =
  'macOS doesn\'t let Orvella open this folder. Allow "node" and "Terminal" under System Settings > Privacy & Security > Files & Folders.'

/**
 * Orvella can't ask for the password of a NAS. After the user has entered the password in Explorer, Orvella can open
 * the folder, too.
 */
const NETWORK_HINT =
  'This folder can\'t be opened. Its address has to name the computer and the folder, like "\\\\NAS\\Photos". If it needs a password, open it in Explorer first.'

/** Reads a folder for a file dialog: subfolders first, then files. Leaves out what systems hide from their users. */
export async function readFolder(path: string, shortcuts: Shortcuts): Promise<Folder> {
  const folder = resolve(path)
  const view = { path: folder, trail: trailTo(folder), ...shortcuts }
  if (folder.endsWith('.photoslibrary')) return { ...view, entries: [], problem: PHOTOS_APP_HINT }
  try {
    return { ...view, entries: await entriesOf(folder) }
  } catch (error) {
    return { ...view, entries: [], problem: reasonOf(error as NodeJS.ErrnoException, path) }
  }
}

function reasonOf({ code = '' }: NodeJS.ErrnoException, path: string): string {
  // macOS only asks once whether a program may open a folder such as Desktop. If the user has refused, reading the
  // folder fails with this error.
  if (code === 'EPERM' && process.platform === 'darwin') return MAC_PERMISSION_HINT
  if (path.startsWith('\\\\')) return NETWORK_HINT
  return ['EACCES', 'EPERM'].includes(code)
    ? "You can't open this folder."
    : "This folder isn't there any more."
}

/** Returns `path`, or its nearest parent that exists. */
export async function nearestExistingPath(path: string): Promise<string> {
  let folder = resolve(path)
  while (dirname(folder) !== folder && !(await pathExists(folder))) folder = dirname(folder)
  return folder
}

export const pathExists = (path: string) =>
  access(path).then(
    () => true,
    () => false,
  )

export async function createFolder(parent: string, name: string): Promise<string> {
  const path = join(parent, name)
  if (dirname(path) !== resolve(parent)) throw new Error("A folder's name can't lead elsewhere.")
  await mkdir(path).catch((error: NodeJS.ErrnoException) => {
    const reasons: Record<string, string> = {
      EEXIST: `There is already a folder or file called "${name}".`,
      EACCES: "You aren't allowed to change this folder.",
      EPERM: "You aren't allowed to change this folder.",
      EROFS: 'This drive can only be read.',
      ENOSPC: 'This drive is full.',
    }
    throw new Error(reasons[error.code ?? ''] ?? 'Try another name.', { cause: error })
  })
  return path
}

async function entriesOf(folder: string): Promise<FolderEntry[]> {
  const found = (await readdir(folder, { withFileTypes: true })).filter(({ name }) => !HIDDEN.test(name))
  const entries: (FolderEntry | null)[] = []
  for (let start = 0; start < found.length; start += AT_ONCE) {
    const some = found.slice(start, start + AT_ONCE)
    entries.push(...(await Promise.all(some.map((entry) => describe(join(folder, entry.name), entry)))))
  }
  return entries
    .filter((entry) => entry !== null)
    .sort(
      (a, b) =>
        Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name, undefined, { numeric: true }),
    )
}

/**
 * Describes an entry of a folder. Null for a link that can't be opened: on Windows, each home folder has a dozen links
 * that only serve old programs, such as "Application Data".
 */
async function describe(path: string, entry: Dirent): Promise<FolderEntry | null> {
  try {
    const stats = await stat(path)
    if (entry.isSymbolicLink() && stats.isDirectory()) await (await opendir(path)).close()
    return {
      name: entry.name,
      path,
      isFolder: stats.isDirectory(),
      size: stats.size,
      modifiedAt: stats.mtimeMs,
    }
  } catch {
    return null
  }
}

function trailTo(folder: string): Folder['trail'] {
  const { root } = parse(folder)
  const names = folder.slice(root.length).split(/[/\\]/).filter(Boolean)
  return [
    { name: root, path: root },
    ...names.map((name, index) => ({ name, path: join(root, ...names.slice(0, index + 1)) })),
  ]
}
