import type { Artwork } from '../../shared/artwork'

/** The name under which the window remembers a saved picture; none for what can't be recognised again. */
export function imageDownloadKey(image: Artwork | null | undefined): string | null {
  if (image?.variantKey) return `variant:${image.variantKey}`
  const id = image?.image_id || image?.id
  if (!image || image.isLocal || !id) return null
  return `${image.source || image.source_name || 'remote'}:${id}`
}

export function isImageDownloaded(list: readonly string[] | null | undefined, image: Artwork): boolean {
  const key = imageDownloadKey(image)
  return key !== null && Array.isArray(list) && list.includes(key)
}
