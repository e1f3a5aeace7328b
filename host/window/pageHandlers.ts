/*
 * Joins the host's services into the one object of handlers that a window's pages work with.
 * Requests from pages go to the host's handlers, outside addresses go to `openWebsite`, and local
 * files go to the picture handler. The values for a page are gathered when they are asked for.
 */
import { randomUUID } from 'node:crypto'
import type { PageHandlers } from '../../platform/desktop'
import type { ServedPageValues } from '../../shared/bridge/client'
import { isOnboardingDone } from '../desktop/onboardingFlag'
import { createLocalPictureHandler } from './localPictures'
import { openWebsite } from '../desktop/openLink'
import { isMacAppStore, isStoreBuild, isWindowsStore } from '../desktop/storeBuild'
import type { Host } from '../host'
import { createPageRequestHandlers } from './pageChannel'

export function createPageHandlers({
  handlers,
  files,
  pictures,
  library,
  settings,
  desktop,
  configuration,
}: Pick<
  Host,
  'configuration' | 'desktop' | 'files' | 'handlers' | 'library' | 'pictures' | 'settings'
>): PageHandlers {
  // Made once per call of `createPageHandlers`, so a page that is loaded again gets the same
  // `run`.
  const run = randomUUID()
  return {
    ...createPageRequestHandlers(handlers),
    onOutsideAddress(address) {
      openWebsite(desktop, address).catch((error: unknown) =>
        console.warn(`[Window] ${address} wasn't opened:`, error),
      )
    },
    onLocalFile: createLocalPictureHandler(files, pictures, library),
    // A function, so that each call reads the settings and the onboarding flag again. A fixed
    // object would give later pages outdated values.
    pageValues: (): ServedPageValues => ({
      run,
      flags: { onboardingComplete: isOnboardingDone(desktop.paths) },
      isMAS: isMacAppStore(desktop),
      isWindowsStore: isWindowsStore(desktop),
      isStoreBuild: isStoreBuild(desktop),
      accountServer: configuration.accountServer,
      photoService: configuration.photoService,
      applicationIdentity: configuration.applicationIdentity,
      supportAddress: configuration.supportAddress,
      savedSettings: settings.current(),
      platform: desktop.platform,
      homeFolder: desktop.paths.home,
      windowButtonsInside: desktop.windowButtonsInside,
      hasDisplay: desktop.hasDisplay,
    }),
  }
}
