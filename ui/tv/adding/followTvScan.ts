import type { HostBridge } from '../../../shared/bridge'
import type { DiscoveredTv, ScanProgress } from '../../../shared/bridge/tv'
import { hostBridge } from '../../bridge'

interface Listener {
  found(tv: DiscoveredTv): void
  progress(progress: ScanProgress): void
}

const listeners = new Set<Listener>()
let source: HostBridge | null = null

/** The host's scan events can't be unsubscribed, so the page subscribes once and passes them on to its listeners. */
export function followTvScan(listener: Listener): () => void {
  if (source !== hostBridge) {
    source = hostBridge
    source.tvDiscovery.onTvFound((_event, tv) => listeners.forEach(({ found }) => found(tv)))
    source.tvDiscovery.onScanProgress((_event, news) => listeners.forEach(({ progress }) => progress(news)))
  }
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
