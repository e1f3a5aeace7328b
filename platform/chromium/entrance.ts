/** The first address of a new window, on our own server. */
export interface Door {
  readonly path: string
  /** Leads on to the page behind it. */
  open(page: string): void
}

/**
 * Where each new window begins. Its browser may ask for a page before it has the secret that lets it in, and before
 * there is a page for it. It gets a dark page with our name at once; the rest of the answer waits for both, then leads
 * on.
 */
export class Entrance {
  private readonly pages = new Map<string, Promise<string>>()

  add(): Door {
    const path = `/enter/${this.pages.size + 1}`
    let open!: Door['open']
    this.pages.set(path, new Promise((resolve) => (open = resolve)))
    return { path, open }
  }

  /** Nothing when no window begins there. */
  pageBehind(path: string): Promise<string> | undefined {
    return this.pages.get(path)
  }
}
