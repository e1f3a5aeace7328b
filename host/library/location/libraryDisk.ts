import { relative, resolve } from 'node:path'
import type { DesktopPaths } from '../../../platform/desktop'
import { pathExists } from '../../storage/pathExists'
import type { LibraryRecord } from '../records/libraryRecord'
import type { Disks } from './moveFolder'

/** Names that cloud programs give to their folders, such as "OneDrive - Family" or "Meine Ablage" (Google Drive). */
const CLOUD_FOLDER = /cloud|drive|(^|[\\/])(dropbox|mobile documents|mega|box|sync|meine ablage|mi unidad)\b/i
/** macOS can share these folders of the home folder through iCloud. Their paths don't show it. */
const SHARED_BY_MACOS = /^(desktop|documents)\b/i

/**
 * Finds out why a library's folder is missing: the user has deleted it, or its drive is disconnected. A disconnected
 * drive can leave an empty folder in its place. So Orvella remembers on which disk it has last seen the library.
 */
export class LibraryDisk {
  constructor(
    private readonly record: LibraryRecord,
    private readonly disks: Disks,
    private readonly userData: string,
    private readonly places: Pick<DesktopPaths, 'home' | 'downloads'>,
    private readonly platform: NodeJS.Platform = process.platform,
  ) {}

  /**
   * Stores whether the save folder is on this computer's own disk. Call this while the folder contains the library, and
   * only inside `LibraryRecord.runExclusive`.
   */
  async storeWhetherOnDiskOfAppData(saveFolder: string): Promise<void> {
    const { folderOnOwnDisk: known, ...state } = this.record.readState()
    const folderOnOwnDisk = (await this.isOnOwnDisk(saveFolder)) ? saveFolder : undefined
    // If this fails, the next start repeats it.
    if (folderOnOwnDisk !== known) await this.record.writeState({ ...state, folderOnOwnDisk })
  }

  /**
   * Whether the save folder exists on this computer's own disk, and in no cloud folder. If so, and the library is
   * missing, the reason can't be a disconnected drive.
   */
  async existsOnlyOnThisComputer(saveFolder: string): Promise<boolean> {
    const { home, downloads } = this.places
    const place = relative(home, saveFolder)
    const isInCloud = CLOUD_FOLDER.test(place) || (this.platform === 'darwin' && SHARED_BY_MACOS.test(place))
    if (isInCloud || !(await pathExists(saveFolder))) return false
    // Earlier versions suggested the Downloads folder, but didn't store on which disk it was. So it is always
    // treated as a folder on this computer's own disk.
    if (resolve(saveFolder) === resolve(downloads)) return true
    return this.record.readState().folderOnOwnDisk === saveFolder && this.isOnOwnDisk(saveFolder)
  }

  /** Whether a folder is on the disk with Orvella's own data, which is never disconnected. */
  private isOnOwnDisk(folder: string): Promise<boolean> {
    return this.disks.areOnSameDisk(folder, this.userData).catch(() => false)
  }
}
