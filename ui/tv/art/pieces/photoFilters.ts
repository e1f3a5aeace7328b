/*
 * Turns photo filters, which come as strings or as objects, into options with a value and a label.
 */
import type { PhotoFilter } from '../../../../shared/bridge/tv'

/** Used if a TV doesn't list its photo filters. */
export const FALLBACK_PHOTO_FILTERS: PhotoFilter[] = [
  'None',
  'Ink',
  'Mono',
  'Sepia',
  'Watercolor',
  'Oil',
  'Pen',
  'Vintage',
  'Cool',
].map((filter_id) => ({ filter_id }))

export function toPhotoFilterOption(filter: PhotoFilter): { value: string; label: string } | null {
  // `||` also passes over empty ids, so the next field gets its turn.
  const value = typeof filter === 'string' ? filter : filter.filter_id || filter.id || filter.value
  if (!value) return null
  return { value, label: value === 'None' ? 'None (Original)' : value }
}

/**
 * Filters without an id become an empty array, which `flatMap` drops.
 */
export const photoFilterOptions = (filters: readonly PhotoFilter[]) =>
  filters.flatMap((filter) => toPhotoFilterOption(filter) ?? [])
