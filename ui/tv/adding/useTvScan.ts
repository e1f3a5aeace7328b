import { useEffect, useState } from 'react'
import type { DiscoveredTv } from '../../../shared/bridge/tv'
import { hostBridge } from '../../bridge'
import { followTvScan } from './followTvScan'

const notBegun = { scanned: 0, total: 254, found: 0 }

interface TvScanOptions {
  /** Whether TVs are listed while the scan still runs, also those that a scan elsewhere in the window finds. */
  isFollowing?: boolean
  /** Also adds the TVs in the scan's final result, not only those that were announced while it ran. */
  takesAnswer?: boolean
}

/** Scans the home network and lists the TVs as they are found. */
export function useTvScan({ isFollowing = true, takesAnswer = true }: TvScanOptions = {}) {
  const [isScanning, setScanning] = useState(false)
  const [tvs, setTvs] = useState<DiscoveredTv[]>([])
  const [progress, setProgress] = useState(notBegun)

  useEffect(() => {
    if (!isFollowing) return
    return followTvScan({
      found: (tv) => setTvs((known) => (known.some(({ ip }) => ip === tv.ip) ? known : [...known, tv])),
      progress: setProgress,
    })
  }, [isFollowing])

  const scan = async () => {
    setScanning(true)
    setTvs([])
    setProgress(notBegun)
    try {
      const found = await hostBridge.tvDiscovery.startScan()
      if (takesAnswer) setTvs((known) => [...new Map([...known, ...found].map((tv) => [tv.ip, tv])).values()])
    } catch (error) {
      console.error('Scan failed:', error)
    }
    setScanning(false)
  }

  return { isScanning, tvs, progress, scan }
}
