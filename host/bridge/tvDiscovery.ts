import type { Host } from '../host'
import { checkArtMode } from '../tv/art/artModeCheck'
import { makeConnection } from '../tv/tvLink'
import type { TvDiscoveryService } from '../tv/finding/tvDiscoveryService'
import type { Handlers } from './registry'

export const tvDiscoveryHandlers = (host: Host): Handlers => {
  const discovery = (): TvDiscoveryService => {
    if (!host.windowServices.discovery) throw new Error('There is no window to look for TVs')
    return host.windowServices.discovery
  }
  return {
    'tvDiscovery.startScan': () => discovery().discoverTVs(),
    'tvDiscovery.discoverByIP': async (_context, ip) => {
      const tv = await discovery().discoverByIP(String(ip ?? ''))
      if (tv) await host.movedTvs.answered(tv.ip, tv.deviceInfo.id).catch(() => {})
      return tv
    },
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
