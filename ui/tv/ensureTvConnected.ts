import { hostBridge } from '../bridge'
import { getSendTargetStatus } from '../send/sendTarget'
import type { WindowTv } from '../shell/savedTvs'

export type EnsuredTv =
  | { tv: WindowTv; error?: undefined }
  | { tv: WindowTv; error: 'connect-failed' }
  | { tv: null; error: 'no-tv' }

interface Options {
  /** Called once, just before an attempt to connect. */
  onConnecting?: (tv: WindowTv) => void
}

const pollIntervalMs = 500
const approvalLimitMs = 30_000

/**
 * Connects to the TV that sends go to, and waits until its viewer has allowed it. Never rejects.
 * Call it inside of `withConnectionInUse`.
 */
export async function ensureTvConnected(
  tvs: readonly WindowTv[],
  { onConnecting }: Options = {},
): Promise<EnsuredTv> {
  const { tv, isAuthorized } = await getSendTargetStatus(tvs)
  if (!tv) return { tv, error: 'no-tv' }
  if (isAuthorized) return { tv }

  try {
    onConnecting?.(tv)
    await hostBridge.tvConnection.connect(tv)
    await authorizedAt(tv.ip)
    return { tv }
  } catch (error) {
    console.error('TV connection failed:', error)
    return { tv, error: 'connect-failed' }
  }
}

/** An approved connection to another TV doesn't count. */
export function authorizedAt(ip: string): Promise<void> {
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
