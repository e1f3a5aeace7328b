import { isObject } from '../../shared/jsonObject'
import { messageOf } from '../../shared/messageOf'
import { tvKeyOf, type TvKey } from '../../shared/tvKeys'
import type { LocalCollectionService } from '../library/localCollectionService'
import type { AppSettingsService } from '../storage/appSettingsService'
import type { TvUploads, UploadLedger } from './uploadLedger'

interface Services {
  library: Pick<LocalCollectionService, 'writeSentFiles' | 'readSentFilesOfOtherComputers'>
  uploadLedger: Pick<UploadLedger, 'getEntries' | 'onChanged'>
  settings: Pick<AppSettingsService, 'current' | 'callWithTvsNowAndAfterEachSave'>
}

/**
 * Several computers can share a library. If each only knew the photos that it has sent itself, a TV would get the same
 * photos from each of them. The account doesn't know the user's own photos, so the computers tell each other through the
 * library.
 */
export class SentFilesOfComputers {
  constructor(private readonly services: Services) {}

  /**
   * Tells the other computers which files this one has sent to TVs: now, and after each change. Waits until nothing has
   * changed for `pauseMs`, because a sync changes the upload ledger after each picture.
   */
  keepShared(pauseMs = 5000): void {
    const { uploadLedger, settings } = this.services
    let timer: NodeJS.Timeout | undefined
    const shareSoon = () => {
      clearTimeout(timer)
      timer = setTimeout(() => void this.write(), pauseMs).unref()
    }
    uploadLedger.onChanged = shareSoon
    // The user may have changed to another library, which doesn't know yet what was sent before.
    settings.callWithTvsNowAndAfterEachSave(shareSoon)
  }

  /** Returns what each of the other computers has sent to the TV. */
  async readOfOthers(tvKey: TvKey | null): Promise<TvUploads[]> {
    const records = await this.services.library.readSentFilesOfOtherComputers()
    return records.map((record) => record[tvKey ?? '']).filter(isObject) as TvUploads[]
  }

  private async write(): Promise<void> {
    const { library, uploadLedger, settings } = this.services
    try {
      const sent: Record<string, TvUploads> = {}
      for (const tv of settings.current().tv.selectedTVs) {
        const uploads = Object.entries(await uploadLedger.getEntries(tv))
        // Leaves out pieces without a date, because another computer couldn't tell them from later ones with the same
        // id. Also leaves out the parts of a picture that spans a wall, because they are no files of the library. Only
        // such parts have a `source`.
        const shared = uploads.filter(([, { version, source }]) => version && !source)
        sent[tvKeyOf(tv) ?? ''] = Object.fromEntries(shared)
      }
      await library.writeSentFiles(sent)
    } catch (error) {
      console.warn('[SentFiles] Could not tell other computers what was sent:', messageOf(error))
    }
  }
}
