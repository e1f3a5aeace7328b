import { useCallback, useEffect, useRef, useState } from 'react'
import type { SceneOrRecentSend } from '../../../shared/bridge/scenesAndWalls'
import { hostBridge } from '../../bridge'

export type ScenesAndRecentSends = readonly SceneOrRecentSend[] | null

/**
 * A wall's scenes, followed by its recent sends. Null until they are known, and empty if they can't be read. Updated
 * when they change elsewhere.
 */
export function useScenesAndRecentSends(wallId: string | undefined) {
  const [history, setHistory] = useState<ScenesAndRecentSends>(null)
  const latest = useRef(0)
  const reload = useCallback(async () => {
    if (!wallId) return
    const turn = ++latest.current
    const list = await hostBridge.walls.listSetups(wallId).catch(() => [])
    if (turn === latest.current) setHistory(Array.isArray(list) ? list : [])
  }, [wallId])
  useEffect(() => {
    void reload()
    const stops = [
      hostBridge.walls.onSetupsChanged((change) => {
        if (!change?.wallId || change.wallId === wallId) void reload()
      }),
      hostBridge.scenes.onChanged(() => void reload()),
    ]
    return () => stops.forEach((stop) => stop())
  }, [reload, wallId])
  return [history, setHistory, reload] as const
}
