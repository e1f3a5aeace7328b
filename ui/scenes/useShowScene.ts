import { useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import type { Scene } from '../../shared/bridge/scenesAndWalls'
import type { TvKey } from '../../shared/tvKeys'
import { hostBridge } from '../bridge'
import { announceShowResults } from './announceShowResults'
import { toUserMessage } from '../window/toUserMessage'
import type { TvsByKey } from './sceneItems'
import type { TvProgress } from './sceneTvStatus'
import { withPageKeptOpen } from '../window/withPageKeptOpen'

/** A scene while the TVs are switching to it, with the progress on each TV. */
export interface Showing {
  sceneId: string
  byTv: Readonly<Record<TvKey, TvProgress>>
}

/** Shows scenes on the TVs. `showing` is the scene that they are switching to, or null. */
export function useShowScene(tvs: TvsByKey, reload: () => Promise<unknown>) {
  const [showing, setShowing] = useState<Showing | null>(null)
  const latest = useRef<{ sceneId: string } | null>(null)

  useEffect(
    () =>
      hostBridge.scenes.onShowProgress(({ sceneId, tvKey, status, firstSend }) =>
        setShowing((now) =>
          now?.sceneId === sceneId ? { ...now, byTv: { ...now.byTv, [tvKey]: { status, firstSend } } } : now,
        ),
      ),
    [],
  )

  const show = async (scene: Scene) => {
    // Ignores a double click, which would show the scene twice. A different scene can be shown at any time, and
    // replaces the one that the TVs are switching to.
    if (latest.current?.sceneId === scene.id) return
    const turn = { sceneId: scene.id }
    latest.current = turn
    setShowing({ sceneId: scene.id, byTv: {} })
    try {
      const results = await withPageKeptOpen(() => hostBridge.scenes.show(scene.id))
      announceShowResults(scene, results, tvs, 'scenes')
    } catch (error) {
      toast.error(toUserMessage(error, "Couldn't show that scene"))
    }
    if (latest.current === turn) {
      latest.current = null
      setShowing(null)
    }
    await reload()
  }

  return { showing, show }
}
