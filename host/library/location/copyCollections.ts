import { randomUUID } from 'node:crypto'
import { copyFile, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { readTextWithRetries } from '../../../platform/busyFiles'
import { isAboutFullDisk } from '../../../shared/errorSentences'
import { isObject } from '../../../shared/jsonObject'
import { messageOf } from '../../../shared/messageOf'
import { makeFolderWithoutParents } from '../../storage/makeFolderWithoutParents'
import { pathExists } from '../../storage/pathExists'
import { replaceFile } from '../../storage/replaceFile'
import { MANIFEST_FILE_NAME } from '../records/manifests'
import { ARTIFACTS, listCollectionIds, listFolder } from './libraryFolder'

/**
 * Copies all collections of one library into another one. If both have a collection, its folder gets a second manifest,
 * like a conflicted copy in a cloud folder. When the other library is opened, `addPicturesOfConflictedCopies` adds the
 * pictures to the collection. Throws if the disk is full. A collection or file that can't be copied for another reason
 * is only logged.
 */
export async function copyCollections(from: string, to: string): Promise<void> {
  // The old library may be on a disconnected drive.
  const ids = await listCollectionIds(from).catch(() => [])
  for (const id of ids) await copyCollection(join(from, id), join(to, id)).catch(logUnlessDiskIsFull)
}

async function copyCollection(from: string, to: string): Promise<void> {
  const manifest: unknown = JSON.parse(await readTextWithRetries(join(from, MANIFEST_FILE_NAME)))
  if (!isObject(manifest)) return
  await makeFolderWithoutParents(to)
  await makeFolderWithoutParents(join(to, ARTIFACTS))
  for (const { name } of await listFolder(join(from, ARTIFACTS)))
    await copyNewFile(join(from, ARTIFACTS, name), join(to, ARTIFACTS, name)).catch(logUnlessDiskIsFull)
  // Without the ids of removed pictures, because the other library may be a backup from which the user restores them.
  const content = JSON.stringify({ ...manifest, removedAssetIds: undefined })
  const isKnown = await pathExists(join(to, MANIFEST_FILE_NAME))
  await replaceFile(join(to, isKnown ? `manifest-${randomUUID()}.json` : MANIFEST_FILE_NAME), content)
}

/** Does nothing if the file exists already: the names of pictures are unique. */
async function copyNewFile(from: string, to: string): Promise<void> {
  if (await pathExists(to)) return
  const temp = `${to}.${randomUUID()}.tmp`
  try {
    await copyFile(from, temp)
    await rename(temp, to)
  } catch (error) {
    await rm(temp, { force: true }).catch(() => {})
    throw error
  }
}

function logUnlessDiskIsFull(error: unknown): void {
  const message = messageOf(error)
  if (isAboutFullDisk(message)) throw error
  console.warn('[Library] Could not copy to the other library:', message)
}
