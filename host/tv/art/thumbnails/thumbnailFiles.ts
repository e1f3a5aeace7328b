// The names of cached thumbnails. TVs give the id of a deleted piece to the next picture, so a name also has a date:
// the piece's date in the TV's list or, for a preview that Orvella has made, the date that was sent along with the
// picture. If there is no date, the name has "nodate" in its place.

import { parseTvDate } from '../../tvDates'

const NO_VERSION = 'nodate'
export const PREVIEW_MARKER = '__own__'

/**
 * How much a piece's date in the TV's list may differ from the date that Orvella has sent along with its picture. If
 * the difference is larger, the piece is another picture, and Orvella's preview isn't used for it.
 */
const CLOCK_SLACK_MS = 2 * 60 * 1000

export const safeFileName = (text: string): string => text.replace(/[^\w-]/g, '_')

export const thumbnailFileName = (contentId: string, version: string | null | undefined): string =>
  `${safeFileName(contentId)}__${safeFileName(version || NO_VERSION)}.jpg`

export const orvellaPreviewFileName = (contentId: string, sentDate: string): string =>
  `${safeFileName(contentId)}${PREVIEW_MARKER}${safeFileName(sentDate)}.jpg`

/**
 * Whether no other piece can ever get this file name. This is true for names with a date, and for Samsung's art, whose
 * ids never change. A photo's id alone isn't enough, because the TV reuses the ids of deleted photos.
 */
export const isFileNameUniqueToPiece = (fileName: string): boolean =>
  fileName.startsWith('SAM-') || !fileName.endsWith(`__${NO_VERSION}.jpg`)

export const isThumbnailOrPreviewOf = (fileName: string, contentId: string): boolean =>
  fileName.startsWith(`${safeFileName(contentId)}__`)

/**
 * The piece and version in a file name, or null if the file isn't a thumbnail from a TV. Both are in the form that
 * `safeFileName` returns.
 */
export function parseTvThumbnailFileName(fileName: string): { contentId: string; version: string } | null {
  if (fileName.includes(PREVIEW_MARKER)) return null
  const [, contentId, version] = /^(.*?)__(.*)\.jpg$/is.exec(fileName) ?? []
  return contentId === undefined || version === undefined ? null : { contentId, version }
}

/** Finds Orvella's own preview of a piece. Null without `version`, which is the piece's date in the TV's list. */
export function findOrvellaPreviewFileName(
  fileNames: readonly string[],
  contentId: string,
  version: string | null | undefined,
): string | null {
  const listed = parseTvDate(version)
  if (listed === null) return null
  const start = `${safeFileName(contentId)}${PREVIEW_MARKER}`
  let best: string | null = null
  let smallestGap = CLOCK_SLACK_MS + 1
  for (const fileName of fileNames) {
    if (!fileName.startsWith(start) || !/\.jpg$/i.test(fileName)) continue
    const sent = parseTvDate(fileName.slice(start.length, -'.jpg'.length))
    const gap = sent === null ? Infinity : Math.abs(sent - listed)
    if (gap < smallestGap) [best, smallestGap] = [fileName, gap]
  }
  return best
}
