import type { TvAnswer, TvArtItem } from '../../../../shared/bridge/tv'
import { isObject, stringOrNull } from '../../../../shared/jsonObject'
import type { ArtSettingsSnapshot } from '../../art/artSettings'

const OWN_CATEGORY = 'MY-C'
const SAMPLE = 5
const PREVIEW_BYTES = 32

/**
 * Returns the size and first bytes of a message for a report. Users send reports to the developers, so the preview
 * stops before a pairing token.
 */
export function summarizeRawPayload(data: Uint8Array | string | null | undefined) {
  if (!data?.length) return { type: 'empty', byteLength: 0, utf8Preview: '', hexPreview: '' }
  const bytes = typeof data === 'string' ? Buffer.from(data) : data
  const start = Buffer.from(bytes.subarray(0, PREVIEW_BYTES))
  const preview = start.includes('token') ? start.subarray(0, start.indexOf('token')) : start
  return {
    type: typeof data === 'string' ? 'string' : 'buffer',
    byteLength: bytes.length,
    utf8Preview: preview.toString(),
    hexPreview: preview.toString('hex'),
    firstByte: bytes[0] ?? null,
  }
}

export function summarizeArtSettingsWithoutValues(snapshot: ArtSettingsSnapshot, now: number) {
  const { artmodeSettings: settings, slideshowStatus, timestamp } = snapshot
  const data = settings?.data
  return {
    timestamp: new Date(timestamp).toISOString(),
    ageMs: now - timestamp,
    slideshowStatus,
    artmodeSettings: {
      keys: isObject(settings) ? Object.keys(settings).slice(0, 20) : [],
      dataType: Array.isArray(data) ? 'array' : typeof data,
      dataLength: typeof data === 'string' || Array.isArray(data) ? data.length : null,
    },
  }
}

/** Counts the pieces on a TV. Repeated entries of a piece and entries without an id count as duplicates. */
export function buildArtListSummary(items: readonly TvArtItem[]) {
  const seen = new Set<string>()
  const duplicates = new Set<string>()
  for (const { content_id: id } of items) {
    if (id && seen.has(id)) duplicates.add(id)
    else if (id) seen.add(id)
  }
  const inCategory = (start: string) =>
    items.filter(({ category_id: category }) => category?.startsWith(start)).length
  const [myPhotosCount, samsungArtCount] = [inCategory(OWN_CATEGORY), inCategory('SAM-')]
  return {
    totalCount: items.length,
    uniqueContentCount: seen.size,
    duplicateContentCount: items.length - seen.size,
    myPhotosCount,
    samsungArtCount,
    otherCategoryCount: items.length - myPhotosCount - samsungArtCount,
    sampleItems: items.slice(0, SAMPLE).map(describePiece),
    duplicateSampleContentIds: [...duplicates].slice(0, SAMPLE),
  }
}

export interface ThumbnailProbeTarget {
  source: 'current-art' | 'comparison-item'
  contentId: string
  categoryId: string | null
  title: string | null
  matteId: string | null
}

/**
 * Chooses the pieces whose thumbnails a report tries to load: the piece on screen, and another piece for comparison.
 * TVs handle Samsung's art and the user's photos differently, so this chooses one of each.
 */
export function chooseThumbnailProbes(
  current: TvAnswer | null | undefined,
  items: readonly TvArtItem[],
): ThumbnailProbeTarget[] {
  const targets: ThumbnailProbeTarget[] = []
  const shown = current && describePiece(current)
  if (shown?.contentId) targets.push({ source: 'current-art', ...shown, contentId: shown.contentId })
  const isOwn = (category: string | null | undefined) => category?.startsWith(OWN_CATEGORY) ?? false
  const other = items.find(
    ({ content_id: id, category_id: category }) =>
      id && id !== shown?.contentId && (!shown?.categoryId || isOwn(category) !== isOwn(shown.categoryId)),
  )
  if (other) {
    targets.push({ source: 'comparison-item', ...describePiece(other), contentId: other.content_id })
  }
  return targets
}

const describePiece = (piece: TvAnswer | TvArtItem) => ({
  contentId: stringOrNull(piece.content_id),
  categoryId: stringOrNull(piece.category_id),
  title: stringOrNull(piece.title) || stringOrNull(piece.file_name),
  matteId: stringOrNull(piece.matte_id),
})
