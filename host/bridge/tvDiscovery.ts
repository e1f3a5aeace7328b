import type { Host } from '../host'
import { checkArtModeSupport } from '../tv/art/checkArtModeSupport'
import { createTvConnection } from '../tv/tvServices'
import type { Handlers } from './registry'

export const tvDiscoveryHandlers = (
  host: Pick<Host, 'discovery' | 'pool' | 'savedTvCorrections' | 'tvServices'>,
): Handlers => {
  return {
    'tvDiscovery.startScan': () => host.discovery.discoverTVs(),
    'tvDiscovery.discoverByIP': (_context, ip) => host.discovery.discoverByIP(String(ip ?? '')),
    'tvDiscovery.checkArtMode': (_context, tv) =>
      checkArtModeSupport(tv, () =>
        createTvConnection(host, {
          onEvent(...[kind, payload]) {
            if (kind === 'authorization-prompt') host.pool.showPromptOfNewTv(tv, payload)
          },
        }),
      ),
  }
}
