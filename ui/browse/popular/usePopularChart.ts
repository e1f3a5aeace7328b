import { useCallback, useEffect, useRef, useState } from 'react'
import type { Artwork } from '../../../shared/artwork'
import type { Orientation } from '../../../shared/bridge/pictures'
import { loadPopularChart, type PopularRange } from './popularChart'

/** Keeps each chart until the window closes, so that it isn't requested again when the user returns to it. */
export const popularChartCache = new Map<string, Artwork[]>()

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
      // Does nothing if the user has chosen another chart since. The late chart is then cached, but not shown.
      const tell = (isRunning: boolean, error: string | null = null) => {
        if (own === turn.current) setLast({ key, isRunning, error })
      }
      if (!isForced && popularChartCache.has(key)) return tell(false)
      popularChartCache.delete(key)
      tell(true)
      try {
        const images = await loadPopularChart(range, orientation)
        if (images.length > 0) popularChartCache.set(key, images)
        tell(false)
      } catch (error) {
        console.error(`Error fetching the ${range} chart:`, error)
        tell(false, (error instanceof Error && error.message) || 'Failed to fetch popular art')
      }
    },
    [key, range, orientation],
  )
  useEffect(() => void load(), [load])

  const images = popularChartCache.get(key) ?? noImages
  const isOwn = last?.key === key
  return {
    images,
    loading: isOwn ? last.isRunning : images.length === 0,
    error: isOwn ? last.error : null,
    refresh: useCallback(() => load(true), [load]),
  }
}
