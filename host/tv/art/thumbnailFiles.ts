// The names of cached thumbnails. TVs give the id of a deleted piece to the next one, so a name also has a date: the
// piece's date in the TV's list or, for a preview that Orvella has made, the date that was sent along with the picture.

const NO_VERSION = 'nodate'
export const PREVIEW_MARKER = '__own__'

/**
 * The largest allowed difference between the date that Orvella has sent along with a picture and the date in the TV's
 * list. If it is larger, the preview belongs to another piece.
 */
const OWN_CLOCK_SLACK_MS = 2 * 60 * 1000

export const safeFileName = (text: string): string => text.replace(/[^\w-]/g, '_')

export const thumbnailFileName = (contentId: string, version: string | null | undefined): string =>
  `${safeFileName(contentId)}__${safeFileName(version || NO_VERSION)}.jpg`

export const orvellaPreviewFileName = (contentId: string, sentDate: string): string =>
  `${safeFileName(contentId)}${PREVIEW_MARKER}${safeFileName(sentDate)}.jpg`

/**
 * Whether a file's name identifies its piece for good. Without a date, a photo's id may belong to a later photo by now.
 * Samsung's art keeps its ids.
 */
export const identifiesPieceForGood = (file: string): boolean =>
  file.startsWith('SAM-') || !file.endsWith(`__${NO_VERSION}.jpg`)

export const isThumbnailOf = (file: string, contentId: string): boolean =>
  file.startsWith(`${safeFileName(contentId)}__`)

/** The piece and version in a file name, or null if the file isn't a thumbnail from a TV. */
export function parseThumbnailFileName(file: string): { contentId: string; version: string } | null {
  if (file.includes(PREVIEW_MARKER)) return null
  const [, contentId, version] = /^(.*?)__(.*)\.jpg$/is.exec(file) ?? []
  return contentId === undefined || version === undefined ? null : { contentId, version }
}

/** Finds Orvella's own preview of a piece. `version` is the piece's date in the TV's list. */
export function findOrvellaPreview(
  files: readonly string[],
  contentId: string,
  version: string | null | undefined,
): string | null {
  const listed = parseImageDate(version)
  if (listed === null) return null
  const start = `${safeFileName(contentId)}${PREVIEW_MARKER}`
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

/**
 * Converts a TV's date, such as 2026:12:03 20:51:44, to a timestamp. Also accepts the form that dates have in file
 * names. Null for other values.
 */
export function parseImageDate(text: unknown): number | null {
  if (typeof text !== 'string' || !IMAGE_DATE.test(text)) return null
  const time = Date.parse(text.replace(IMAGE_DATE, '$1-$2-$3T$4:$5:$6Z'))
  return Number.isNaN(time) ? null : time
}
