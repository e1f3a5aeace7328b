import { isOutOfReach } from '../../shared/notConnected'
import { hostBridge } from '../bridge'
import type { WindowTv } from '../window/savedTvs'
import { couldNotConnectMessage } from './sendTarget'

/** A connected TV answers faster, and a text would only flicker. */
const QUICK_MS = 300

/** The TV can't be reached, so nothing has happened there. */
export class TvOutOfReach extends Error {
  override readonly name = 'TvOutOfReach'

  constructor(readonly tv: WindowTv) {
    super(couldNotConnectMessage(tv))
  }
}

interface ReachOptions {
  /** Called when connecting takes a moment. */
  onConnecting?: () => void
}

/**
 * Connects a TV for work on it, also one that sleeps or asks its viewer first. Rejects with `TvOutOfReach`; the host has
 * told the user by then that a TV doesn't answer.
 */
export async function reachTv(tv: WindowTv, { onConnecting }: ReachOptions = {}): Promise<void> {
  const timer = onConnecting && window.setTimeout(onConnecting, QUICK_MS)
  try {
    await hostBridge.tvConnection.reach(tv)
  } catch (error) {
    console.warn(`Could not connect to ${tv.ip}:`, error)
    throw new TvOutOfReach(tv)
  } finally {
    window.clearTimeout(timer)
  }
}

/** Waits for a request that changes a TV. Rejects with `TvOutOfReach` when nothing of it has reached the TV. */
export async function orOutOfReach<T>(tv: WindowTv, request: Promise<T>): Promise<T> {
  try {
    return await request
  } catch (error) {
    throw isOutOfReach(error) ? new TvOutOfReach(tv) : error
  }
}
