import toast from 'react-hot-toast'
import type { TvConnectionStatus } from '../../shared/bridge/tv'
import { SerialQueue } from '../../shared/serialQueue'
import { hostBridge } from '../bridge'
import type { WindowTv } from '../window/savedTvs'
import { couldNotConnectMessage, getSendTargetStatus } from './sendTarget'

type EnsuredTv =
  | { tv: WindowTv; error?: undefined }
  | { tv: WindowTv; error: 'connect-failed' }
  | { tv: null; error: 'no-tv' }

/** The TV can't be reached, so nothing has happened there. */
export class TvOutOfReach extends Error {
  constructor(readonly tv: WindowTv | null) {
    super(couldNotConnectMessage(tv))
  }
}

export interface ConnectingOptions {
  /** Called with what the user reads while the connection is needed for another TV. Left out, a toast tells it. */
  onWaiting?: (text: string) => void
  /** Called once, just before an attempt to connect. */
  onConnecting?: (tv: WindowTv) => void
  /** False for work that takes a connected TV along, but isn't worth connecting one. */
  mayConnect?: boolean
}

const pollIntervalMs = 500
const approvalLimitMs = 30_000

/** Whoever took the one main connection to another TV would lose the picture that is on its way. */
const turns = new SerialQueue()

/**
 * Connects to the TV that sends go to, and waits until its viewer has allowed it. Never rejects.
 * Call it inside of `withConnectionInUse`.
 */
export async function ensureTvConnected(
  tvs: readonly WindowTv[],
  options: ConnectingOptions = {},
): Promise<EnsuredTv> {
  const { tv, isAuthorized } = await getSendTargetStatus(tvs)
  if (!tv) return { tv, error: 'no-tv' }
  if (isAuthorized) return { tv }
  return whileConnectedTo(tv, () => Promise.resolve({ tv }), options).catch(() => ({
    tv,
    error: 'connect-failed',
  }))
}

/**
 * As `ensureTvConnected`, for whoever has the picture still to make. Work on another TV isn't waited for yet: the send
 * itself does that, on its card.
 */
export async function ensureTvWithinReach(
  tvs: readonly WindowTv[],
  options: ConnectingOptions = {},
): Promise<EnsuredTv> {
  const { tv, status } = await getSendTargetStatus(tvs)
  return tv && isNeededElsewhere(status, tv) ? { tv } : ensureTvConnected(tvs, options)
}

/**
 * Connects to a TV, and keeps the connection there until the work has ended. Work on another TV is ended first;
 * only a collection sync gives way.
 */
export async function whileConnectedTo<T>(
  tv: WindowTv,
  work: () => Promise<T>,
  options: ConnectingOptions = {},
): Promise<T> {
  for (;;) {
    // Before its turn, so that sends to the other TV go on.
    if (options.mayConnect !== false) await othersAreDone(tv, options)
    const done = await turns.run(async () => {
      const isConnected = await connect(tv, options).catch((error: unknown) => {
        console.error('TV connection failed:', error)
        throw new TvOutOfReach(tv)
      })
      return isConnected && { result: await work() }
    })
    if (done) return done.result
  }
}

async function othersAreDone(tv: WindowTv, { onWaiting }: ConnectingOptions): Promise<void> {
  let shown: string | undefined
  const tell = onWaiting ?? ((text) => (shown = toast.loading(text, { id: shown })))
  for (;;) {
    const { tv: now, status } = await getSendTargetStatus([tv])
    if (!isNeededElsewhere(status, now)) break
    tell(waitingText(status))
    await nextNews()
  }
  if (shown) toast.dismiss(shown)
}

const isNeededElsewhere = (
  status: TvConnectionStatus | null,
  tv: WindowTv | null,
): status is TvConnectionStatus => Boolean(status?.neededFor && status.ip !== tv?.ip)

const waitingText = ({ neededFor, tvName }: TvConnectionStatus) =>
  `Waiting for ${neededFor} on ${tvName ?? 'another TV'}...`

/** Answers false when somebody needs the connection for another TV. */
async function connect(
  tv: WindowTv,
  { onConnecting, mayConnect = true }: ConnectingOptions,
): Promise<boolean> {
  let end: number | null = null
  for (;;) {
    const { tv: now, isAuthorized, status } = await getSendTargetStatus([tv])
    if (isAuthorized) return true
    if (!mayConnect) throw new Error('The TV has gone')
    if (end !== null && Date.now() >= end) {
      throw new Error('Connection timeout - please accept on your TV')
    }
    // An approved connection to another TV doesn't count: somebody has taken it there meanwhile.
    if (end === null || status?.ip !== now?.ip) {
      if (end === null) onConnecting?.(tv)
      const { reason } = await hostBridge.tvConnection.connect(tv, null, { unlessNeeded: true })
      if (reason === 'needed') return false
      end ??= Date.now() + approvalLimitMs
    }
    await nextNews()
  }
}

/** Settles when the connection tells of a change, and now and then without one. */
function nextNews(): Promise<void> {
  return new Promise((resolve) => {
    const settle = () => {
      stop()
      clearTimeout(timer)
      resolve()
    }
    const timer = setTimeout(settle, pollIntervalMs)
    const stop = hostBridge.tvConnection.onConnectionChange(settle)
  })
}
