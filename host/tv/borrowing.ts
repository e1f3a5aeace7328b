import type { SavedTv } from '../../shared/bridge/settings'
import type { WindowServices } from '../desktop/windowServices'
import { isSameTv } from './identity'
import type { UseOptions } from './link/inUseMark'
import type { SimpleTvConnection } from './link/simpleTvConnection'
import { waitForScheduledTvAuthorization } from './link/tvAuthorization'

export type BorrowingStep = 'ready' | 'attempt' | 'waiting-for-authorization' | 'authorized'

export interface Borrower extends Required<Pick<UseOptions, 'waitsAs'>> {
  /** What others read who wait for it. */
  reason: string
  /** Why it fails without a main window, which the connection belongs to. */
  noWindow: string
  /** Why it fails when the TV lets nobody in, or the connection has gone to another one. */
  notOnTv: string
  /** Hears how the connection comes to the TV. */
  onStep?(step: BorrowingStep, connection: SimpleTvConnection): void
}

/** The connection, for one request. Fails when it has left the TV that is meant, so ask anew before the next one. */
export type Borrowed = () => SimpleTvConnection

/**
 * The main connection, for work on one TV: from connecting to the end of the work, nothing takes it away by itself.
 * Whoever works on another TV ends that first.
 */
export async function borrowMainConnection<T>(
  ofWindow: Pick<WindowServices, 'mainConnection'>,
  tv: SavedTv,
  borrower: Borrower,
  work: (connection: Borrowed, tv: SavedTv) => Promise<T>,
): Promise<T> {
  const { reason, waitsAs, noWindow, notOnTv, onStep } = borrower
  const connection = ofWindow.mainConnection
  if (!connection) throw new Error(noWindow)
  const isOnTv = () => connection.connectionState === 'authorized' && isSameTv(connection.currentTv, tv)
  const borrowed = () => {
    if (isOnTv()) return connection
    throw new Error(notOnTv)
  }

  const connectAndWork = async () => {
    // A new window has brought a new connection while this one was waited for.
    if (ofWindow.mainConnection !== connection) return borrowMainConnection(ofWindow, tv, borrower, work)
    if (isOnTv()) onStep?.('ready', connection)
    else {
      onStep?.('attempt', connection)
      connection.setAutoReconnectEnabled(true)
      await connection.connect(tv)
      if (!isOnTv()) onStep?.('waiting-for-authorization', connection)
      await waitForScheduledTvAuthorization(connection)
      onStep?.('authorized', borrowed())
    }
    // The router may have given it another address meanwhile.
    return work(borrowed, { ...tv, ip: borrowed().currentTv!.ip })
  }
  return connection.whileInUse(reason, connectAndWork, isOnTv() ? {} : { waitsAs })
}
