import { useCallback, useEffect, useState } from 'react'
import type { Scene } from '../../shared/bridge/scenesAndWalls'
import { hostBridge } from '../bridge'

export type SetScenes = (change: (scenes: readonly Scene[] | null) => readonly Scene[] | null) => void

/** All scenes, with the latest first. Null until they are known. Updated when scenes change elsewhere. */
export function useScenes() {
  const [scenes, setScenes] = useState<readonly Scene[] | null>(null)
  const reload = useCallback(async () => {
    const list = await hostBridge.scenes.list().catch(() => [])
    setScenes(Array.isArray(list) ? list : [])
  }, [])
  useEffect(() => {
    void reload()
    return hostBridge.scenes.onChanged(() => void reload())
  }, [reload])
  return [scenes, setScenes as SetScenes, reload] as const
}
