import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { readTextWithRetries } from '../../platform/busyFiles'
import { isObject, parseJsonOrUndefined, type JsonObject } from '../../shared/jsonObject'
import { replaceFile } from '../storage/replaceFile'
import { SENT_FILES_PREFIX, type LibraryFolder } from './location/libraryFolder'

/**
 * Stores in the library which of its files each computer has sent to TVs. If several computers share the library, each
 * of them would otherwise send the same photos. Each computer writes only its own file, so that no computer can
 * overwrite the data of another one.
 */
export class SentFilesInLibrary {
  /** The path and the content that were written last. An unchanged file isn't written again, so that a NAS can sleep. */
  private written = ''

  constructor(
    private readonly folder: Pick<
      LibraryFolder,
      'getBaseDir' | 'hasConfiguredLibrary' | 'mayBeSharedOrDisconnected' | 'withAccess'
    >,
  ) {}

  /**
   * Also writes if no other computer uses the library yet: one that joins later needs the record at once. Does nothing if
   * the user has chosen no save folder.
   */
  async write(computerId: string, sent: JsonObject): Promise<void> {
    const { folder } = this
    if (!folder.hasConfiguredLibrary()) return
    const path = join(folder.getBaseDir(), nameOf(computerId))
    const text = JSON.stringify(sent)
    if (this.written === path + text) return
    await folder.withAccess(() => replaceFile(path, text))
    this.written = path + text
  }

  async readOfOtherComputers(computerId: string): Promise<JsonObject[]> {
    const { folder } = this
    if (!(await folder.mayBeSharedOrDisconnected())) return []
    const library = folder.getBaseDir()
    return folder.withAccess(async () => {
      const names = await readdir(library)
      const others = names.filter(
        (name) => name.startsWith(SENT_FILES_PREFIX) && name.endsWith('.json') && name !== nameOf(computerId),
      )
      // A cloud folder may not have downloaded one of the files yet.
      const read = (name: string) => readTextWithRetries(join(library, name)).catch(() => '')
      const texts = await Promise.all(others.map(read))
      return texts.map(parseJsonOrUndefined).filter(isObject)
    })
  }
}

const nameOf = (computerId: string) => `${SENT_FILES_PREFIX}${computerId}.json`
