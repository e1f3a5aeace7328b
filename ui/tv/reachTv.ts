import { isOutOfReach } from '../../shared/notConnected'
import { hostBridge } from '../bridge'
import type { WindowTv } from '../window/savedTvs'
import { couldNotConnectMessage } from './sendTarget'

/** A connected TV answers within this time, and a "Connecting…" text would only flicker. */
const QUICK_MS = 300

/** The TV couldn't be reached, so nothing has changed on it. */
export class TvOutOfReach extends Error {
  override readonly name = 'TvOutOfReach'

  constructor(readonly tv: WindowTv) {
    super(couldNotConnectMessage(tv))
  }
}

interface ReachOptions {
  /** Called if connecting takes longer than a moment. */
  onConnecting?: () => void
}

/**
 * Connects a TV before work on it, even if it is asleep or must first ask its owner for permission. Rejects with
 * `TvOutOfReach`; the host has then already told the user that the TV doesn't answer.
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

/** Awaits a request to a TV. Rejects with `TvOutOfReach` if the request never reached the TV. */
export async function rethrowOutOfReach<T>(tv: WindowTv, request: Promise<T>): Promise<T> {
  try {
    return await request
  } catch (error) {
    throw isOutOfReach(error) ? new TvOutOfReach(tv) : error
  }
}
