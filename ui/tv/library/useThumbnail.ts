/*
 * Binds a component to one picture in the thumbnail store. While the picture is missing it is
 * requested, and the request is released on unmount, on a change of piece or once the picture has
 * arrived.
 */
import { useCallback, useEffect, useSyncExternalStore } from 'react'
import type { TvArtThumbnails } from './tvArtThumbnails'

/** A piece's picture. Showing it is what asks the TV for it. */
export function useThumbnail(thumbnails: TvArtThumbnails, contentId: string | undefined): string | undefined {
  // Must keep its identity between renders, because useSyncExternalStore subscribes anew whenever
  // this function changes.
  const watch = useCallback(
    (watcher: () => void) => (contentId ? thumbnails.watch(contentId, watcher) : () => {}),
    [thumbnails, contentId],
  )
  const picture = useSyncExternalStore(watch, () => (contentId ? thumbnails.get(contentId) : undefined))
  const isMissing = picture === undefined

  useEffect(() => {
    if (!contentId || !isMissing) return
    thumbnails.request(contentId)
    return () => thumbnails.release(contentId)
  }, [thumbnails, contentId, isMissing])

  return picture
}
