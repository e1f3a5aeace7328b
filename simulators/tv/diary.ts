import type { ArtRequest } from './requests'

/** An event that a TV has recorded. */
export interface TvEvent {
  at: number
  what: 'device information' | 'connection' | 'prompt' | 'request' | 'key' | 'picture' | 'wake' | 'problem'
  /** Details such as the request's name. For a problem, the full description. */
  name: string
  request?: ArtRequest
}

/** Records the events of a TV, and tells watchers about every change. */
export class Diary {
  readonly events: TvEvent[] = []
  private readonly watchers = new Set<() => void>()

  record(what: TvEvent['what'], name: string, request?: ArtRequest) {
    this.events.push({ at: Date.now(), what, name, ...(request && { request }) })
    this.changed()
  }

  /** Must be called when something about the TV has changed without an event. */
  changed() {
    for (const watcher of [...this.watchers]) watcher()
  }

  /** Calls the watcher after every change. Returns a function that stops this. */
  watch(watcher: () => void) {
    this.watchers.add(watcher)
    return () => void this.watchers.delete(watcher)
  }

  /** Waits until the condition is true. Checks it after every change. */
  async until(holds: () => boolean) {
    while (!holds()) {
      await new Promise<void>((resolve) => {
        const stop = this.watch(() => {
          stop()
          resolve()
        })
      })
    }
  }
}
