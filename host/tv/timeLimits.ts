export const HEARTBEAT_INTERVAL_MS = 5000
export const HEARTBEAT_SILENT_MS = 15_000
export const STALE_TOKEN_TIMEOUT_MS = 15_000
export const LEGACY_PROBE_TIMEOUT_MS = 3000

/** How long a TV is given for what, in milliseconds. Tests make these short. */
export interface TvTimeLimits {
  /** One question for the device information, and the pause before the next. */
  probe: number
  probePause: number
  modelQuestion: number
  socketOpen: number
  heartbeatInterval: number
  heartbeatSilent: number
  /** Doubles with each automatic attempt. */
  reconnect: number
  rePairing: number
  /** A saved approval that ends sooner than this was never shown to the user. */
  staleToken: number
  tokenApproval: number
  answer: number
  artList: number
  legacyAnswer: number
  thumbnailAnswer: number
  thumbnailSocket: number
  uploadConfirmation: number
  /** Before another look into the list for a picture that the TV may have taken. */
  uploadLook: number
  sideTransfer: number
  /** Between the last byte of a picture and the end of its side socket. */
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
  reconnect: 1000,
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
