import { EventListeners } from '../events'
import type { Updater, UpdaterEvents } from '../updater'

/** An updater for tests. It fires the events that a test passes to `report`, and records what Orvella requests. */
export class ScriptedUpdater implements Updater {
  readonly calls: string[] = []
  /** What happens during a check and a download. These functions may call `report` or throw. */
  onCheck: () => void | Promise<void> = () => {}
  onDownload: () => void | Promise<void> = () => {}
  private readonly events = new EventListeners<UpdaterEvents>()

  on<E extends keyof UpdaterEvents>(event: E, listener: (...args: UpdaterEvents[E]) => void): () => void {
    return this.events.on(event, listener)
  }

  report<E extends keyof UpdaterEvents>(event: E, ...args: UpdaterEvents[E]): void {
    this.events.fire(event, ...args)
  }

  async checkForUpdates(): Promise<void> {
    this.calls.push('check')
    await this.onCheck()
  }

  async downloadUpdate(): Promise<void> {
    this.calls.push('download')
    await this.onDownload()
  }

  quitAndInstall(): void {
    this.calls.push('install')
  }
}
