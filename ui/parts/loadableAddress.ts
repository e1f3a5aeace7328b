import type { CropPct } from '../../shared/bridge/pictures'

/** The host's server delivers the files of this computer under this path. */
const served = '/local-file/'

/**
 * The address under which the page can load a picture. Browsers can't load the "local-file://" addresses in records, so
 * the host's server delivers these files.
 */
export function loadableAddress(address: string): string {
  return address.replace(/^local-file:\/\//, served)
}

/**
 * The `srcset` of a file on this computer: smaller copies and the file itself, from which the browser picks one. The
 * file's real width isn't known here, so 3840 pixels are assumed, the width of a TV's screen. Undefined for other
 * pictures.
 */
export function pictureSrcSet(address: string): string | undefined {
  const file = loadableAddress(address)
  if (file === address) return undefined
  return [...smallWidths.map((width) => `${file}?width=${width} ${width}w`), `${file} 3840w`].join(', ')
}

/**
 * The address of a smaller copy that the host makes of a file. The copy has sRGB colours and is already rotated as the
 * file's metadata (EXIF) says, like the files for TVs. With `part`, the copy only shows this part of the picture.
 */
export function smallCopyAddress(path: string, width: number, part?: CropPct | null): string {
  const { xPct, yPct, widthPct, heightPct } = part ?? {}
  const query = part ? `&part=${[xPct, yPct, widthPct, heightPct].join()}` : ''
  return `${served}${encodeURIComponent(path)}?width=${width}${query}`
}

const smallWidths = [480, 960]
