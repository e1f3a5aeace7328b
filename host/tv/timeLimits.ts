const HEARTBEAT_INTERVAL_MS = 5000
const HEARTBEAT_SILENT_MS = 15_000
const STALE_TOKEN_TIMEOUT_MS = 15_000
export const LEGACY_PROBE_TIMEOUT_MS = 3000

/** How long Orvella waits for a TV's answers, and between attempts, in milliseconds. Tests use shorter times. */
export interface TvTimeLimits {
  /** How long a request for the device information may take. */
  probe: number
  /** The pause before the device information is requested again. */
  probePause: number
  modelQuestion: number
  socketOpen: number
  heartbeatInterval: number
  heartbeatSilent: number
  rePairing: number
  /** A TV that reports a timeout sooner than this hasn't asked its viewer, so the saved token is stale. */
  staleToken: number
  tokenApproval: number
  answer: number
  artList: number
  legacyAnswer: number
  thumbnailAnswer: number
  thumbnailSocket: number
  uploadConfirmation: number
  /**
   * The pause before Orvella searches the TV's list for a sent picture again. After the same time, an unclear
   * confirmation is accepted.
   */
  uploadLook: number
  sideTransfer: number
  /** How long the socket of a sent picture stays open after the last byte. */
  sideTransferLinger: number
  artListFresh: number
  artSettingsFresh: number
}

export const defaultTimeLimits: TvTimeLimits = {
  probe: 3000,
  probePause: 1000,
  modelQuestion: 5000,
  socketOpen: 30_000,
  heartbeatInterval: HEARTBEAT_INTERVAL_MS,
  heartbeatSilent: HEARTBEAT_SILENT_MS,
  rePairing: 1000,
  staleToken: STALE_TOKEN_TIMEOUT_MS,
  tokenApproval: 30_000,
  answer: 5000,
  artList: 10_000,
  legacyAnswer: LEGACY_PROBE_TIMEOUT_MS,
  thumbnailAnswer: 10_000,
  thumbnailSocket: 15_000,
  uploadConfirmation: 50_000,
  uploadLook: 5000,
  sideTransfer: 30_000,
  sideTransferLinger: 2000,
  artListFresh: 5000,
  artSettingsFresh: 300_000,
}
