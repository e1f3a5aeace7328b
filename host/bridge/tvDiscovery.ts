import type { Host } from '../host'
import type { TvDiscoveryService } from '../tv/tvDiscoveryService'
import type { Handlers } from './registry'

export const tvDiscoveryHandlers = ({ ofWindow }: Host): Handlers => {
  const discovery = (): TvDiscoveryService => {
    if (!ofWindow.discovery) throw new Error('There is no window to look for TVs')
    return ofWindow.discovery
  }
  return {
    'tvDiscovery.startScan': () => discovery().discoverTVs(),
    'tvDiscovery.discoverByIP': (_context, ip) => discovery().discoverByIP(String(ip ?? '')),
  }
}
