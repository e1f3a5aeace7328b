import type { DesktopPage } from '../../platform/desktop'
import { push } from './channel'

/** Reads entries of a page's own storage. */
export class PageStorage {
  private readonly waiting = new Map<number, (values: (string | null)[]) => void>()
  private lastId = 0

  constructor(private readonly timeoutMs = 5000) {}

  read(page: DesktopPage, keys: string[]): Promise<(string | null)[]> {
    const id = (this.lastId += 1)
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        this.waiting.delete(id)
        reject(new Error("The window didn't answer in time."))
      }, this.timeoutMs)
      this.waiting.set(id, (values) => {
        clearTimeout(timer)
        resolve(values)
      })
      push(page, 'page.onStorageWanted', id, keys)
    })
  }

  answer(id: number, values: (string | null)[]): void {
    this.waiting.get(id)?.(values)
    this.waiting.delete(id)
  }
}
