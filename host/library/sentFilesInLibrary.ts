import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { readTextWithRetries } from '../../platform/busyFiles'
import { isObject, parseJsonOrUndefined, type JsonObject } from '../../shared/jsonObject'
import { replaceFile } from '../storage/replaceFile'
import type { LibraryFolder } from './location/libraryFolder'

const PREFIX = 'sent-to-tvs-'

/**
 * Stores in the library which of its files each computer has sent to TVs. If several computers share the library, each
 * of them would otherwise send the same photos. Each computer writes only its own file, so that no computer can
 * overwrite the data of another one.
 */
export class SentFilesInLibrary {
  constructor(
    private readonly folder: Pick<LibraryFolder, 'getBaseDir' | 'mayBeSharedOrDisconnected' | 'withAccess'>,
  ) {}

  /** Does nothing if no other computer can use the library. */
  async write(computerId: string, sent: JsonObject): Promise<void> {
    const { folder } = this
    if (!(await folder.mayBeSharedOrDisconnected())) return
    const path = join(folder.getBaseDir(), nameOf(computerId))
    await folder.withAccess(() => replaceFile(path, JSON.stringify(sent)))
  }

  async readOfOtherComputers(computerId: string): Promise<JsonObject[]> {
    const { folder } = this
    if (!(await folder.mayBeSharedOrDisconnected())) return []
    const library = folder.getBaseDir()
    return folder.withAccess(async () => {
      const names = await readdir(library)
      const others = names.filter(
        (name) => name.startsWith(PREFIX) && name.endsWith('.json') && name !== nameOf(computerId),
      )
      const texts = await Promise.all(others.map((name) => readTextWithRetries(join(library, name))))
      return texts.map(parseJsonOrUndefined).filter(isObject)
    })
  }
}

const nameOf = (computerId: string) => `${PREFIX}${computerId}.json`
