import toast from 'react-hot-toast'
import type { Scene } from '../../shared/bridge/scenesAndWalls'
import type { TvKey } from '../../shared/tvKeys'
import { hostBridge } from '../bridge'
import { Observable, useObservable } from '../parts/observable'
import { announceShowResults } from './announceShowResults'
import { toUserMessage } from '../window/toUserMessage'
import type { TvsByKey } from './sceneItems'
import type { TvProgress } from './sceneTvStatus'
import { useKeptWhilePageIsOpen } from '../window/useKeptWhilePageIsOpen'
import { withPageKeptOpen } from '../window/withPageKeptOpen'

/** A scene while the TVs are switching to it, with the progress on each TV. */
export interface Showing {
  sceneId: string
  /**
   * Differs for each click. So the end of an earlier run doesn't remove the progress of a later run of the same scene.
   */
  turn: symbol
  byTv: Readonly<Record<TvKey, TvProgress>>
}

/**
 * Shows scenes on the TVs. `showing` is the scene that they are switching to, or null. All screens have the same one, so
 * the progress is still there when the user opens the scene or comes back from another screen.
 */
export function useShowScene(tvs: TvsByKey, reload: () => Promise<unknown>) {
  const current = useKeptWhilePageIsOpen('scene being shown', () => new Observable<Showing | null>(null))
  const showing = useObservable(current)

  const show = async (scene: Scene) => {
    // Ignores a double click, which would show the scene twice. A different scene can be shown at any time, and
    // replaces the one that the TVs are switching to.
    if (current.get()?.sceneId === scene.id) return
    const turn = Symbol(scene.name)
    current.set({ sceneId: scene.id, turn, byTv: {} })
    const stop = hostBridge.scenes.onShowProgress(({ sceneId, tvKey, status, firstSend }) => {
      const now = current.get()
      if (now?.sceneId !== sceneId) return
      current.set({ ...now, byTv: { ...now.byTv, [tvKey]: { status, firstSend } } })
    })
    try {
      const results = await withPageKeptOpen(() => hostBridge.scenes.show(scene.id))
      announceShowResults(scene, results, tvs, 'scenes')
    } catch (error) {
      toast.error(toUserMessage(error, "Couldn't show that scene"))
    }
    stop()
    if (current.get()?.turn === turn) current.set(null)
    await reload()
  }

  return { showing, show }
}
