import { randomUUID } from 'node:crypto'
import { cp, mkdir, open, readdir, rm, rmdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { messageOf } from '../../shared/messageOf'
import { renameOnceFree } from '../../platform/renameOnceFree'

/** What a move asks of the disks. */
export interface Disks {
  rename(from: string, to: string): Promise<void>
  copyFolder(from: string, to: string): Promise<void>
}

export const realDisks: Disks = {
  rename: renameOnceFree,
  copyFolder: async (from, to) => {
    await cp(from, to, { recursive: true, preserveTimestamps: true })
    await flushToDisk(to)
  },
}

/**
 * The original is deleted after this. Until now the system may hold the copy in memory, and the disk may be unplugged,
 * or turn out to be full. Some disks know no flushing.
 */
async function flushToDisk(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) await flushToDisk(path)
    if (!entry.isFile()) continue
    const file = await open(path)
    try {
      await file.sync()
    } catch (error) {
      if (LOST_WRITES.includes((error as NodeJS.ErrnoException).code ?? '')) throw error
    } finally {
      await file.close()
    }
  }
}

const LOST_WRITES = ['EIO', 'ENOSPC', 'EDQUOT']

const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/

const leftoverName = (target: string) => `${target}.${randomUUID()}.tmp`

/** Whether a folder is what a cut off copy or deletion has left. The whole one is at another place. */
export function isLeftover(name: string): boolean {
  const [end, id = ''] = name.split('.').reverse()
  return end === 'tmp' && UUID.test(id)
}

/**
 * Brings a folder to its new place whole or not at all. To another disk it is copied, and the original stays for the
 * caller to delete.
 */
export async function bringFolder(source: string, target: string, disks: Disks): Promise<'moved' | 'copied'> {
  await mkdir(dirname(target), { recursive: true })
  // Windows renames no folder onto another one, empty or not.
  await rmdir(target).catch(() => {})
  try {
    await disks.rename(source, target)
    return 'moved'
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error
  }
  await deleteLeftovers(target)
  const copy = leftoverName(target)
  try {
    await disks.copyFolder(source, copy)
    await disks.rename(copy, target)
    return 'copied'
  } catch (error) {
    await rm(copy, { recursive: true, force: true }).catch(() => {})
    throw error
  }
}

/** What earlier tries have left beside a place. */
export async function deleteLeftovers(target: string): Promise<void> {
  const names = await readdir(dirname(target)).catch(() => [])
  const leftovers = names.filter((name) => name.startsWith(`${basename(target)}.`) && isLeftover(name))
  for (const name of leftovers) {
    await rm(join(dirname(target), name), { recursive: true, force: true }).catch(() => {})
  }
}

export async function moveDirectoryContents(source: string, target: string, disks: Disks): Promise<void> {
  if ((await bringFolder(source, target, disks)) === 'copied') await deleteWhole(source, disks)
}

/**
 * For a folder of which there is another copy: one that can't be deleted only takes room. It loses its name first, so
 * that half of it is never taken for the whole.
 */
export async function deleteWhole(folder: string, disks: Disks): Promise<void> {
  try {
    const nameless = leftoverName(folder)
    await disks.rename(folder, nameless)
    await rm(nameless, { recursive: true })
  } catch (error) {
    console.warn(`[Library] Could not delete ${folder} after it was copied:`, messageOf(error))
  }
}
