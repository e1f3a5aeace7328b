import { useCallback, useEffect, useSyncExternalStore } from 'react'
import type { TvArtThumbnails } from './tvArtThumbnails'

/** The thumbnail of a piece. Requests it from the TV if it isn't known yet. */
export function useTvArtThumbnail(
  thumbnails: TvArtThumbnails,
  contentId: string | undefined,
): string | undefined {
  const watch = useCallback(
    (watcher: () => void) => (contentId ? thumbnails.watch(contentId, watcher) : () => {}),
    [thumbnails, contentId],
  )
  const picture = useSyncExternalStore(watch, () => (contentId ? thumbnails.get(contentId) : undefined))
  const isMissing = picture === undefined

  useEffect(() => {
    if (!contentId || !isMissing) return
    thumbnails.request(contentId)
    return () => thumbnails.cancelWaitingRequest(contentId)
  }, [thumbnails, contentId, isMissing])

  return picture
}
