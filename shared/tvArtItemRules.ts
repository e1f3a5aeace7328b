import type { TvArtItem } from './bridge/tv'

const FRAME_TV_WIDTH = 3840
const FRAME_TV_HEIGHT = 2160

/** Whether a piece is one of the user's own photos, and not Samsung's art. TVs refuse to delete Samsung's art. */
export function isMyPhotosArtItem(item: Partial<TvArtItem> | null | undefined): boolean {
  const contentId = item?.content_id ?? ''
  if (contentId.startsWith('SAM-')) return false
  return /^MY[_-]/.test(contentId) || Boolean(item?.category_id?.startsWith('MY-C'))
}

/**
 * Whether a piece can have a matte. TVs draw mattes only around pictures of 3840 × 2160 pixels, in landscape or
 * portrait format.
 */
export function supportsMattesForArtItem(item: Partial<TvArtItem>): boolean {
  const [short, long] = [item.width, item.height]
    .map((side) => Number.parseInt(String(side), 10))
    .sort((a, b) => a - b)
  return short === FRAME_TV_HEIGHT && long === FRAME_TV_WIDTH
}

/** Whether a title is only an id that the TV has generated, which users wouldn't understand. */
export const isSamsungGeneratedArtId = (title: string): boolean => /^(MY[_-]|SAM-)/i.test(title)
