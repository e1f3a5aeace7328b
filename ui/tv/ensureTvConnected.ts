import { SerialQueue } from '../../shared/serialQueue'
import { hostBridge } from '../bridge'
import { couldNotConnectMessage, getSendTargetStatus } from './sendTarget'
import type { WindowTv } from '../window/savedTvs'

export type EnsuredTv =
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
  /** Called once, just before an attempt to connect. */
  onConnecting?: (tv: WindowTv) => void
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
  { onConnecting }: ConnectingOptions = {},
): Promise<EnsuredTv> {
  const { tv, isAuthorized } = await getSendTargetStatus(tvs)
  if (!tv) return { tv, error: 'no-tv' }
  if (isAuthorized) return { tv }
  const isConnected = await turns.run(() => connect(tv, onConnecting))
  return isConnected ? { tv } : { tv, error: 'connect-failed' }
}

/** Connects to a TV, and keeps the connection there until the work has ended. */
export const whileConnectedTo = <T>(
  tv: WindowTv,
  work: () => Promise<T>,
  { onConnecting }: ConnectingOptions = {},
): Promise<T> =>
  turns.run(async () => {
    const { isAuthorized } = await getSendTargetStatus([tv])
    if (!isAuthorized && !(await connect(tv, onConnecting))) throw new TvOutOfReach(tv)
    return work()
  })

async function connect(tv: WindowTv, onConnecting: ConnectingOptions['onConnecting']): Promise<boolean> {
  try {
    onConnecting?.(tv)
    await hostBridge.tvConnection.connect(tv)
    await authorizedAt(tv.ip)
    return true
  } catch (error) {
    console.error('TV connection failed:', error)
    return false
  }
}

/** An approved connection to another TV doesn't count. */
function authorizedAt(ip: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const stop = () => {
      clearInterval(poll)
      clearTimeout(limit)
    }
    const poll = setInterval(() => {
      void hostBridge.tvConnection.getStatus().then(
        (status) => {
          if (status.state !== 'authorized' || status.ip !== ip) return
          stop()
          resolve()
        },
        () => {},
      )
    }, pollIntervalMs)
    const limit = setTimeout(() => {
      stop()
      reject(new Error('Connection timeout - please accept on your TV'))
    }, approvalLimitMs)
  })
}
