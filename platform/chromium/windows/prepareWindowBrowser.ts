import { join } from 'node:path'
import type { PlatformName } from '../../desktop'
import { browserFlags, type BrowserStart } from '../browser/browserFlags'
import { disablePasswordManager } from '../browser/browserPreferences'
import { BrowserProcess } from '../browser/browserProcess'
import { browserOrReplacement } from '../browser/findBrowser'
import { deleteStaleProfileLock } from '../browser/profileLock'
import { WindowBrowser, type WindowBrowserOptions } from './windowBrowser'
import { lastWindowStore } from './windowBounds'

/**
 * "headless" runs the browser without visible windows, for tests. "none" starts no browser, for computers without a
 * display: users open the page in a browser themselves.
 */
export type Display = 'screen' | 'headless' | 'none'

export interface BrowserSetup extends Pick<
  WindowBrowserOptions,
  'origin' | 'cookie' | 'startPages' | 'onOutsideAddress' | 'onUpdate'
> {
  /** The installed browser. Null is only allowed if the display is "none". */
  program: string | null
  display: Display
  platform: PlatformName
  userData: string
  loopbackOnly: boolean
}

/** Creates a `WindowBrowser` with its own profile. Doesn't start a browser yet. */
export function prepareWindowBrowser(
  { program, display, platform, userData, loopbackOnly, ...page }: BrowserSetup,
  profileOptions: Pick<BrowserStart, 'profile' | 'devToolsPort'>,
  onStartFailed: () => void,
): WindowBrowser {
  const flags = (start: Pick<BrowserStart, 'address' | 'headless' | 'bounds' | 'joins'>) =>
    browserFlags(
      { ...start, ...profileOptions, headless: start.headless || display === 'headless', loopbackOnly },
      { isRoot: process.getuid?.() === 0, platform },
    )
  deleteStaleProfileLock(profileOptions.profile)
  if (display !== 'none') disablePasswordManager(profileOptions.profile)
  return new WindowBrowser({
    ...page,
    start:
      display === 'none'
        ? null
        : (start, events) =>
            BrowserProcess.start(browserOrReplacement(program!), flags(start), page.origin, events),
    openAnother:
      display === 'screen'
        ? (address) =>
            BrowserProcess.openInRunningBrowser(
              browserOrReplacement(program!),
              flags({ address, headless: false, joins: true }),
            )
        : null,
    runsWithoutWindows: platform === 'darwin' || display === 'headless',
    lastWindow: lastWindowStore(join(userData, 'windows.json')),
    onStartFailed,
  })
}
