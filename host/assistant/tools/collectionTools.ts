import type { Artwork } from '../../../shared/artwork'
import { COLLECTION_COLORS } from '../../../shared/collectionColors'
import type { JsonObject } from '../../../shared/jsonObject'
import type { ToolHandlers } from '../controlServer'
import { firstPreviewsThatFitIntoAnswer, previewFieldsForAnswer } from '../previewThumbnails'
import { ToolError } from '../toolError'
import type { Previews, ToolContext } from './toolContext'
import type { KnownArtwork } from './knownArtworks'
import { addressWithIds, ownArtworkIdsInArguments } from './ownArtwork'
import { downloadToTemp, readImageArgument } from './sendTools'
import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import { computeFileHash } from '../../storage/fileHash'
import { newWakeReason } from '../../tv/wakeReason'

interface ListedArtwork {
  artwork_id: string
  title: string | null
  credit: string | null
  thumbnail?: string | null
}

interface CollectionArt extends JsonObject {
  artworks: (ListedArtwork & { source: string | null; image_url: string | null })[]
}

interface DescribedArt {
  name: string
  artworks: ListedArtwork[]
  not_found: string[]
}

/** Tools for the user's own collections. The window carries them out, because its store manages collections. */
export function collectionTools(context: ToolContext): ToolHandlers {
  const { askWindow, known, makeThumbnail, tv } = context
  /**
   * The artworks whose previews were sent to the assistant, so that the user can see them. Only these can be removed.
   */
  const previewedRemovals = new Set<string>()
  const removalKey = (collectionId: unknown, artworkId: string) => `${String(collectionId)}:${artworkId}`
  const createPreviews = async (sources: (string | null | undefined)[]): Promise<Previews> =>
    firstPreviewsThatFitIntoAnswer(await Promise.all(sources.map(makeThumbnail)))

  /** The first step of a removal: shows the artworks, and remembers which ones the user has seen. */
  const previewRemoval = async (collectionId: unknown, artworkIds: string[]): Promise<JsonObject> => {
    const described = await askWindow<DescribedArt>('describeArt', { collectionId, artworkIds })
    const { name, artworks, not_found } = described
    const pictures = await createPreviews(artworks.map(({ thumbnail }) => thumbnail))
    const shown = artworks.filter((_artwork, index) => pictures[index])
    if (artworks.length > 0 && shown.length === 0) {
      throw new ToolError(
        "Orvella couldn't make previews of these artworks, so nothing can be removed here. Ask the person to remove them in Orvella.",
      )
    }
    for (const { artwork_id } of shown) previewedRemovals.add(removalKey(collectionId, artwork_id))
    const unseen = artworks.filter((artwork) => !shown.includes(artwork))
    return {
      removed: 0,
      needs_confirmation: true,
      collection: name,
      artworks: shown.map(withoutThumbnail),
      ...(unseen.length > 0 && { not_previewed: unseen.map(({ artwork_id }) => artwork_id) }),
      ...(not_found.length > 0 && { not_found }),
      next_step: `Nothing was removed. The images are previews of these artworks, in the same order. Show them to the person and ask once whether to remove them all. If they agree, call remove_art_from_collection again with the same artwork_ids and confirm: true.${
        unseen.length > 0
          ? ` Only the ${shown.length} artworks shown here will be removed. Preview the others afterwards, in another call.`
          : ''
      }`,
      _images: pictures.filter((picture) => picture !== null),
    }
  }

  return {
    async list_my_collections() {
      const answer = await askWindow<{ collections: { color: string | null }[] }>('listCollections')
      return {
        ...answer,
        collections: answer.collections.map((one) => ({ ...one, color: colorName(one.color) })),
      }
    },

    async get_my_collection_art({ collection_id: collectionId, limit, skip }) {
      const answer = await askWindow<CollectionArt>('getCollectionArt', { collectionId, limit, skip })
      const { artworks } = answer
      const previews = artworks.map(({ thumbnail, image_url }) => makeThumbnail(thumbnail || image_url))
      return {
        ...answer,
        artworks: artworks.map(({ thumbnail: _, ...artwork }) => ({
          ...artwork,
          image_url: addressWithIds(artwork.image_url, {
            collectionId: String(collectionId),
            artworkId: artwork.artwork_id,
          }),
        })),
        ...previewFieldsForAnswer(await Promise.all(previews)),
      }
    },

    async add_art_to_collection({ collection_id: collectionId, title, ...sources }) {
      const copyOf = ownArtworkIdsInArguments(sources)
      if (copyOf) return askWindow('addArt', { collectionId, copyOf })
      const input = readImageArgument(context, sources)
      try {
        const found = input.kind === 'url' ? known.get(input.url) : undefined
        if (input.kind === 'url' && found) {
          return await askWindow('addArt', { collectionId, imageData: catalogueArtwork(found, input.url) })
        }
        const file = input.kind === 'url' ? await downloadToTemp(context, input.url) : input
        try {
          const fileHash = await computeFileHash(file.path)
          return await askWindow('addLocalArt', { collectionId, path: file.path, fileHash, title })
        } finally {
          file.cleanup()
        }
      } finally {
        input.cleanup()
      }
    },

    async remove_art_from_collection({ collection_id: collectionId, artwork_ids, confirm }) {
      const artworkIds = [...new Set([artwork_ids].flat().filter(Boolean).map(String))]
      if (artworkIds.length === 0) {
        throw new ToolError('List the artwork_ids to remove, from get_my_collection_art.')
      }
      if (confirm !== true) return previewRemoval(collectionId, artworkIds)
      const isSeen = (id: string) => previewedRemovals.has(removalKey(collectionId, id))
      const seen = artworkIds.filter(isSeen)
      const unseen = artworkIds.filter((id) => !isSeen(id))
      if (seen.length === 0) {
        throw new ToolError(
          `Show the person what would be removed first: call remove_art_from_collection without confirm. Not previewed: ${unseen.join(', ')}. Nothing was removed.`,
        )
      }
      const answer = await askWindow('removeArt', { collectionId, artworkIds: seen })
      for (const id of seen) previewedRemovals.delete(removalKey(collectionId, id))
      return {
        ...answer,
        ...(unseen.length > 0 && {
          not_previewed: unseen,
          note: 'The artworks under not_previewed were not removed, because the person has not seen them. Preview them first: call remove_art_from_collection with them, without confirm.',
        }),
      }
    },

    async create_collection({ name, emoji, description, color }) {
      if (!String(name ?? '').trim()) throw new ToolError('Give the collection a name.')
      return askWindow('createCollection', { name, emoji, description, color: colorHex(color) })
    },

    async update_collection({ collection_id: collectionId, name, emoji, description, color }) {
      if ([name, emoji, description, color].every((change) => change === undefined)) {
        throw new ToolError('Say what to change: name, emoji, description or color.')
      }
      const changes = { name, emoji, description, color: colorHex(color) }
      return askWindow('updateCollection', { collectionId, ...changes })
    },

    async delete_collection({ collection_id: collectionId, confirm_name: confirmName }) {
      const { preview, ...answer } = await askWindow<
        JsonObject & { preview?: { label: string | null; thumbnail: string | null }[] }
      >('deleteCollection', { collectionId, confirmName })
      if (!preview?.length) return answer
      return {
        ...answer,
        some_artworks: preview.map(({ label }) => label || 'Untitled'),
        _images: await createPreviews(preview.map(({ thumbnail }) => thumbnail)),
      }
    },

    async sync_collection_to_tv({ collection_id: collectionId }, chat) {
      const on = await tv.connectTvOfChat(chat, newWakeReason('a person asks an AI app to sync a collection'))
      const answer = await askWindow('syncCollection', { collectionId, tvKey: tvKeyOf(on) })
      return { ...answer, tv_name: tvNameOf(on) }
    },
  }
}

function withoutThumbnail<T extends ListedArtwork>({ thumbnail: _, ...artwork }: T) {
  return artwork
}

function catalogueArtwork({ _record, source, title, thumbnail_url }: KnownArtwork, url: string): Artwork {
  return {
    ..._record,
    source: source || _record.source,
    title,
    urls: _record.urls ?? { full: url, regular: url, thumb: thumbnail_url || url },
  }
}

function colorHex(name: unknown): string | undefined {
  if (name === undefined) return undefined
  if (typeof name === 'string' && Object.hasOwn(COLLECTION_COLORS, name)) {
    return COLLECTION_COLORS[name as keyof typeof COLLECTION_COLORS]
  }
  throw new ToolError(`color must be one of ${Object.keys(COLLECTION_COLORS).join(', ')}`)
}

function colorName(hex: string | null | undefined): string | null {
  const named = Object.entries(COLLECTION_COLORS).find(
    ([, color]) => color.toLowerCase() === hex?.toLowerCase(),
  )
  return named?.[0] ?? (hex || null)
}
