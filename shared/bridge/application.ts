/** Types for the application itself: updates, installation, dialogs and menus, sign-in, and problem reports. */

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

export interface InstallationInfo {
  installationId: string
  appVersion: string
  platform: string
  distributionChannel: 'mas' | 'windows-store' | 'development' | 'direct'
  releaseChannel: string
}

export interface IdentifyRequest {
  authToken?: string | null
  eventType?: string
}

export type DialogType = 'none' | 'info' | 'question' | 'warning' | 'error'

export interface ConfirmOptions {
  title?: string
  message?: string
  detail?: string
  buttons?: string[]
  defaultId?: number
  cancelId?: number
  type?: DialogType
  noLink?: boolean
}

export interface MessageOptions extends ConfirmOptions {
  attachToWindow?: boolean
}

export type ContextMenuItem = { type: 'separator' } | { id: string; label: string; enabled?: boolean }

export type SignInProvider = 'google' | 'apple'

export type SignInStart = { provider: SignInProvider; mode: 'web-auth-session' } | { port: number }

/**
 * The result of a sign-in with Google or Apple, or with the link in a confirmation mail. Which fields it contains
 * depends on the kind of sign-in.
 */
export interface AuthCallbackPayload {
  callbackUrl?: string
  provider?: SignInProvider | null
  accessToken?: string | null
  refreshToken?: string | null
  code?: string | null
  state?: string | null
  /** A message for the user, and the provider's own code for the failure. Both are missing after a success. */
  error?: string
  errorCode?: string
  [field: string]: unknown
}

/** The account server's record of the user, with all its fields. */
export interface AccountUser {
  id: string
  email?: string | null
  [field: string]: unknown
}

export interface SessionSync {
  user: AccountUser | null
  accessToken?: string | null
}

/** A request of the page to the account server. */
export interface AccountServerRequest {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  /** The path with its query. */
  path: string
  /** The `Authorization` header. An empty text sends none. */
  authorization: string
  body?: unknown
}

export interface SessionToSave {
  accessToken?: string | null
  refreshToken: string
  user?: AccountUser | null
  savedAt?: number
}

export interface SavedSession {
  accessToken: string | null
  refreshToken: string
  user: AccountUser | null
  savedAt: number
}

/** Replaces the saved session after a sign-out, so that an older copy of the session doesn't sign the user in again. */
export interface SignedOutMarker {
  signedOutAt: number
}

export type SynchronousFailure = { ok: false; error: string }
export type SavedSessionAnswer =
  { ok: true; session: SavedSession | SignedOutMarker | null } | SynchronousFailure
export type SynchronousResult = { ok: true } | SynchronousFailure

export interface ReportRequest {
  email?: string | null
  autoReconnect?: boolean
}

export type ReportResult = { success: true; reportId: string | null } | { success: false; error: string }
