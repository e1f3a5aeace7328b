import type { Host } from '../host'
import { checkArtMode } from '../tv/art/artModeCheck'
import { makeConnection } from '../tv/tvLink'
import type { Handlers } from './registry'

export const tvDiscoveryHandlers = (
  host: Pick<Host, 'discovery' | 'pushes' | 'savedTvs' | 'tvLink'>,
): Handlers => {
  return {
    'tvDiscovery.startScan': () => host.discovery.discoverTVs(),
    'tvDiscovery.discoverByIP': (_context, ip) => host.discovery.discoverByIP(String(ip ?? '')),
    'tvDiscovery.checkArtMode': ({ page }, tv) =>
      checkArtMode(tv, () =>
        makeConnection(host, {
          onEvent(...[kind, payload]) {
            if (kind === 'authorization-prompt') {
              host.pushes.toAskingPage(page, 'tvConnection.onAuthorizationPrompt', payload)
            }
          },
        }),
      ),
  }
}
