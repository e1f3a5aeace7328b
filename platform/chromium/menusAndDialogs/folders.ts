import { access, mkdir, readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join, parse, resolve } from 'node:path'
import type { Folder, FolderEntry } from './overlay/messages'

const PLACES = ['Desktop', 'Pictures', 'Documents', 'Downloads']
const AT_ONCE = 64

/** Reads a folder for a file dialog: subfolders first, then files. Leaves out names that begin with a dot. */
export async function readFolder(path: string, drives: string[] = [], home = homedir()): Promise<Folder> {
  const folder = resolve(path)
  const view = { path: folder, trail: trailTo(folder), places: await placesIn(home), drives }
  try {
    return { ...view, entries: await entriesOf(folder) }
  } catch (error) {
    const denied = ['EACCES', 'EPERM'].includes((error as NodeJS.ErrnoException).code ?? '')
    const problem = denied ? "You can't open this folder." : "This folder isn't there any more."
    return { ...view, entries: [], problem }
  }
}

/**
 * Returns the folder that a file dialog shows first: `path`, or its nearest parent that exists. Without a `path`,
 * returns the user's Pictures or home folder.
 */
export async function initialDialogFolder(path: string | undefined, home = homedir()): Promise<string> {
  if (!path) return (await pathExists(join(home, 'Pictures'))) ? join(home, 'Pictures') : home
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
  const names = (await readdir(folder)).filter((name) => !name.startsWith('.'))
  const entries: (FolderEntry | null)[] = []
  for (let start = 0; start < names.length; start += AT_ONCE) {
    const some = names.slice(start, start + AT_ONCE)
    entries.push(...(await Promise.all(some.map((name) => describe(join(folder, name), name)))))
  }
  return entries
    .filter((entry) => entry !== null)
    .sort(
      (a, b) =>
        Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name, undefined, { numeric: true }),
    )
}

/** Describes an entry of a folder. Null if it can't be opened, for example because it is a broken link. */
async function describe(path: string, name: string): Promise<FolderEntry | null> {
  try {
    const stats = await stat(path)
    return { name, path, isFolder: stats.isDirectory(), size: stats.size, modifiedAt: stats.mtimeMs }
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

async function placesIn(home: string): Promise<Folder['places']> {
  const places = PLACES.map((name) => ({ name, path: join(home, name) }))
  const areThere = await Promise.all(places.map(({ path }) => pathExists(path)))
  return [{ name: 'Home', path: home }, ...places.filter((_place, index) => areThere[index])]
}
