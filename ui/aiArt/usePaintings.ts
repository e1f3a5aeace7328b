import { useCallback, useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import { useStoreState } from '../appStore'
import { appendUniqueById } from '../window/appendUniqueById'
import { aiArtApi } from './aiArtApi'
import { useIsPaintingUnderWay } from './studio/paintingUnderWay'
import { paintingRowToArtwork, type PaintingArtwork } from './paintingArtwork'

interface Loaded {
  paintings: PaintingArtwork[]
  total: number
  /**
   * True once the server has sent a page without any new painting. The list is then complete, even if `total` is
   * higher.
   */
  hasEnded: boolean
}

const nothing: Loaded = { paintings: [], total: 0, hasEnded: false }

/** Loads the user's paintings page by page. Calls `onFirstPage` when the first page has loaded. */
export function usePaintings(onFirstPage: (paintings: PaintingArtwork[]) => void) {
  const userId = useStoreState((state) => state.auth.user?.id)
  const [loaded, setLoaded] = useState(nothing)
  const [isLoading, setLoading] = useState(true)
  const [isLoadingMore, setLoadingMore] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const latest = useRef(onFirstPage)
  useEffect(() => {
    latest.current = onFirstPage
  })

  const attempt = useRef(0)
  const ignoreRunningRequests = useCallback(() => void attempt.current++, [])
  const load = useCallback(async () => {
    const own = ++attempt.current
    setLoading(true)
    setError(null)
    try {
      const page = await aiArtApi.listPaintings({ limit: 50, offset: 0 })
      if (own !== attempt.current) return
      const paintings = appendUniqueById(null, page.paintings.map(paintingRowToArtwork))
      setLoaded({ paintings, total: page.total ?? 0, hasEnded: false })
      latest.current(paintings)
    } catch (failure) {
      if (own !== attempt.current) return
      console.error('Failed to load the paintings:', failure)
      setError("Couldn't load your paintings. Check your connection and try again.")
    }
    setLoading(false)
  }, [])

  useEffect(() => {
    setLoaded(nothing)
    void load()
    return ignoreRunningRequests
  }, [load, ignoreRunningRequests, userId])

  const loadNewPaintings = useCallback(async () => {
    const own = attempt.current
    const page = await aiArtApi.listPaintings({ limit: 50, offset: 0 }).catch(() => null)
    if (!page || own !== attempt.current) return
    setLoaded((before) => ({
      ...before,
      paintings: appendUniqueById(page.paintings.map(paintingRowToArtwork), before.paintings),
      total: page.total ?? 0,
    }))
  }, [])
  const isPainting = useIsPaintingUnderWay()
  useEffect(() => {
    if (isPainting) return () => void loadNewPaintings()
  }, [isPainting, loadNewPaintings])

  const showMore = async () => {
    if (isLoadingMore) return
    const own = attempt.current
    setLoadingMore(true)
    try {
      const page = await aiArtApi.listPaintings({ limit: 50, offset: loaded.paintings.length })
      if (own === attempt.current) {
        setLoaded((before) => {
          // A painting that was finished since the last page was loaded moves all older ones down the list. The new
          // page then repeats paintings that were already loaded.
          const paintings = appendUniqueById(before.paintings, page.paintings.map(paintingRowToArtwork))
          const hasEnded = paintings.length === before.paintings.length
          return { paintings, total: page.total ?? 0, hasEnded }
        })
      }
    } catch (failure) {
      console.error('Failed to load more paintings:', failure)
      toast.error("Couldn't load more paintings. Try again.")
    } finally {
      setLoadingMore(false)
    }
  }

  const { paintings, total, hasEnded } = loaded
  return {
    paintings,
    total,
    left: hasEnded ? 0 : Math.max(0, total - paintings.length),
    isLoading,
    isLoadingMore,
    error,
    load,
    showMore,
    removeFromList: (id: string) =>
      setLoaded((before) => ({
        ...before,
        paintings: before.paintings.filter((painting) => painting.id !== id),
        total: Math.max(0, before.total - 1),
      })),
  }
}
