/*
 * Picks an address and a label for an artwork from whichever of its optional fields are filled,
 * and copes with a missing artwork.
 */
import type { ArtworkSnapshot } from '../../shared/bridge/automations'

/** An artwork as an automation of any version has kept it. */
export interface ScheduledArtwork extends Partial<
  Pick<ArtworkSnapshot, 'title' | 'collectionName' | 'urls' | 'full_url' | 'url'>
> {
  file_name?: string | null
  name?: string | null
  content_id?: string | null
}

export function getScheduledArtworkRemoteUrl(artwork: ScheduledArtwork | null | undefined): string | null {
  const { urls, full_url, url } = artwork ?? {}
  // Empty text counts as missing here: with an empty `raw` and a filled `regular`, the result is
  // `regular`.
  return urls?.raw || urls?.full || urls?.regular || full_url || url || null
}

export function getScheduledArtworkLabel(artwork: ScheduledArtwork | null | undefined): string {
  const { title, file_name, name, content_id, collectionName } = artwork ?? {}
  return title || file_name || name || content_id || collectionName || 'scheduled artwork'
}
