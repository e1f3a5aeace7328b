/**
 * What the host expects of whatever keeps the application up to date. It never downloads unasked, and installs what
 * it has downloaded when the application quits.
 */
export interface Updater {
  on<E extends keyof UpdaterEvents>(event: E, listener: (...args: UpdaterEvents[E]) => void): () => void
  /** Settles after the reports of this check. */
  checkForUpdates(): Promise<void>
  /** What is on its way or there already isn't fetched again. */
  downloadUpdate(): Promise<void>
  /** Installs at once and starts the application again. Quits only when nothing can stand in the way any more. */
  quitAndInstall(): void
}

export interface UpdateDescription {
  version: string
  releaseNotes: string
}

export interface DownloadProgress {
  /** Whole ones. */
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
