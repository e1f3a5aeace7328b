import { useCallback, useEffect, useRef, useState } from 'react'
import type { Artwork } from '../../../shared/artwork'
import type { Orientation } from '../../../shared/bridge/pictures'
import { isListOutdated } from '../../window/isListOutdated'
import { loadPopularChart, type PopularRange } from './popularChart'

/** Keeps the charts for some time, so that they aren't requested again when the user returns to them. */
export const popularChartCache = new Map<string, { images: Artwork[]; loadedAt: number }>()

const noImages: Artwork[] = []

interface Load {
  key: string
  isRunning: boolean
  error: string | null
}

/** The chart for a time range. A cached chart is returned at the first rendering. */
export function usePopularChart({ range, orientation }: { range: PopularRange; orientation: Orientation }) {
  const key = `${range}:${orientation}`
  const [last, setLast] = useState<Load | null>(null)
  const turn = useRef(0)

  const load = useCallback(
    async (isForced = false) => {
      const own = ++turn.current
      // Updates the screen, unless the user has chosen another chart since the request.
      const tell = (isRunning: boolean, error: string | null = null) => {
        if (own === turn.current) setLast({ key, isRunning, error })
      }
      if (!isForced && !isListOutdated(popularChartCache.get(key)?.loadedAt)) return tell(false)
      tell(true)
      try {
        const images = await loadPopularChart(range, orientation)
        if (images.length > 0) popularChartCache.set(key, { images, loadedAt: Date.now() })
        else popularChartCache.delete(key)
        tell(false)
      } catch (error) {
        console.error(`Error fetching the ${range} chart:`, error)
        tell(false, (error instanceof Error && error.message) || 'Failed to fetch popular art')
      }
    },
    [key, range, orientation],
  )
  useEffect(() => void load(), [load])

  const images = popularChartCache.get(key)?.images ?? noImages
  const isOwn = last?.key === key
  return {
    images,
    loading: isOwn ? last.isRunning : images.length === 0,
    error: isOwn ? last.error : null,
    refresh: useCallback(() => load(true), [load]),
  }
}
