import type { ArtRequest } from './requests'

/** Something that happened to a TV. */
export interface TvEvent {
  at: number
  what: 'device information' | 'connection' | 'prompt' | 'request' | 'key' | 'picture' | 'wake' | 'problem'
  /** Which one, in a word; of a problem, the whole story. */
  name: string
  request?: ArtRequest
}

/** What has happened to a TV, and who wants to know of every change. */
export class Diary {
  readonly events: TvEvent[] = []
  private readonly watchers = new Set<() => void>()

  record(what: TvEvent['what'], name: string, request?: ArtRequest) {
    this.events.push({ at: Date.now(), what, name, ...(request && { request }) })
    this.changed()
  }

  /** To be called when something else about the TV is different now. */
  changed() {
    for (const watcher of [...this.watchers]) watcher()
  }

  /** Calls back after every change; the answer ends that. */
  watch(watcher: () => void) {
    this.watchers.add(watcher)
    return () => void this.watchers.delete(watcher)
  }

  /** Waits until something holds; looks again after every change. */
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
