import toast from 'react-hot-toast'
import type { SceneOrRecentSend } from '../../../shared/bridge/scenesAndWalls'
import { hostBridge } from '../../bridge'
import { Observable, useObservable } from '../../parts/observable'
import { announceShowResults } from '../../scenes/announceShowResults'
import { toUserMessage } from '../../window/toUserMessage'
import { useStoreState } from '../../appStore'
import { useScenesAndRecentSends } from './useScenesAndRecentSends'
import { tvsByKey } from '../../window/savedTvs'
import { useKeptWhilePageIsOpen } from '../../window/useKeptWhilePageIsOpen'
import { withPageKeptOpen } from '../../window/withPageKeptOpen'

/** A wall's scenes and recent sends, and what the user can do with one of them. */
export function useWallHistoryActions(wallId: string) {
  const [history, setHistory, reload] = useScenesAndRecentSends(wallId)
  const savedTvs = useStoreState((state) => state.tvManagement.selectedTVs)
  /** The id of the entry that the TVs are switching to, or null. It stays while the user looks at another screen. */
  const current = useKeptWhilePageIsOpen('recent send being shown', () => new Observable<string | null>(null))
  const beingShown = useObservable(current)

  const show = async (entry: SceneOrRecentSend) => {
    // Ignores a double click, which would show the entry twice.
    if (current.get() === entry.id) return
    current.set(entry.id)
    try {
      const results = await withPageKeptOpen(() => hostBridge.walls.showSetup(entry.id))
      announceShowResults({ name: entry.name, items: entry.tvs }, results, tvsByKey(savedTvs), 'wall')
      await reload()
    } catch (error) {
      toast.error(toUserMessage(error, "Couldn't show that setup"))
    }
    if (current.get() === entry.id) current.set(null)
  }
  const rename = async ({ id }: SceneOrRecentSend, name: string) => {
    setHistory((all) => all?.map((one) => (one.id === id ? { ...one, name } : one)) ?? null)
    await hostBridge.walls.renameSetup(id, name).catch(reload)
  }
  const remove = async ({ id }: SceneOrRecentSend) => {
    setHistory((all) => all?.filter((one) => one.id !== id) ?? null)
    await hostBridge.walls.deleteSetup(id).catch(reload)
  }

  return { history, reload, beingShown, show, rename, remove }
}
