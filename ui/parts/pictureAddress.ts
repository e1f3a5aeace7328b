const localScheme = 'local-file://'

/** The address of a file on this computer, as records keep it. */
export function localFileUrl(path: string | null | undefined): string | null {
  return path ? localScheme + encodeURIComponent(path) : null
}

/**
 * The address under which the window can load a picture. Records keep "local-file://" addresses, which outlive
 * a start of the application; only the host's own server can answer them.
 */
export function pictureAddress(address: string): string {
  return address.startsWith(localScheme) ? `/local-file/${address.slice(localScheme.length)}` : address
}
