import type { HostBridge } from '../../../shared/bridge'
import type { DiscoveredTv, ScanProgress } from '../../../shared/bridge/tv'
import { hostBridge } from '../../bridge'

interface Listener {
  found(tv: DiscoveredTv): void
  progress(progress: ScanProgress): void
}

const listeners = new Set<Listener>()
let source: HostBridge | null = null

/**
 * Calls the listener for each event of a scan, until the returned function is called. The page subscribes to the host's
 * scan events only once, because it can't unsubscribe from them.
 */
export function subscribeToTvScan(listener: Listener): () => void {
  if (source !== hostBridge) {
    source = hostBridge
    source.tvDiscovery.onTvFound((_event, tv) => listeners.forEach(({ found }) => found(tv)))
    source.tvDiscovery.onScanProgress((_event, news) => listeners.forEach(({ progress }) => progress(news)))
  }
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
