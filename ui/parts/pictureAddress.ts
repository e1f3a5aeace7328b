const localScheme = 'local-file://'

/**
 * The address under which the window can load a picture. Records keep "local-file://" addresses, which outlive
 * a start of the application; only the host's own server can answer them.
 */
export function pictureAddress(address: string): string {
  return address.startsWith(localScheme) ? `/local-file/${address.slice(localScheme.length)}` : address
}
