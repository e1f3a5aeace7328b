import type { Artwork } from '../../../shared/artwork'
import type { JsonObject } from '../../../shared/jsonObject'
import type { ToolContext } from './toolContext'

/** The place of a picture in the user's collections. */
export interface OwnArtworkIds {
  collectionId: string
  artworkId: string
}

/**
 * Adds the ids to the picture's address, as the part after "#". Assistants pass on only this address, and the same
 * picture can be in several collections with different mats.
 */
export const addressWithIds = (address: string | null, { collectionId, artworkId }: OwnArtworkIds): string =>
  `${address ?? ''}#${new URLSearchParams({ 'orvella-collection': collectionId, artwork: artworkId }).toString()}`

/** Reads the ids from the address of a picture of the user's collections. Null for any other picture. */
export function ownArtworkIdsInArguments({
  image_url,
  image_path,
  image_data,
}: JsonObject): OwnArtworkIds | null {
  if (typeof image_url !== 'string' || image_path || image_data) return null
  const ids = new URLSearchParams(image_url.slice(image_url.lastIndexOf('#') + 1))
  const [collectionId, artworkId] = [ids.get('orvella-collection'), ids.get('artwork')]
  return collectionId && artworkId ? { collectionId, artworkId } : null
}

/** Reads the current record of a picture in the user's collections. */
export const readArtworkOfUser = ({ askWindow }: ToolContext, ids: OwnArtworkIds): Promise<Artwork> =>
  askWindow<Artwork>('getArtwork', { ...ids })
