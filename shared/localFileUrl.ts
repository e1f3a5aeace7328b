const SCHEME = 'local-file://'

/** The address by which records refer to a file on this computer. `loadableAddress` makes one that the page can load. */
export const localFileUrl = (path: string | null | undefined): string | null =>
  path ? SCHEME + encodeURIComponent(path) : null

/** The path of the file that a `local-file://` address leads to. Null for other addresses. */
export const pathOfLocalFileUrl = (url: string): string | null =>
  url.startsWith(SCHEME) ? decodeURIComponent(url.slice(SCHEME.length)) : null
