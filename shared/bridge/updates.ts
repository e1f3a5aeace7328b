/** Types for updates of the application. */

export type UpdateStatus =
  'idle' | 'checking' | 'available' | 'downloading' | 'ready' | 'installing' | 'error' | 'unsupported'

/** A version of Orvella, as described by the update feed. */
export interface UpdateInfo {
  version: string
  releaseNotes?: string | { version?: string; note?: string | null }[] | null
  releaseDate?: string
  [field: string]: unknown
}

export interface UpdateProgress {
  percent: number
  [field: string]: unknown
}

export interface MoveToApplicationsResolution {
  type: 'move-to-applications-required'
  detail: string
  bundlePath: string
  applicationsPath: string
  canMoveToApplications: boolean
}

export interface UpdaterState {
  status: UpdateStatus
  info: UpdateInfo | null
  /** How much of the update has been downloaded, in whole per cent. */
  progress: number
  error: string | null
  checkedAt: number | null
  resolution: MoveToApplicationsResolution | null
}

interface WrongPlace {
  ok: false
  reason: 'move-to-applications-required'
  message: string
}

export type UpdateDownloadResult =
  { ok: true; alreadyInProgress?: true } | { ok: false; reason: 'unsupported' } | WrongPlace

export type UpdateInstallResult =
  | { ok: true; action: 'install-update' | 'cancelled' }
  | { ok: false; reason: 'unsupported' | 'not-ready' }
  | (WrongPlace & { resolution: MoveToApplicationsResolution })

export type MoveToApplicationsResult =
  | { ok: true; action: 'already-in-applications' | 'moving-to-applications' }
  | { ok: false; reason: 'unsupported' }
  | { ok: false; reason: 'move-failed'; message: string }
