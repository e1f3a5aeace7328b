import { useCallback, useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import type { Scene } from '../../shared/bridge/scenesAndWalls'
import { hostBridge } from '../bridge'
import { toUserMessage } from '../window/toUserMessage'

/** Changes only the list that the window shows, until the scenes are read again. */
export type SetScenes = (change: (scenes: readonly Scene[] | null) => readonly Scene[] | null) => void

const retryAfterMs = 5000

/**
 * All scenes, with the last shown one first. Null until they are known. Updated when the host reports a change. If the
 * scenes can't be read, the user gets a message, and the last list stays until another attempt succeeds.
 */
export function useScenes() {
  const [scenes, setScenes] = useState<readonly Scene[] | null>(null)
  const retry = useRef<number | undefined>(undefined)
  const reload = useCallback(async function read(): Promise<void> {
    window.clearTimeout(retry.current)
    try {
      setScenes(await hostBridge.scenes.list())
    } catch (error) {
      toast.error(`Couldn't read your scenes: ${toUserMessage(error, 'Try again.')}`, { id: 'scenes' })
      retry.current = window.setTimeout(() => void read(), retryAfterMs)
    }
  }, [])
  useEffect(() => {
    void reload()
    const stop = hostBridge.scenes.onChanged(() => void reload())
    return () => {
      stop()
      window.clearTimeout(retry.current)
    }
  }, [reload])
  return [scenes, setScenes as SetScenes, reload] as const
}
