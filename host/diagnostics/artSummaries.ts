type Answer = Record<string, unknown> | null | undefined

/** Returns the first of the named fields that has a value, or "unknown" if none has. */
const firstValueOf = (answer: NonNullable<Answer>, ...names: string[]): string => {
  const found = names.map((name) => answer[name]).find(Boolean)
  return found === undefined ? 'unknown' : String(found)
}

export function summarizeCurrentArt(art: Answer): string {
  if (!art) return 'Unavailable'
  const title = art.title || art.file_name || art.content_id || 'Unknown'
  return `${String(title)} (${firstValueOf(art, 'category_id', 'categoryId')})`
}

export function summarizeSlideshowStatus(status: Answer): string {
  if (!status) return 'Unavailable'
  if (status.supported === false) return 'slideshow unsupported on this TV'
  return [
    firstValueOf(status, 'value', 'duration'),
    firstValueOf(status, 'type'),
    firstValueOf(status, 'category_id', 'categoryId', 'category'),
  ].join(' / ')
}
