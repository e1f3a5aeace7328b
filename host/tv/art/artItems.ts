import type { ArtmodeStatus, TvArtItem } from '../../../shared/bridge/tv'

/** Whether a piece is one of the user's own photos, and not Samsung's art. */
export function isMyPhotosArtItem(item: Partial<TvArtItem> | null | undefined): boolean {
  const contentId = item?.content_id ?? ''
  if (contentId.startsWith('SAM-')) return false
  return /^MY[_-]/.test(contentId) || Boolean(item?.category_id?.startsWith('MY-C'))
}

export function uniqueContentIds(ids: readonly (string | null | undefined)[]): string[] {
  return [...new Set(ids)].filter((id): id is string => Boolean(id))
}

/** The Art Mode status in lower case, such as "on". Each generation of TVs uses another field name for it. */
export function normalizeArtModeStatusValue(status: ArtmodeStatus | null | undefined): string | null {
  const value = status?.value ?? status?.status ?? status?.mode ?? status?.artmode
  return typeof value === 'string' ? value.toLowerCase() : null
}
