import { expect, test } from 'vitest'
import type { JsonObject } from '../../../shared/jsonObject'
import { Chat } from '../chat'
import { collectionTools } from './collectionTools'
import { KnownArtworks } from './knownArtworks'
import { searchTools } from './searchTools'
import type { ToolContext } from './toolContext'

test('only artworks are removed whose preview fitted into the answer, and the others are named', async () => {
  // One answer has room for 400,000 characters of previews.
  const preview = { data: 'A'.repeat(30_000), mimeType: 'image/jpeg' as const }
  const removed: string[][] = []
  const tools = collectionTools({
    askWindow: async (op: string, { artworkIds }: { artworkIds: string[] }) => {
      if (op === 'removeArt') removed.push(artworkIds)
      const artworks = artworkIds.map((artwork_id) => ({ artwork_id, thumbnail: artwork_id }))
      return op === 'removeArt' ? { removed: artworkIds.length } : { name: 'Calm', artworks, not_found: [] }
    },
    makeThumbnail: async (source: string) => (source === 'broken' ? null : preview),
  } as unknown as ToolContext)
  const remove = (artwork_ids: string[], more = {}) =>
    tools.remove_art_from_collection!(
      { collection_id: 'c', artwork_ids, ...more },
      new Chat(),
    ) as Promise<JsonObject>

  const ids = ['broken', ...Array.from({ length: 20 }, (_, index) => `art ${index}`)]
  const [seen, unseen] = [ids.slice(1, 14), ['broken', ...ids.slice(14)]]
  const shown = await remove(ids)
  expect(shown).toMatchObject({ removed: 0, not_previewed: unseen, _images: { length: 13 } })
  expect((shown.artworks as { artwork_id: string }[]).map(({ artwork_id }) => artwork_id)).toEqual(seen)
  expect(await remove(ids, { confirm: true })).toMatchObject({ removed: 13, not_previewed: unseen })
  await expect(remove(ids, { confirm: true })).rejects.toThrow('Nothing was removed')
  await expect(remove(['broken'])).rejects.toThrow("couldn't make previews")
  expect(removed).toEqual([seen])
})

test('an assistant learns to which artworks the images belong if some have none', async () => {
  const preview = { data: 'A'.repeat(150_000), mimeType: 'image/jpeg' as const }
  // The answer has room for two previews: those of the sea and the hills.
  const names = ['sea', 'broken', 'hills', 'woods']
  const context = {
    askWindow: async () => ({ artworks: names.map((name) => ({ artwork_id: name, thumbnail: name })) }),
    account: {
      apiGet: async () => names.map((id) => ({ id, urls: { thumb: `https://museum.example/${id}` } })),
    },
    known: new KnownArtworks(),
    makeThumbnail: async (source: string) => (source.endsWith('broken') ? null : preview),
  } as unknown as ToolContext
  const tools = { ...collectionTools(context), ...searchTools(context) }
  for (const [tool, args] of [
    ['get_my_collection_art', { collection_id: 'c' }],
    ['search_art', { query: 'calm' }],
    ['get_collection_art', { collection_id: 'c' }],
  ] as const) {
    expect(await tools[tool]!(args, new Chat())).toMatchObject({
      note: expect.stringContaining('of the list: 1, 3.'),
      _viewImages: [preview, null, preview],
    })
  }
})
