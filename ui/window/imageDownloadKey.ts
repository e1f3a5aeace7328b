import type { Artwork } from '../../shared/artwork'

/**
 * The key by which the window remembers a saved picture. For a picture on the web, it contains the source and the
 * catalogue id. For an edited picture, it contains the variant key, which says how the picture was framed. Null if the
 * picture has neither.
 */
export function imageDownloadKey(image: Artwork | null | undefined): string | null {
  if (!image) return null
  const { variantKey, localPath, original } = image
  const picture = localPath || !original ? null : `${original.source ?? 'remote'}:${original.id}`
  return [variantKey && `variant:${variantKey}`, picture].filter(Boolean).join(':') || null
}

/**
 * Whether the user has saved a picture. `savedKeys` are the keys of all saved pictures. For many calls, pass a set,
 * which is faster than a list.
 */
export function isImageDownloaded(
  savedKeys: ReadonlySet<string> | readonly string[] | null | undefined,
  image: Artwork,
): boolean {
  const key = imageDownloadKey(image)
  if (key === null || !savedKeys) return false
  return 'has' in savedKeys ? savedKeys.has(key) : savedKeys.includes(key)
}
