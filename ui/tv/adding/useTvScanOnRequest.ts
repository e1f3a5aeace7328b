import { useEffect, useState } from 'react'
import type { DiscoveredTv } from '../../../shared/bridge/tv'
import { hostBridge } from '../../bridge'
import { subscribeToTvScan } from './subscribeToTvScan'

const notBegun = { scanned: 0, total: 254, found: 0 }

interface TvScanOptions {
  /** Lists each TV as soon as a scan finds it, even if another part of the window has started the scan. */
  listsTvsDuringScan?: boolean
}

/** Returns a function that scans the home network, and the TVs that it has found. A failed scan is only logged. */
export function useTvScanOnRequest({ listsTvsDuringScan = true }: TvScanOptions = {}) {
  const [isScanning, setScanning] = useState(false)
  const [tvs, setTvs] = useState<DiscoveredTv[]>([])
  const [progress, setProgress] = useState(notBegun)

  useEffect(() => {
    if (!listsTvsDuringScan) return
    return subscribeToTvScan({
      found: (tv) => setTvs((known) => (known.some(({ ip }) => ip === tv.ip) ? known : [...known, tv])),
      progress: setProgress,
    })
  }, [listsTvsDuringScan])

  const scan = async () => {
    setScanning(true)
    setTvs([])
    setProgress(notBegun)
    try {
      const found = await hostBridge.tvDiscovery.startScan()
      // Adds the found TVs that aren't in the list yet.
      setTvs((known) => [...new Map([...known, ...found].map((tv) => [tv.ip, tv])).values()])
    } catch (error) {
      console.error('Scan failed:', error)
    }
    setScanning(false)
  }

  return { isScanning, tvs, progress, scan }
}
