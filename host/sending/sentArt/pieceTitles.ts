import type { Artwork } from '../../../shared/artwork'
import type { DisplayLabels } from '../../../shared/bridge/tv'
import { isSamePiece } from '../../../shared/samePiece'
import { trimmedOrNull } from '../../../shared/trimmedOrNull'
import { isMyPhotosArtItem, isSamsungGeneratedArtId } from '../../../shared/tvArtItemRules'
import type { TvKey } from '../../../shared/tvKeys'
import { isFirstOrSentLater } from './sentArtLookups'
import type { ArtworkOnTvs, SentArtState } from './sentArtState'

/** A piece as the TV describes it, in its art list or in an event. TVs write the names of its fields in two ways. */
type TvItem = Record<string, unknown>

/**
 * Returns the piece with a title for users, and where this title comes from. TVs give uploaded pictures no titles, or
 * only generated ids, so pieces that Orvella has sent get the titles of their artworks.
 */
export function withDisplayTitle<Item extends TvItem>(
  state: SentArtState,
  tvKey: TvKey | null,
  item: Item,
): Item & DisplayLabels {
  const contentId = firstText(item.content_id, item.contentId)
  const sent =
    tvKey && contentId
      ? getDisplayLabelForContentIdFromState(state, tvKey, contentId, firstText(item.image_date))
      : null
  return { ...item, ...(sent ?? labelFromTv(item, contentId)) }
}

/**
 * The title and source of the artwork that was sent as this piece. Null if no artwork with a title is recorded. If
 * there are several, the one that was sent last counts.
 */
function getDisplayLabelForContentIdFromState(
  state: SentArtState,
  tvKey: TvKey,
  contentId: string,
  version: string | null,
): DisplayLabels | null {
  let label: DisplayLabels | null = null
  let last: { lastSentAt: string } | null = null
  for (const key of state.contentIndex[tvKey]?.[contentId] ?? []) {
    const record = state.artworks[key]
    const presence = record?.tvs[tvKey]
    const artwork = record?.artwork
    const title = artwork && getReadableArtworkTitle(artwork)
    if (!title || presence?.state !== 'present' || !isSamePiece(presence, { contentId, version })) continue
    if (!isFirstOrSentLater(presence, last)) continue
    last = presence
    label = {
      display_title: title,
      display_source: readableSource(record),
      display_metadata: artwork.metadata ? { ...artwork.metadata } : null,
      display_label_source: 'tracking',
    }
  }
  return label
}

function getReadableArtworkTitle({ title, metadata, username, localPath }: Omit<Artwork, 'original'>) {
  const fileName = localPath?.split(/[\\/]/).at(-1)
  return firstText(title, metadata?.title, username, fileName)
}

function readableSource({ artwork, source, assetId }: ArtworkOnTvs): string | null {
  const named = firstText(artwork?.source || artwork?.remoteImageSource || artwork?.source_name || source)
  return named ?? (artwork?.localPath || artwork?.assetId || assetId ? 'local' : null)
}

/** The title that the TV itself gives to a piece, or a general text if that is only a generated id. */
function labelFromTv(item: TvItem, contentId: string | null): DisplayLabels {
  const title = [item.title, item.file_name, item.name]
    .map(trimmedOrNull)
    .find((text) => text && text !== contentId && !isSamsungGeneratedArtId(text))
  if (title) {
    const source = firstText(item.source, item.source_name)
    return { display_title: title, display_source: source, display_label_source: 'tv' }
  }
  const category = firstText(item.category_id, item.categoryId)
  const isUploaded = isMyPhotosArtItem({ content_id: contentId ?? '', category_id: category ?? '' })
  return {
    display_title: isUploaded ? 'Uploaded photo' : contentId,
    display_source: null,
    display_label_source: 'fallback',
  }
}

const firstText = (...values: unknown[]): string | null => values.map(trimmedOrNull).find(Boolean) ?? null
