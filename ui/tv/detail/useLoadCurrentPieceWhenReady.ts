import { useEffect, useState } from 'react'
import type { LabelledTvArtItem } from '../../../shared/bridge/tv'
import { hostBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'

type CurrentPiece = Partial<LabelledTvArtItem>

/** Loads the piece that a TV shows, and its thumbnail, each time the TV becomes ready. */
export function useLoadCurrentPieceWhenReady(tv: WindowTv, isReady: boolean) {
  const [piece, setPiece] = useState<CurrentPiece | null>(null)
  const [preview, setPreview] = useState<string | null>(null)
  const [isLoading, setLoading] = useState(false)

  useEffect(() => {
    if (!isReady) return
    let isWanted = true
    const load = async () => {
      const current = (await hostBridge.tvArt.getCurrentArt(tv)) as CurrentPiece | null
      if (!isWanted) return
      setPiece(current)
      if (!current?.content_id) return
      const version = current.image_date || null
      const picture = await hostBridge.tvArt.getThumbnail(tv, current.content_id, { version, fresh: true })
      if (isWanted && picture) setPreview(picture)
    }
    setLoading(true)
    load()
      .catch((error: unknown) => console.error('[TvDetailScreen] Error loading current art:', error))
      .finally(() => isWanted && setLoading(false))
    return () => {
      isWanted = false
      setLoading(false)
      setPiece(null)
      setPreview(null)
    }
  }, [tv, isReady])

  return { piece, preview, isLoading }
}

export function titleAndSubtitleOf(piece: CurrentPiece | null): { title: string; subtitle: string } {
  const name = piece?.title || piece?.file_name
  return {
    title: name || piece?.content_id || 'No art displayed',
    subtitle: (name && piece?.content_id) || 'Currently on screen',
  }
}
