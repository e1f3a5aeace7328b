import type { Artwork } from '../../../shared/artwork'

/** An artwork in the form that the search tools return. */
export interface AssistantArtwork {
  title: string | null
  artist: string | null
  date: string | null
  source: string | null
  image_url: string | null
  thumbnail_url: string | null
}

/**
 * An artwork with the record that the server has returned. The record is needed to recognise the picture when it is
 * sent to a TV or saved in a collection.
 */
export interface KnownArtwork extends AssistantArtwork {
  _record: Artwork
}

const MOST_ARTWORKS = 2000

/** The artworks that assistants have found, by image address, because other tools only get this address. */
export class KnownArtworks {
  private readonly byUrl = new Map<string, KnownArtwork>()

  /**
   * Also finds an artwork by its thumbnail's address. Assistants sometimes pass that one, for example after a download
   * has failed, and the thumbnail would be blurry on a TV.
   */
  get = (url: string): KnownArtwork | undefined =>
    this.byUrl.get(url) ?? [...this.byUrl.values()].find(({ thumbnail_url }) => thumbnail_url === url)

  /** Returns the artwork in the form of the search tools, and remembers it. */
  describeAndRemember(image: Artwork, source: string | null): KnownArtwork {
    const { metadata, urls } = image
    const { artist, date } = (metadata ?? {}) as { artist?: string; date?: string }
    const photographer = source === 'unsplash' ? image.username : null
    const artwork: KnownArtwork = {
      title: metadata?.title || image.title || image.username || 'Untitled',
      artist: metadata?.artist_name || artist || photographer || null,
      date: metadata?.date_created || date || null,
      source,
      image_url: urls?.full || urls?.regular || null,
      thumbnail_url: urls?.thumb || urls?.regular || null,
      _record: image,
    }
    this.remember(artwork)
    return artwork
  }

  private remember(artwork: KnownArtwork): void {
    if (!artwork.image_url) return
    this.byUrl.set(artwork.image_url, artwork)
    const [oldest] = this.byUrl.keys()
    if (this.byUrl.size > MOST_ARTWORKS) this.byUrl.delete(oldest!)
  }
}

export function withoutServerRecord({ _record, ...artwork }: KnownArtwork): AssistantArtwork {
  return artwork
}
