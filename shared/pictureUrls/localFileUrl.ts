const SCHEME = 'local-file://'

/**
 * The `local-file://` address by which records refer to a file on this computer. The page can't load it;
 * `loadableAddress` returns an address that works there.
 */
export const localFileUrl = (path: string | null | undefined): string | null =>
  path ? SCHEME + encodeURIComponent(path) : null

/** The path of the file that a `local-file://` address leads to. Null for other addresses. */
export const pathOfLocalFileUrl = (url: string): string | null =>
  url.startsWith(SCHEME) ? decodeURIComponent(url.slice(SCHEME.length)) : null
