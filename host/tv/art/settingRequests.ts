import { ArtRequests } from '../connection/messages/artRequests'
import type { ArtRequest } from '../connection/messages/sentRequests'

/** Sends all requests of `ArtSettings`, and knows the latest change of each setting. */
export class SettingRequests extends ArtRequests {
  /** The latest request of each name that has changed a setting. */
  private readonly latestChanges = new Map<string, ArtRequest>()
  private isOutdated = (_name: string): boolean => false

  /** Returns null, as if the TV hadn't answered, if the request would undo a later change. See `forDelayedChanges`. */
  override async sendAndWaitForAnswer(...sent: Parameters<ArtRequests['sendAndWaitForAnswer']>) {
    const [request] = sent
    const name = request.request
    if (!name.startsWith('get_')) {
      if (this.isOutdated(name)) return null
      this.latestChanges.set(name, request)
    }
    return super.sendAndWaitForAnswer(...sent)
  }

  /**
   * Returns a copy of this object for changes that were planned earlier, and have to wait. The copy skips each change of
   * a setting that has been changed through the original since the copy was made.
   */
  forDelayedChanges(): SettingRequests {
    const delayed = new SettingRequests(this.context)
    const before = new Map(this.latestChanges)
    delayed.isOutdated = (name) => this.latestChanges.get(name) !== before.get(name)
    return delayed
  }
}
