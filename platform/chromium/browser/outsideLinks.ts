import { join } from 'node:path'
import type { PlatformName } from '../../desktop'
import type { SystemPrograms } from '../system/systemPrograms'
import { rootFlagsForOutsideLink } from './browserFlags'
import { findBrowser } from './findBrowser'
import { ReturnedLinks } from './returnedLinks'
import { profilesFolder } from './snapStore'

/** Opens links to other sites outside Orvella's window, for example in the user's own browser. */
export class OutsideLinks {
  private readonly returnedLinks: ReturnedLinks

  constructor(
    private readonly system: SystemPrograms,
    private readonly options: { platform: PlatformName; userData: string; loopbackOnly: boolean },
  ) {
    this.returnedLinks = new ReturnedLinks(options.platform)
  }

  /** Opens a link in the user's browser, or in another application. Rejects if none can open it. */
  async open(address: string): Promise<void> {
    const { href, protocol } = new URL(address)
    this.returnedLinks.recordPassedToSystem(href)
    const browser = process.getuid?.() === 0 && protocol.startsWith('http') ? findBrowser() : null
    if (!browser) return this.system.open(href)
    // Starts the browser directly, because the system would leave out the flags that a browser needs for root.
    const profile = join(profilesFolder(browser, this.options.userData), 'outside')
    await this.system.run(browser, rootFlagsForOutsideLink(href, profile, this.options.loopbackOnly))
  }

  /**
   * If macOS has opened a link in Orvella's browser by mistake, opens it in the user's own profile of that browser, and
   * returns true.
   */
  openIfSentBackByMacOS(address: string): boolean {
    const browser = this.returnedLinks.wasSentBackByMacOS(address) ? findBrowser() : null
    if (!browser) return false
    // Without the flag for Orvella's profile folder, the browser uses the user's own profile.
    this.system
      .run(browser, [address])
      .catch((error: unknown) => console.warn('[Desktop] A link could not be opened:', error))
    return true
  }
}
