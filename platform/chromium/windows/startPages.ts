/** The path of all start pages. Wayland desktops know a window by its first path (see `nameWindowsOnWayland`). */
export const START_PATH = '/enter/'

/** The first page of a new window. */
export interface StartPage {
  /** The path and query of its address. */
  readonly path: string
  /** Redirects the start page to the real page. */
  open(page: string): void
}

/**
 * The start pages of new windows. A browser may request its first page before it has the cookie that Orvella's server
 * requires, and before Orvella knows which page to show. So the browser gets a dark start page at once. This page
 * redirects to the real page as soon as that is possible.
 */
export class StartPages {
  private readonly pages = new Map<string, Promise<string>>()

  add(): StartPage {
    const path = `${START_PATH}?${this.pages.size + 1}`
    let open!: StartPage['open']
    this.pages.set(path, new Promise((resolve) => (open = resolve)))
    return { path, open }
  }

  /** Resolves with the address of the real page once it is known. Undefined if `path` isn't a start page. */
  realPageAddressOf(path: string): Promise<string> | undefined {
    return this.pages.get(path)
  }
}
