import { isObject } from '../../shared/jsonObject'
import { messageOf } from '../../shared/messageOf'
import { SerialQueue } from '../../shared/serialQueue'
import { tvKeyOf, type TvKey } from '../../shared/tvKeys'
import type { InstallationReports } from '../diagnostics/installationReports'
import type { LocalCollectionService } from '../library/localCollectionService'
import type { AppSettingsService } from '../storage/appSettingsService'
import type { TvUploads, UploadLedger } from './uploadLedger'

interface Services {
  library: Pick<LocalCollectionService, 'writeSentFiles' | 'readSentFilesOfOtherComputers'>
  uploadLedger: Pick<UploadLedger, 'getEntries'>
  installation: Pick<InstallationReports, 'getInstallationId'>
  settings: Pick<AppSettingsService, 'current'>
}

/**
 * Several computers can share a library. If each only knew the photos that it has sent itself, a TV would get the same
 * photos from each of them. The account doesn't know the user's own photos, so the computers tell each other through the
 * library.
 */
export class SentFilesOfComputers {
  private readonly writes = new SerialQueue()

  constructor(private readonly services: Services) {}

  /**
   * Tells the other computers which files this one has sent to TVs. Doesn't wait for the library, because a NAS may take
   * seconds.
   */
  share(): void {
    // A waiting write reads the upload ledger only when it begins, so it also contains what is sent until then.
    if (this.writes.size < 2) void this.writes.run(() => this.write())
  }

  /** Returns what each of the other computers has sent to the TV. */
  async readOfOthers(tvKey: TvKey | null): Promise<TvUploads[]> {
    const { library, installation } = this.services
    const records = await library.readSentFilesOfOtherComputers(installation.getInstallationId())
    return records.map((record) => record[tvKey ?? '']).filter(isObject) as TvUploads[]
  }

  private async write(): Promise<void> {
    const { library, uploadLedger, installation, settings } = this.services
    try {
      const sent: Record<string, TvUploads> = {}
      for (const tv of settings.current().tv.selectedTVs) {
        const uploads = Object.entries(await uploadLedger.getEntries(tv))
        // Leaves out pieces without a date, because another computer couldn't tell them from later ones with the same
        // id. Also leaves out parts of pictures, which are no files of the library.
        const shared = uploads.filter(([, { version, source }]) => version && !source)
        sent[tvKeyOf(tv) ?? ''] = Object.fromEntries(shared)
      }
      await library.writeSentFiles(installation.getInstallationId(), sent)
    } catch (error) {
      console.warn('[SentFiles] Could not tell other computers what was sent:', messageOf(error))
    }
  }
}
