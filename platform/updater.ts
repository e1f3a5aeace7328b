/**
 * Updates the application. It downloads an update only on request, and installs a downloaded one when the application
 * quits.
 */
export interface Updater {
  on<E extends keyof UpdaterEvents>(event: E, listener: (...args: UpdaterEvents[E]) => void): () => void
  /**
   * Looks for an update. Resolves after an event has reported the result, and rejects if the check fails. Deletes a
   * downloaded update that the developers have withdrawn.
   */
  checkForUpdates(): Promise<void>
  /** Downloads the update, unless it is already downloaded or being downloaded. */
  downloadUpdate(): Promise<void>
  /** Quits, installs the update and restarts. If the installation can't begin, the application stays open. */
  quitAndInstall(): void
}

/** Orvella is restarted with this argument if an update couldn't be installed. */
export const UPDATE_FAILED_FLAG = '--update-failed'

export interface UpdateDescription {
  version: string
  releaseNotes: string
}

export interface DownloadProgress {
  /** A whole number from 0 to 100. */
  percent: number
  transferred: number
  total: number
}

export interface UpdaterEvents {
  'checking-for-update': []
  'update-available': [UpdateDescription]
  'update-not-available': [UpdateDescription]
  'download-progress': [DownloadProgress]
  'update-downloaded': [UpdateDescription]
  error: [Error]
}
