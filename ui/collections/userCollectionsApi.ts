import type { Artwork } from '../../shared/artwork'
import { artistOf } from '../../shared/artwork/artworkReaders'
import { apiClient } from '../window/account/apiClient'
import { apiPath } from '../window/account/apiPath'
import { createSignOutGuard } from '../window/account/signOutGuard'
import { withErrorLoggedAndRethrown } from '../window/account/withErrorLoggedAndRethrown'
import { serverErrorText } from '../window/requestFailure'
import type { AccountCollection, AccountCollectionImage } from './records/accountCollection'
import { defaultCollection } from './records/libraryRecords'
import { fieldOf, findListInAnswer } from '../../shared/serverAnswers'

type CollectionFields = Partial<Pick<AccountCollection, 'name' | 'description' | 'emoji' | 'color'>>

export interface CollectionAnswer {
  collection?: AccountCollection | null
  community_url?: string | null
  /** True if a saved copy got another name, because the user already has a collection with the original name. */
  renamed?: boolean
}

export interface BulkAnswer {
  added: number
  duplicates: number
  errors: number
  details?: { added_images?: AccountCollectionImage[] | null } | null
}

export interface ShareAnswer {
  webUrl?: string | null
  web_url?: string | null
  shareUrl?: string | null
}

interface VariantThumbnail {
  imageBase64: string
  source: string | null
  imageId: string | number | null
  variantKey: string
}

interface CollectionRows {
  rows: AccountCollectionImage[]
  /**
   * False if the answer may be incomplete. In this case, a picture that is missing in it may still be on the account.
   */
  isComplete: boolean
}

/**
 * The largest number of pages to read for one collection. No collection has so many, but a faulty server could announce
 * more pages forever.
 */
const mostPages = 1000

export const rowsPerPage = 100

class UserCollectionsApi {
  getUserCollections(): Promise<AccountCollection[]> {
    return withErrorLoggedAndRethrown('Error getting user collections:', async () => {
      const { body } = await apiClient.get('/api/user-collections')
      const rows = findListOrThrow<AccountCollection>(body, ['collections', 'results']).filter(
        (row) => row?.id,
      )
      return [...new Map(rows.map(withStringId).map((row) => [row.id, row])).values()]
    })
  }

  createCollection(
    name: string,
    emoji: string,
    description = '',
    color = defaultCollection.color,
  ): Promise<AccountCollection> {
    return withErrorLoggedAndRethrown('Error creating collection:', async () => {
      const fields = { name, description, emoji, color }
      return readCollectionOrThrow(
        (await apiClient.post<CollectionAnswer>('/api/user-collections', fields)).body,
      )
    })
  }

  updateCollection(
    id: string,
    { name, description, emoji, color }: CollectionFields,
  ): Promise<AccountCollection> {
    return withErrorLoggedAndRethrown('Error updating collection:', async () => {
      const fields = { name, description, emoji, color }
      return readCollectionOrThrow(
        (await apiClient.put<CollectionAnswer>(apiPath`/api/user-collections/${id}`, fields)).body,
      )
    })
  }

  deleteCollection(id: string): Promise<boolean> {
    return withErrorLoggedAndRethrown('Error deleting collection:', async () => {
      await apiClient.delete(apiPath`/api/user-collections/${id}`)
      return true
    })
  }

  /** Reads all pages. Throws if the user signs out meanwhile. */
  getCollectionImages(id: string): Promise<CollectionRows> {
    return withErrorLoggedAndRethrown('Error getting collection images:', async () => {
      const unlessSignedOut = createSignOutGuard()
      const rows = new Map<string, AccountCollectionImage>()
      const totals = new Set<number | null>()
      let read = 0
      for (let page = 1; ; page++) {
        const { body } = await unlessSignedOut(this.getPageOfImages(id, page))
        const found = findListOrThrow<AccountCollectionImage>(body, ['images', 'results'])
        const fresh = found
          .filter((row) => row?.id)
          .map(withStringId)
          .filter(({ id }) => !rows.has(id))
        for (const row of fresh) rows.set(row.id, row)
        read += found.length

        const totalPages = findCountOrNull(body, 'totalPages')
        const total = findCountOrNull(body, 'total')
        // If another device adds or removes a row meanwhile, the total changes, and rows move from one page to another.
        // So the answer counts as incomplete.
        totals.add(total)
        const wantsMore = totalPages ? page < totalPages : total ? read < total : found.length >= rowsPerPage
        if (wantsMore && fresh.length > 0 && page < mostPages) continue
        const isSound = rows.size === read && (total === null || read === total) && totals.size === 1
        return { rows: [...rows.values()], isComplete: isSound && !wantsMore }
      }
    })
  }

  /**
   * Whether a collection still has exactly the rows with these ids, which must be in the account's order. Reads only
   * the first page: a new row appears there, and a removed row changes the total.
   */
  hasOnlyRows(id: string, rowIds: readonly string[]): Promise<boolean> {
    return withErrorLoggedAndRethrown('Error checking collection images:', async () => {
      const { body } = await this.getPageOfImages(id, 1)
      const found = findListOrThrow<AccountCollectionImage>(body, ['images', 'results'])
      const isSame = found.length > 0 && found.every((row, place) => String(row?.id) === rowIds[place])
      return isSame && findCountOrNull(body, 'total') === rowIds.length
    })
  }

  private getPageOfImages(id: string, page: number) {
    return apiClient.get(apiPath`/api/user-collections/${id}/images`, {
      page,
      limit: rowsPerPage,
      capabilities: 'collage',
    })
  }

  addImageToCollection(id: string, image: Artwork): Promise<AccountCollectionImage> {
    return withErrorLoggedAndRethrown('Error adding image to collection:', async () => {
      const path = apiPath`/api/user-collections/${id}/images`
      const { body } = await apiClient.post<{ image?: AccountCollectionImage }>(path, toImageRow(image))
      if (!body.image) throw new Error('The account server did not confirm the image')
      return withStringId(body.image)
    })
  }

  addImagesToCollectionBulk(id: string, images: Artwork[]): Promise<BulkAnswer> {
    return withErrorLoggedAndRethrown('Error bulk adding images to collection:', async () => {
      const path = apiPath`/api/user-collections/${id}/images/bulk`
      const { body } = await apiClient.post<BulkAnswer>(path, { images: images.map(toImageRow) })
      const added_images = body.details?.added_images?.map(withStringId)
      return { ...body, details: { added_images } }
    })
  }

  removeImageFromCollection(id: string, rowId: string): Promise<boolean> {
    return withErrorLoggedAndRethrown('Error removing image from collection:', async () => {
      await apiClient.delete(apiPath`/api/user-collections/${id}/images/${rowId}`)
      return true
    })
  }

  shareCollection(id: string): Promise<ShareAnswer> {
    return withErrorLoggedAndRethrown('Error sharing collection:', async () => {
      return (await apiClient.post<ShareAnswer>(apiPath`/api/user-collections/${id}/share`)).body
    })
  }

  /** If the server refuses, the thrown error has a code, which the caller turns into a message. */
  async publishCollection(id: string): Promise<CollectionAnswer> {
    return (await apiClient.post<CollectionAnswer>(apiPath`/api/user-collections/${id}/publish`)).body
  }

  async unpublishCollection(id: string): Promise<CollectionAnswer> {
    return (await apiClient.delete<CollectionAnswer>(apiPath`/api/user-collections/${id}/publish`)).body
  }

  saveCommunityCollection(id: string): Promise<CollectionAnswer> {
    return withErrorLoggedAndRethrown('Error saving community collection:', async () => {
      return (await apiClient.post<CollectionAnswer>(apiPath`/api/community/${id}/save`, {})).body
    })
  }

  /**
   * Returns the thumbnail's address, or null if the upload has failed. The picture is then added to the account without
   * this thumbnail.
   */
  async uploadVariantThumbnail(request: VariantThumbnail): Promise<string | null> {
    try {
      const { imageBase64, source, imageId, variantKey } = request
      const fields = { imageBase64, source, imageId, variantKey }
      const { body } = await apiClient.post<{ url?: string | null }>('/api/uploads/variant-thumbnail', fields)
      return body.url || null
    } catch (error) {
      console.warn('Could not store variant thumbnail:', serverErrorText(error) ?? (error as Error).message)
      return null
    }
  }
}

/** The record that the account stores for a picture. */
export function toImageRow({ source, id, urls, variantKey, recipe, ...image }: Artwork) {
  return {
    source,
    id,
    url: urls?.regular || urls?.full,
    thumbnail_url: urls?.thumb || urls?.small,
    variant_key: variantKey || '',
    metadata: {
      // An AI painting's title is the user's prompt, and everybody could read it once the collection is published.
      title: (source !== 'ai-art' && image.title) || undefined,
      artist_name: artistOf(image) ?? undefined,
      username: image.username,
      profile_image: image.profile_image,
      quality: image.quality,
      urls,
      recipe: recipe ?? null,
    },
  }
}

/**
 * Returns the list in an answer. Throws if there is none, because an empty list would make the window delete
 * collections or pictures.
 */
function findListOrThrow<Item>(body: unknown, keys: readonly string[]): Item[] {
  const list = findListInAnswer<Item>(body, keys)
  if (!list) throw new Error("The account server's answer has no list in it")
  return list
}

function readCollectionOrThrow({ collection }: CollectionAnswer): AccountCollection {
  if (!collection?.id) throw new Error("The account server's answer has no collection in it")
  return withStringId(collection)
}

/**
 * The account server may send ids as numbers. The window compares them with ids from the library and from addresses,
 * which are strings.
 */
const withStringId = <Row extends { id: string }>(row: Row): Row => ({ ...row, id: String(row.id) })

/** Reads a number from an answer, such as the total of rows. Null if it is missing or invalid. */
function findCountOrNull(body: unknown, name: string): number | null {
  const data = fieldOf(body, 'data')
  const figure = fieldOf(typeof data === 'object' && data !== null ? data : body, name) ?? NaN
  return Number(figure) >= 0 ? Number(figure) : null
}

export const userCollectionsApi = new UserCollectionsApi()
