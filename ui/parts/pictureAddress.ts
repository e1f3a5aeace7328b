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

/**
 * The small copies of a file on this computer, and the file itself, for the browser to take what its place needs. A
 * file of the library is as large as a TV's screen.
 */
export function pictureSizes(address: string): string | undefined {
  const file = pictureAddress(address)
  if (file === address) return undefined
  return [...smallWidths.map((width) => `${file}?width=${width} ${width}w`), `${file} 3840w`].join(', ')
}

/** A copy by the host, upright and in the colours that a TV gets, of a file that browsers show otherwise. */
export const localCopyUrl = (path: string, width: number) =>
  `${pictureAddress(localScheme + encodeURIComponent(path))}?width=${width}`

const smallWidths = [480, 960]
