import type { Artwork } from '../../shared/artwork'

/** The name under which the window remembers a saved picture; none for what can't be recognised again. */
export function imageDownloadKey(image: Artwork | null | undefined): string | null {
  if (image?.variantKey) return `variant:${image.variantKey}`
  const id = image?.image_id || image?.id
  if (!image || image.isLocal || !id) return null
  return `${image.source || image.source_name || 'remote'}:${id}`
}

/** Grids ask for every tile, so they give the store's set instead of its list. */
export function isImageDownloaded(
  saved: ReadonlySet<string> | readonly string[] | null | undefined,
  image: Artwork,
): boolean {
  const key = imageDownloadKey(image)
  if (key === null || !saved) return false
  return 'has' in saved ? saved.has(key) : saved.includes(key)
}
