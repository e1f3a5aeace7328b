import type { Artwork } from '../../../shared/artwork'
import { hasOnlineOriginal, sourceOfOriginal } from '../../../shared/artwork/artworkReaders'
import type { ArtworkIdentity, TvArtEntry } from '../../account/accountPayloads'
import { toLowerCaseSourceName } from '../../../shared/artwork/artworkRecords'
import { hasOnlyLargestCentredCrop } from '../../../shared/frameMatting'
import { isObject } from '../../../shared/jsonObject'
import { isWebAddress } from '../../../shared/pictureUrls/webAddress'

const LONGEST_TITLE = 300

/**
 * The data by which the account's other devices recognise an artwork. Null for artworks that the account isn't told
 * about, such as the user's own files, pictures of another user of this computer, and collages, because a collage
 * changes when it is edited.
 */
export function artworkIdentityForAccount(artwork: Artwork): ArtworkIdentity | null {
  const source = sourceOfOriginal(artwork)
  if (source === 'collage' || artwork.isAnotherUsers) return null
  const { original, urls: sizes } = artwork
  const hasId = hasOnlineOriginal(artwork)
  const urls = [sizes?.raw, sizes?.full, sizes?.regular].filter(isWebAddress)
  if (!hasId && urls.length === 0) return null
  const title: unknown = artwork.title || artwork.metadata?.title
  return {
    source: hasId ? source : null,
    id: hasId ? original!.id : null,
    variantKey: variantKeyOf(artwork),
    urls: [...new Set(urls)],
    title: typeof title === 'string' ? title.slice(0, LONGEST_TITLE) : null,
  }
}

/**
 * The key of the artwork's crop or mat. Empty if the user hasn't framed the artwork; automatic framing doesn't count.
 * Collections don't store `defaultFraming`, so their pictures are recognised by their recipes.
 */
function variantKeyOf({ defaultFraming, variantKey, recipe }: Artwork): string {
  if (defaultFraming ?? (recipe && hasOnlyLargestCentredCrop(recipe))) return ''
  return variantKey ? String(variantKey) : isObject(recipe) ? 'framed-on-desktop' : ''
}

/** Makes an artwork from an entry of the account's record of sent art. */
export function artworkFromAccount({ source, imageId, title, urls, variantKey }: TvArtEntry): Artwork {
  const url = urls?.find(isWebAddress) ?? null
  return {
    id: imageId,
    original: imageId ? { source: toLowerCaseSourceName(source), id: imageId } : null,
    source: source || null,
    title: title || null,
    urls: url ? { raw: null, full: url, regular: url, thumb: url } : null,
    variantKey: variantKey || null,
    trackAsDistinctVariant: Boolean(variantKey),
  }
}
