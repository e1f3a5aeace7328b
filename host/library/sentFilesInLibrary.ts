import { readTextWithRetries } from '../../platform/busyFiles'
import { isObject, parseJsonOrUndefined, type JsonObject } from '../../shared/jsonObject'
import { replaceFile } from '../storage/replaceFile'
import type { LibraryFolder } from './location/libraryFolder'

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
      'getSentFilesRecord' | 'hasConfiguredLibrary' | 'listSentFilesRecordsOfOthers' | 'withAccess'
    >,
  ) {}

  /**
   * Also writes if no other computer uses the library yet: one that joins later needs the record at once. Does nothing if
   * the user has chosen no save folder.
   */
  async write(sent: JsonObject): Promise<void> {
    const { folder } = this
    if (!folder.hasConfiguredLibrary()) return
    const path = folder.getSentFilesRecord()
    const text = JSON.stringify(sent)
    if (this.written === path + text) return
    await folder.withAccess(() => replaceFile(path, text))
    this.written = path + text
  }

  async readOfOtherComputers(): Promise<JsonObject[]> {
    const { folder } = this
    const records = await folder.listSentFilesRecordsOfOthers()
    // A cloud folder may not have downloaded one of the files yet.
    const read = (path: string) => readTextWithRetries(path).catch(() => '')
    const texts = await folder.withAccess(() => Promise.all(records.map(read)))
    return texts.map(parseJsonOrUndefined).filter(isObject)
  }
}
