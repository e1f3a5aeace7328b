import type { ArtRequest } from './artAppAnswers'

/** An event that a TV has recorded. */
export interface TvEvent {
  at: number
  what: 'device information' | 'connection' | 'prompt' | 'request' | 'key' | 'picture' | 'wake' | 'problem'
  /** Details of the event, such as the name of the request or the description of the problem. */
  name: string
  request?: ArtRequest
}

/** Records what happens on a TV, and calls watchers after every change. */
export class TvEventLog {
  readonly events: TvEvent[] = []
  private readonly watchers = new Set<() => void>()

  record(what: TvEvent['what'], name: string, request?: ArtRequest) {
    this.events.push({ at: Date.now(), what, name, ...(request && { request }) })
    this.reportChange()
  }

  /** Calls the watchers. Must be called after each change of the TV that isn't recorded as an event. */
  reportChange() {
    for (const watcher of [...this.watchers]) watcher()
  }

  /** Calls the watcher after every change. The returned function removes the watcher. */
  onChange(watcher: () => void) {
    this.watchers.add(watcher)
    return () => void this.watchers.delete(watcher)
  }

  /** Waits until the condition is true. Checks it after every change. */
  async waitUntil(condition: () => boolean) {
    while (!condition()) {
      await new Promise<void>((resolve) => {
        const stop = this.onChange(() => {
          stop()
          resolve()
        })
      })
    }
  }
}
