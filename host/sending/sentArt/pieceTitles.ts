import type { Artwork } from '../../../shared/artwork'
import type { DisplayLabels } from '../../../shared/bridge/tv'
import type { TvKey } from '../../../shared/tvKeys'
import { isMyPhotosArtItem, isSamsungGeneratedArtId } from '../../../shared/tvArtItemRules'
import { isSamePiece } from '../../../shared/samePiece'
import { isObject } from '../../../shared/jsonObject'
import { wasSentLater } from './sentArtLookups'
import type { ArtworkOnTvs, SentArtState } from './sentArtState'

// TVs give uploaded pictures no titles, or only generated ids. Pieces that were sent by Orvella get their titles from
// the record of sent art.

interface TrackedLabel {
  title: string
  source: string | null
  metadata: Record<string, unknown> | null
  lastSentAt: string | null
}

/** A piece as the TV describes it, in its art list or in an event. TVs write the names of its fields in two ways. */
interface TvItem {
  [field: string]: unknown
}

const trimmed = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

const firstText = (...values: unknown[]): string | null => values.map(trimmed).find(Boolean) ?? null

const contentIdOf = (item: TvItem) => item.content_id || item.contentId || null

const isUploadedArtItem = (item: TvItem): boolean =>
  isMyPhotosArtItem({
    content_id: trimmed(contentIdOf(item)),
    category_id: trimmed(item.category_id || item.categoryId),
  })

function getReadableArtworkTitle(artwork: Omit<Artwork, 'original'>): string | null {
  const { title, metadata, username, localPath } = artwork
  const file = trimmed(localPath).split(/[\\/]/).at(-1)
  return firstText(title, metadata?.title, username, file)
}

function getReadableTvTitle(item: TvItem): string | null {
  const contentId = trimmed(contentIdOf(item))
  const texts = [item.title, item.file_name, item.name].map(trimmed)
  return texts.find((text) => text && text !== contentId && !isSamsungGeneratedArtId(text)) ?? null
}

function getDisplayLabelForContentIdFromState(
  state: SentArtState,
  tvKey: TvKey | null,
  contentId: string | null,
  version: string | null = null,
): TrackedLabel | null {
  if (!tvKey || !contentId) return null
  let label: TrackedLabel | null = null
  for (const key of state.contentIndex[tvKey]?.[contentId] ?? []) {
    const record = state.artworks[key]
    const presence = record?.tvs[tvKey]
    const title = record?.artwork && getReadableArtworkTitle(record.artwork)
    if (presence?.state !== 'present' || !title || !wasSentLater(presence, label)) continue
    if (!isSamePiece(presence, { contentId, version })) continue
    const { metadata } = record.artwork!
    label = {
      title,
      source: readableSource(record),
      metadata: metadata && Object.keys(metadata).length > 0 ? { ...metadata } : null,
      lastSentAt: presence.lastSentAt,
    }
  }
  return label
}

function readableSource({ artwork, source, assetId }: ArtworkOnTvs): string | null {
  const named = artwork?.source || artwork?.remoteImageSource || artwork?.source_name || source
  return trimmed(named) || (artwork?.localPath || artwork?.assetId || assetId ? 'local' : null)
}

/** Returns the piece with a title for users, and where this title comes from. */
export function withDisplayTitle<Item extends TvItem>(
  state: SentArtState,
  tvKey: TvKey | null,
  item: Item,
): Item & DisplayLabels {
  const contentId = firstText(contentIdOf(item))
  const label = getDisplayLabelForContentIdFromState(state, tvKey, contentId, firstText(item.image_date))
  if (label) {
    return {
      ...item,
      display_title: label.title,
      display_source: label.source,
      display_metadata: label.metadata,
      display_label_source: 'tracking',
    }
  }
  const title = getReadableTvTitle(item)
  return {
    ...item,
    display_title: title ?? (isUploadedArtItem(item) ? 'Uploaded photo' : contentId),
    display_source: title && firstText(item.source, item.source_name),
    display_label_source: title ? 'tv' : 'fallback',
  }
}

export const withDisplayTitles = <Item extends TvItem>(
  state: SentArtState,
  tvKey: TvKey | null,
  items: readonly Item[],
): (Item & DisplayLabels)[] =>
  Array.isArray(items)
    ? items.map((item: Item) => (isObject(item) ? withDisplayTitle(state, tvKey, item) : item))
    : []
