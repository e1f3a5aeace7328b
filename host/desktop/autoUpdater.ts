import type { Desktop } from '../../platform/desktop'
import { UPDATE_FAILED_FLAG, type Updater } from '../../platform/updater'
import type {
  MoveToApplicationsResult,
  UpdateDownloadResult,
  UpdateInstallResult,
  UpdaterState,
} from '../../shared/bridge/updates'
import type { Pushes } from '../window/pushes'
import type { UserMessages } from '../window/userMessages'
import type { Configuration } from '../configuration'
import type { Quitting } from './quitIfConfirmed'
import { getDialogIcon } from './dialogIcon'
import { isStoreBuild } from './storeBuild'
import { getMacUpdaterLocationIssue, type UpdaterLocationIssue } from './updaterLocation'

interface Context {
  /** Null for a build without an update feed. */
  updater: Updater | null
  desktop: Desktop
  configuration: Pick<Configuration, 'developmentMode'>
  pushes: Pick<Pushes, 'toMainOrOnboardingWindow'>
  userMessages: Pick<UserMessages, 'tell'>
  quitting: Quitting
}

const UPDATE_CHECK_INTERVAL_MS = 21_600_000
const CHECK_AGAIN_AFTER_FAILURE_MS = 600_000

/**
 * Checks regularly for a new version, downloads it when the user agrees, and reports the progress to the window. A
 * downloaded version is installed when the user quits, or at once on request.
 */
export class AutoUpdater {
  private state: UpdaterState = {
    status: 'idle',
    info: null,
    progress: 0,
    error: null,
    checkedAt: null,
    resolution: null,
  }
  /** True after the user has chosen to install an update. Orvella then quits, unless the installation fails. */
  private isInstalling = false
  private updaterCheckTimer: NodeJS.Timeout | undefined
  /** Null if this build can't update itself. */
  private readonly updater: Updater | null

  constructor(private readonly context: Context) {
    const { updater, desktop, configuration } = context
    const isUnsupported =
      isStoreBuild(desktop) || desktop.buildKind === 'source' || configuration.developmentMode
    this.updater = isUnsupported ? null : updater
  }

  /** Checks for a new version now and regularly from now on. */
  setupAutoUpdater(): void {
    const { updater } = this
    if (!updater)
      return this.setUpdaterState({ status: 'unsupported', resolution: null, checkedAt: Date.now() })

    const { pushes } = this.context
    const calm = { error: null, resolution: null }
    updater.on('checking-for-update', () => {
      // Checks continue if an update has been downloaded, because there may be a newer one.
      if (!this.isReady) this.setUpdaterState({ status: 'checking', ...calm, checkedAt: Date.now() })
    })
    updater.on('update-available', (info) => {
      if (this.isReady && info.version === this.state.info?.version) return
      this.setUpdaterState({
        status: 'available',
        info: { ...info },
        progress: 0,
        ...calm,
        checkedAt: Date.now(),
      })
      pushes.toMainOrOnboardingWindow('updater.onUpdateAvailable', { ...info })
    })
    updater.on('update-not-available', (info) => {
      this.setUpdaterState({
        status: 'idle',
        info: { ...info },
        progress: 0,
        ...calm,
        checkedAt: Date.now(),
      })
    })
    updater.on('download-progress', (progress) => {
      this.setUpdaterState({ status: 'downloading', progress: Math.round(progress.percent), ...calm })
      pushes.toMainOrOnboardingWindow('updater.onDownloadProgress', { ...progress })
    })
    updater.on('update-downloaded', (info) => {
      this.setUpdaterState({
        status: 'ready',
        info: { ...info },
        progress: 100,
        ...calm,
        checkedAt: Date.now(),
      })
      pushes.toMainOrOnboardingWindow('updater.onUpdateDownloaded', { ...info })
    })
    updater.on('error', (error) => this.handleUpdaterError(error))

    this.checkPeriodically(updater)
  }

  /**
   * Tells the user if the last update couldn't be installed. The old version has then started again, and the user could
   * think that it is the new one.
   */
  explainFailedUpdate(argv: string[]): void {
    if (!argv.includes(UPDATE_FAILED_FLAG)) return
    const { desktop } = this.context
    void desktop.showMessageBox({
      type: 'warning',
      title: 'Update Not Installed',
      message: "Orvella couldn't be updated.",
      detail:
        "Another program is still using Orvella's files, for example an AI app that is connected to it. Quit your AI apps, then install the update again.",
      buttons: ['OK'],
      icon: getDialogIcon(desktop),
    })
  }

  stopChecking(): void {
    clearTimeout(this.updaterCheckTimer)
  }

  getUpdaterStateSnapshot(): UpdaterState {
    return { ...this.state }
  }

  /**
   * Checks for a new version, and returns the result. Does nothing if an update is being downloaded or is ready. Throws
   * if the check fails.
   */
  async check(): Promise<UpdaterState> {
    const { updater } = this
    if (!updater || this.reportLocationIssue() || this.isBusy) return this.getUpdaterStateSnapshot()
    this.setUpdaterState({ status: 'checking', error: null, resolution: null, checkedAt: Date.now() })
    try {
      await updater.checkForUpdates()
    } catch (error) {
      this.setErrorState(error as Error)
      throw error
    }
    return this.getUpdaterStateSnapshot()
  }

  /** Returns as soon as the download has started. Events tell the window how far the download is. */
  download(): UpdateDownloadResult {
    const { updater } = this
    if (!updater) return { ok: false, reason: 'unsupported' }
    const issue = this.reportLocationIssue()
    if (issue) return { ok: false, reason: issue.code, message: issue.message }
    if (this.isBusy) return { ok: true, alreadyInProgress: true }
    this.setUpdaterState({ status: 'downloading', progress: 0, error: null, resolution: null })
    updater.downloadUpdate().catch((error: Error) => {
      console.error('Update download failed:', error)
      this.setErrorState(error)
    })
    return { ok: true }
  }

  /** Quits Orvella, installs the downloaded update and starts it. Doesn't ask the user. */
  install(): UpdateInstallResult {
    const { updater } = this
    if (!updater) return { ok: false, reason: 'unsupported' }
    const issue = this.reportLocationIssue()
    if (issue) {
      return { ok: false, reason: issue.code, message: issue.message, resolution: resolutionOf(issue) }
    }
    if (this.state.status !== 'ready') return { ok: false, reason: 'not-ready' }

    const { quitting } = this.context
    this.isInstalling = true
    quitting.isQuitting = true
    quitting.isQuitPromptInProgress = false
    this.setUpdaterState({ status: 'installing', error: null, resolution: null })
    // The installation starts a moment later, so that the window still gets the answer to its request.
    setImmediate(() => updater.quitAndInstall())
    return { ok: true, action: 'install-update' }
  }

  /** Moves Orvella to /Applications, because macOS can only update it there. */
  moveToApplications(): MoveToApplicationsResult {
    const { desktop } = this.context
    if (desktop.platform !== 'darwin' || !desktop.moveToApplicationsFolder) {
      return { ok: false, reason: 'unsupported' }
    }
    if (desktop.canUpdateInItsFolder()) return { ok: true, action: 'already-in-applications' }
    try {
      if (desktop.moveToApplicationsFolder()) return { ok: true, action: 'moving-to-applications' }
    } catch (error) {
      console.error('Moving to /Applications failed:', error)
    }
    const message = 'Orvella could not be moved to /Applications automatically.'
    return { ok: false, reason: 'move-failed', message }
  }

  /** True if an update has been downloaded and can be installed. */
  private get isReady(): boolean {
    return this.state.status === 'ready'
  }

  private get isBusy(): boolean {
    return this.state.status === 'downloading' || this.isReady
  }

  private setUpdaterState(patch: Partial<UpdaterState>): void {
    const { pushes, userMessages } = this.context
    const { status } = this.state
    this.state = { ...this.state, ...patch }
    pushes.toMainOrOnboardingWindow('updater.onStatusChange', this.getUpdaterStateSnapshot())
    // Automatic checks may fail without a message, but the user has asked for this download or installation.
    if (patch.error && (status === 'downloading' || status === 'installing')) userMessages.tell(patch.error)
  }

  private checkPeriodically(updater: Updater): void {
    this.scheduleCheck(UPDATE_CHECK_INTERVAL_MS, updater)
    if (this.reportLocationIssue()) return
    updater.checkForUpdates().catch((error: unknown) => {
      console.error('Update check failed:', error)
      // A check that was due during sleep runs as soon as the computer wakes up, when it has no network yet.
      this.scheduleCheck(CHECK_AGAIN_AFTER_FAILURE_MS, updater)
    })
  }

  private scheduleCheck(ms: number, updater: Updater): void {
    clearTimeout(this.updaterCheckTimer)
    this.updaterCheckTimer = setTimeout(() => this.checkPeriodically(updater), ms)
  }

  /** If macOS can't update Orvella in its present folder, reports that to the window, and returns the issue. */
  private reportLocationIssue(): UpdaterLocationIssue | null {
    const issue = getMacUpdaterLocationIssue(this.context.desktop)
    if (issue) this.setUpdaterLocationIssue(issue)
    return issue
  }

  private setUpdaterLocationIssue(issue: UpdaterLocationIssue): void {
    this.setUpdaterState({
      status: 'error',
      info: null,
      progress: 0,
      error: issue.message,
      checkedAt: Date.now(),
      resolution: resolutionOf(issue),
    })
  }

  private handleUpdaterError(error: Error): void {
    console.error('Auto-updater error:', error)
    // If an update is downloaded already, the error comes from a later check, for example without internet. It is
    // ignored, because the downloaded update can still be installed.
    if (this.isReady) return
    // If an installation fails, Orvella keeps running, so closing and quitting must work as before.
    if (this.isInstalling) this.context.quitting.isQuitting = false
    this.isInstalling = false
    const isReadOnly = /read-only volume/i.test(error.message)
    if (!isReadOnly || !this.reportLocationIssue()) this.setErrorState(error)
  }

  private setErrorState({ message }: Error): void {
    this.setUpdaterState({ status: 'error', error: message, resolution: null, checkedAt: Date.now() })
  }
}

const resolutionOf = ({
  code: type,
  detail,
  bundlePath,
  applicationsPath,
  canMoveToApplications,
}: UpdaterLocationIssue) => ({ type, detail, bundlePath, applicationsPath, canMoveToApplications })
