import type { ArtmodeStatus, TvArtItem } from '../../../shared/bridge/tv'

/** The user's own photos, as opposed to the TV maker's store art. */
export function isMyPhotosArtItem(item: Partial<TvArtItem> | null | undefined): boolean {
  const contentId = item?.content_id ?? ''
  if (contentId.startsWith('SAM-')) return false
  return /^MY[_-]/.test(contentId) || Boolean(item?.category_id?.startsWith('MY-C'))
}

export function uniqueContentIds(ids: readonly (string | null | undefined)[]): string[] {
  return [...new Set(ids)].filter((id): id is string => Boolean(id))
}

/** Each generation of TVs has its own name for the member that says whether art mode is on. */
export function normalizeArtModeStatusValue(status: ArtmodeStatus | null | undefined): string | null {
  const value = status?.value ?? status?.status ?? status?.mode ?? status?.artmode
  return typeof value === 'string' ? value.toLowerCase() : null
}
