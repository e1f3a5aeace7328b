export const LEGACY_PROBE_TIMEOUT_MS = 3000

/** Time limits and pauses for the connection to a TV, in milliseconds. Tests use shorter times. */
export interface TvTimeLimits {
  /** How long a TV may take to send its device information. */
  probe: number
  /** The pause before a TV that hasn't sent its device information is asked again. */
  probePause: number
  /** How long a TV may take to tell its model, if the device information is requested only for this. */
  modelQuestion: number
  /** How long the web socket to a TV may take to open. */
  socketOpen: number
  /** The pause between the pings that show whether a connected TV is still there. */
  heartbeatInterval: number
  /** A TV that has answered pings before, but sends nothing for this time, counts as gone. */
  heartbeatSilent: number
  /** The pause before Orvella pairs again with a TV that has rejected its saved token. */
  rePairing: number
  /** A TV that reports a timeout sooner than this hasn't asked its viewer, so the saved token is stale. */
  staleToken: number
  /** How long the viewer of a newer TV has to choose Allow. */
  tokenApproval: number
  /** After this time, an Allow question counts as ignored, even if the TV hasn't said so. */
  question: number
  /** How long a TV may take to answer most requests. */
  answer: number
  /** How long a TV may take to list all its pieces, or to delete several of them. */
  artList: number
  /** The pause before an empty list of pieces is read again. */
  emptyArtList: number
  /** If many pieces are deleted, the TV may take this long for each of them. */
  deletionPerPiece: number
  /** How long a TV may take to answer requests that only older TVs know. */
  legacyAnswer: number
  /** How long a TV may take to answer a request for a thumbnail. */
  thumbnailAnswer: number
  /** How long a thumbnail may take to arrive, if the TV sends it over an extra connection. */
  thumbnailSocket: number
  /** How long an upload may take, from its start until the TV confirms the picture. */
  uploadConfirmation: number
  /**
   * The pause between two searches for a sent picture in the TV's list. An unclear confirmation is accepted if no
   * clearer one follows within this time.
   */
  uploadLook: number
  /** How long Orvella may take to send a picture's bytes to the TV. */
  sideTransfer: number
  /** How long the socket of a sent picture stays open after the last byte. */
  sideTransferLinger: number
  /** How long the cached list of all pieces on a TV is used before it is read again. */
  artListFresh: number
}

export const defaultTimeLimits: TvTimeLimits = {
  probe: 3000,
  probePause: 1000,
  modelQuestion: 5000,
  socketOpen: 30_000,
  heartbeatInterval: 5000,
  heartbeatSilent: 15_000,
  rePairing: 1000,
  staleToken: 15_000,
  tokenApproval: 30_000,
  question: 60_000,
  answer: 5000,
  artList: 10_000,
  emptyArtList: 5000,
  deletionPerPiece: 100,
  legacyAnswer: LEGACY_PROBE_TIMEOUT_MS,
  thumbnailAnswer: 10_000,
  thumbnailSocket: 15_000,
  uploadConfirmation: 50_000,
  uploadLook: 5000,
  sideTransfer: 30_000,
  sideTransferLinger: 2000,
  artListFresh: 5000,
}

/** How long and how often Orvella tries to connect its saved TVs, in milliseconds. Tests use shorter times. */
export interface PoolTimeLimits {
  /**
   * The pause after the first failed attempt. It doubles with each further failed attempt, up to `longestReconnect`.
   */
  reconnect: number
  longestReconnect: number
  /** The pause before the window asks each TV again what it shows. */
  artPoll: number
  /**
   * How long a TV may take to tell whether it is in Art Mode, when the window asks what it shows. Older TVs never
   * answer.
   */
  artMode: number
  /**
   * The pause before a thumbnail is requested again. TVs may refuse to send thumbnails for a moment after an upload.
   */
  thumbnailRetry: number
  /**
   * After Orvella's start and the computer's wake-up, `reach` repeats all failed attempts for this long, because the
   * computer's network may not be ready yet.
   */
  startUp: number
  /** The pause between the computer's wake-up and the first attempt to connect, because its network needs a moment. */
  afterComputerWakes: number
  /**
   * How long `reach` repeats failed attempts. A sleeping TV may refuse connections for 20 s after its wake-up packet.
   */
  reach: number
  /**
   * How long `reach` repeats attempts if the TV doesn't answer at all. It may have no power, but some sleeping TVs
   * don't answer either. An attempt takes 11 s, so this is enough for two.
   */
  silence: number
  /** The pause between two searches for a TV at other addresses, while `reach` gets no answer from it. */
  lookElsewhere: number
  /** The pause between the first two attempts of `reach`. It becomes longer if the TV drops each new connection. */
  look: number
}

export const defaultPoolTimeLimits: PoolTimeLimits = {
  reconnect: 10_000,
  longestReconnect: 300_000,
  artPoll: 30_000,
  artMode: 1000,
  thumbnailRetry: 1500,
  startUp: 15_000,
  afterComputerWakes: 2500,
  reach: 25_000,
  silence: 21_000,
  lookElsewhere: 3000,
  look: 100,
}
