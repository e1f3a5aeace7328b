/**
 * How cached thumbnails are named. TVs give a deleted piece's id to the next one, so a name also says which piece
 * is meant: by the date under which the TV lists it, or, for a preview of our own, by the date that we sent.
 */
export const NO_VERSION = 'nodate'
export const OWN_MARKER = '__own__'

/** A TV that keeps a date of its own is off by seconds; a later piece with the same id by more. */
export const OWN_CLOCK_SLACK_MS = 2 * 60 * 1000

export const fileSafe = (text: string): string => text.replace(/[^\w-]/g, '_')

export const thumbnailFile = (contentId: string, version: string | null | undefined): string =>
  `${fileSafe(contentId)}__${fileSafe(version || NO_VERSION)}.jpg`

export const ownPreviewFile = (contentId: string, sentDate: string): string =>
  `${fileSafe(contentId)}${OWN_MARKER}${fileSafe(sentDate)}.jpg`

export const belongsTo = (file: string, contentId: string): boolean =>
  file.startsWith(`${fileSafe(contentId)}__`)

/** The piece and its version, or null for a file that is no thumbnail from a TV. */
export function readThumbnailFile(file: string): { contentId: string; version: string } | null {
  if (file.includes(OWN_MARKER)) return null
  const [, contentId, version] = /^(.*?)__(.*)\.jpg$/is.exec(file) ?? []
  return contentId === undefined || version === undefined ? null : { contentId, version }
}

/** The preview that we sent as the piece which the TV lists under this date. */
export function matchOwnPreview(
  files: readonly string[],
  contentId: string,
  version: string | null | undefined,
): string | null {
  const listed = parseImageDate(version)
  if (listed === null) return null
  const start = `${fileSafe(contentId)}${OWN_MARKER}`
  let best: string | null = null
  let smallestGap = OWN_CLOCK_SLACK_MS + 1
  for (const file of files) {
    if (!file.startsWith(start) || !/\.jpg$/i.test(file)) continue
    const sent = parseImageDate(file.slice(start.length, -'.jpg'.length))
    const gap = sent === null ? Infinity : Math.abs(sent - listed)
    if (gap < smallestGap) [best, smallestGap] = [file, gap]
  }
  return best
}

const IMAGE_DATE = /^(\d{4})\D(\d\d)\D(\d\d)\D(\d\d)\D(\d\d)\D(\d\d)$/

/** A date as TVs write it, 2026:12:03 20:51:44, also in its file-safe form. Pieces that came with the TV have none. */
export function parseImageDate(text: unknown): number | null {
  if (typeof text !== 'string' || !IMAGE_DATE.test(text)) return null
  const time = Date.parse(text.replace(IMAGE_DATE, '$1-$2-$3T$4:$5:$6Z'))
  return Number.isNaN(time) ? null : time
}
