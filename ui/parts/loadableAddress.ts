import type { CropPct } from '../../shared/bridge/pictures'

/** The host's server delivers the files of this computer under this path. */
const served = '/local-file/'

/**
 * How often the user has chosen each photo since the page was loaded. This number is part of the photo's address, so
 * that the browser loads the photo again. The keys are encoded paths.
 */
const timesChosen = new Map<string, number>()

/**
 * Gives a photo on this computer a new address. Call this when the user chooses the photo, because it may have been
 * edited since it was last shown. Under the old address, browsers would show the photo that they have already loaded.
 */
export function invalidateCachedPhoto(path: string): void {
  const file = encodeURIComponent(path)
  timesChosen.set(file, (timesChosen.get(file) ?? 0) + 1)
}

function addressOf(encodedPath: string, ...query: string[]): string {
  const times = timesChosen.get(encodedPath)
  const all = times ? [...query, `chosen=${times}`] : query
  return served + encodedPath + (all.length > 0 ? `?${all.join('&')}` : '')
}

/**
 * The address under which the page can load a picture. Browsers can't load the "local-file://" addresses in records, so
 * the host's server delivers these files.
 */
export function loadableAddress(address: string): string {
  const encodedPath = encodedPathIn(address)
  return encodedPath === null ? address : addressOf(encodedPath)
}

const encodedPathIn = (address: string) => /^local-file:\/\/(.*)$/.exec(address)?.[1] ?? null

/**
 * The `srcset` of a file on this computer: smaller copies and the file itself, from which the browser picks one. The
 * file's real width isn't known here, so 3840 pixels are assumed, the width of a TV's screen. Undefined for other
 * pictures.
 */
export function pictureSrcSet(address: string): string | undefined {
  const encodedPath = encodedPathIn(address)
  if (encodedPath === null) return undefined
  const copies = smallWidths.map((width) => `${addressOf(encodedPath, `width=${width}`)} ${width}w`)
  return [...copies, `${addressOf(encodedPath)} 3840w`].join(', ')
}

/**
 * The address of a smaller copy that the host makes of a file. The copy has sRGB colours and is already rotated as the
 * file's metadata (EXIF) says, like the files for TVs. With `part`, the copy only shows this part of the picture.
 */
export function smallCopyAddress(path: string, width: number, part?: CropPct | null): string {
  const { xPct, yPct, widthPct, heightPct } = part ?? {}
  const query = part ? [`part=${[xPct, yPct, widthPct, heightPct].join()}`] : []
  return addressOf(encodeURIComponent(path), `width=${width}`, ...query)
}

const smallWidths = [480, 960]
