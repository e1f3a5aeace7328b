import { randomUUID } from 'node:crypto'
import { cp, mkdir, open, readdir, rm, rmdir, stat, statfs } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { messageOf } from '../../../shared/messageOf'
import { renameWithRetries } from '../../../platform/busyFiles'
import { rethrowIfDataWasLost } from '../../storage/replaceFile'

/** The disk operations of a move. Tests replace them to simulate a second disk or a full disk. */
export interface Disks {
  rename(from: string, to: string): Promise<void>
  copyFolder(from: string, to: string): Promise<void>
  /** How much can still be written to the disk of a folder. */
  freeBytes(folder: string): Promise<number>
  areOnSameDisk(folder: string, other: string): Promise<boolean>
}

export const realDisks: Disks = {
  rename: renameWithRetries,
  copyFolder: async (from, to) => {
    await cp(from, to, { recursive: true, preserveTimestamps: true })
    await flushToDisk(to)
  },
  async freeBytes(folder) {
    const { bavail, bsize } = await statfs(folder)
    return bavail * bsize
  },
  async areOnSameDisk(folder, other) {
    const [one, two] = await Promise.all([stat(folder), stat(other)])
    return one.dev === two.dev
  },
}

/** Waits until the copied files are really written to the disk, because the original is deleted next. */
async function flushToDisk(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) await flushToDisk(path)
    if (!entry.isFile()) continue
    // Windows only flushes files that are open for writing.
    const file = await open(path, 'r+').catch(() => open(path))
    try {
      await file.sync().catch(rethrowIfDataWasLost)
    } finally {
      await file.close()
    }
  }
}

const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/

const leftoverName = (target: string) => `${target}.${randomUUID()}.tmp`

/** Whether a folder's name shows that it is left over from an interrupted copy or deletion. */
export function isLeftoverFolderName(name: string): boolean {
  const [end, id = ''] = name.split('.').reverse()
  return end === 'tmp' && UUID.test(id)
}

/**
 * Moves a folder completely or not at all. If the target is on another disk, the folder is copied, and the caller has
 * to delete the original.
 */
export async function moveOrCopyFolder(
  source: string,
  target: string,
  disks: Disks,
): Promise<'moved' | 'copied'> {
  await makeRoomForFolder(target)
  try {
    await disks.rename(source, target)
    return 'moved'
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error
  }
  await copyWholeFolder(source, target, disks)
  return 'copied'
}

/** Copies a folder completely or not at all. */
export async function copyWholeFolder(source: string, target: string, disks: Disks): Promise<void> {
  await makeRoomForFolder(target)
  await deleteLeftoversBeside(target)
  const copy = leftoverName(target)
  try {
    await disks.copyFolder(source, copy)
    await disks.rename(copy, target)
  } catch (error) {
    await rm(copy, { recursive: true, force: true }).catch(() => {})
    throw error
  }
}

async function makeRoomForFolder(target: string): Promise<void> {
  await mkdir(dirname(target), { recursive: true })
  // Deletes an empty folder at the target, because Windows can't rename a folder to the name of an existing one.
  await rmdir(target).catch(() => {})
}

/** Deletes the incomplete folders that interrupted copies to `target` have left beside `target`. */
export async function deleteLeftoversBeside(target: string): Promise<void> {
  const names = await readdir(dirname(target)).catch(() => [])
  const leftovers = names.filter(
    (name) => name.startsWith(`${basename(target)}.`) && isLeftoverFolderName(name),
  )
  for (const name of leftovers) {
    await rm(join(dirname(target), name), { recursive: true, force: true }).catch((error: unknown) =>
      console.warn(`[Library] Could not delete ${name}:`, messageOf(error)),
    )
  }
}

export async function moveFolder(source: string, target: string, disks: Disks): Promise<void> {
  if ((await moveOrCopyFolder(source, target, disks)) === 'copied') await renameAndDeleteFolder(source, disks)
}

/**
 * Deletes a folder. Renames it first, so that a half-deleted folder is never taken for a complete one. Also deletes
 * what is left if the host ended during an earlier call. Call this only if there is another copy of the folder. A
 * failure is only logged, because a second copy does no harm and only takes up space.
 */
export async function renameAndDeleteFolder(folder: string, disks: Disks): Promise<void> {
  try {
    await disks.rename(folder, leftoverName(folder))
  } catch (error) {
    console.warn(`[Library] Could not delete ${folder} after it was copied:`, messageOf(error))
  }
  await deleteLeftoversBeside(folder)
}
