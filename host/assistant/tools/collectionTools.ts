import type { Artwork } from '../../../shared/artwork'
import { COLLECTION_COLORS } from '../../../shared/collectionColours'
import type { JsonObject } from '../../../shared/jsonObject'
import type { ToolHandlers } from '../controlServer'
import { asManyAsFit } from '../thumbnails'
import { ToolError } from '../toolError'
import type { Previews, ToolContext } from './context'
import type { KnownArtwork } from './knownArtworks'
import { downloadToTemp, imageInput } from './sendTools'
import { tvKeyOf } from '../../../shared/tvKeys'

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
  const previewedRemovals = new Set<string>()
  const removalKey = (collectionId: unknown, artworkId: string) => `${String(collectionId)}:${artworkId}`
  const previews = async (sources: (string | null | undefined)[]): Promise<Previews> =>
    asManyAsFit(await Promise.all(sources.map(makeThumbnail)))

  return {
    async list_my_collections() {
      const answer = await askWindow<{ collections: { color: string | null }[] }>('listCollections')
      return {
        ...answer,
        collections: answer.collections.map((one) => ({ ...one, color: colorName(one.color) })),
      }
    },

    async get_my_collection_art({ collection_id: collectionId, limit }) {
      const answer = await askWindow<CollectionArt>('getCollectionArt', { collectionId, limit })
      for (const { title, credit, source, image_url, thumbnail } of answer.artworks) {
        if (!image_url || known.get(image_url)) continue
        const thumbnail_url = thumbnail ?? null
        known.remember({ title, artist: credit, date: null, source, image_url, thumbnail_url, _record: null })
      }
      return {
        ...answer,
        artworks: answer.artworks.map(withoutThumbnail),
        _viewImages: await previews(
          answer.artworks.map(({ thumbnail, image_url }) => thumbnail || image_url),
        ),
      }
    },

    async add_art_to_collection({ collection_id: collectionId, title, ...sources }) {
      const input = imageInput(context, sources)
      try {
        const found = input.kind === 'url' ? known.get(input.url) : undefined
        if (input.kind === 'url' && found?._record) {
          return await askWindow('addArt', { collectionId, imageData: catalogueArtwork(found, input.url) })
        }
        const file = input.kind === 'url' ? await downloadToTemp(context, input.url) : input
        try {
          return await askWindow('addLocalArt', { collectionId, path: file.path, title })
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
      if (confirm !== true) {
        const described = await askWindow<DescribedArt>('describeArt', { collectionId, artworkIds })
        const { name, artworks, not_found } = described
        for (const { artwork_id } of artworks) previewedRemovals.add(removalKey(collectionId, artwork_id))
        return {
          removed: 0,
          needs_confirmation: true,
          collection: name,
          artworks: artworks.map(withoutThumbnail),
          ...(not_found.length > 0 && { not_found }),
          next_step:
            'Nothing was removed. The images are previews of these artworks, in the same order. Show them to the person and ask once whether to remove them all. If they agree, call remove_art_from_collection again with the same artwork_ids and confirm: true.',
          _images: await previews(artworks.map(({ thumbnail }) => thumbnail)),
        }
      }
      const unseen = artworkIds.filter((id) => !previewedRemovals.has(removalKey(collectionId, id)))
      if (unseen.length > 0) {
        throw new ToolError(
          `Show the person what would be removed first: call remove_art_from_collection without confirm. Not previewed: ${unseen.join(', ')}. Nothing was removed.`,
        )
      }
      const answer = await askWindow('removeArt', { collectionId, artworkIds })
      for (const id of artworkIds) previewedRemovals.delete(removalKey(collectionId, id))
      return answer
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
        _images: await previews(preview.map(({ thumbnail }) => thumbnail)),
      }
    },

    async sync_collection_to_tv({ collection_id: collectionId }, chat) {
      const tvKey = tvKeyOf(await tv.connected(chat))
      return askWindow('syncCollection', { collectionId, tvKey })
    },
  }
}

function withoutThumbnail<T extends ListedArtwork>({ thumbnail: _, ...artwork }: T) {
  return artwork
}

function catalogueArtwork({ _record, source, title, thumbnail_url }: KnownArtwork, url: string): Artwork {
  const record = _record ?? {}
  return {
    ...record,
    id: record.id ?? record.image_id,
    source: source || record.source,
    title,
    urls: record.urls ?? { full: url, regular: url, thumb: thumbnail_url || url },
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
