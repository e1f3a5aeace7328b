import type { Artwork } from '../../shared/artwork'

/**
 * The name under which the window remembers a saved picture; none for what can't be recognised again. Pictures that are
 * framed alike have the same variant key, so the name also says which picture it is.
 */
export function imageDownloadKey(image: Artwork | null | undefined): string | null {
  if (!image) return null
  const { variantKey, isLocal, source, source_name } = image
  const id = image.image_id || image.id
  const picture = isLocal || !id ? null : `${source || source_name || 'remote'}:${id}`
  return [variantKey && `variant:${variantKey}`, picture].filter(Boolean).join(':') || null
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
