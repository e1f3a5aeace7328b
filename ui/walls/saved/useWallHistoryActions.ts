import { useRef, useState } from 'react'
import toast from 'react-hot-toast'
import type { SceneOrRecentSend } from '../../../shared/bridge/scenesAndWalls'
import { hostBridge } from '../../bridge'
import { announceShowResults } from '../../scenes/announceShowResults'
import { toUserMessage } from '../../window/toUserMessage'
import { useStoreState } from '../../appStore'
import { useScenesAndRecentSends } from './useScenesAndRecentSends'
import { tvsByKey } from '../../window/savedTvs'
import { withPageKeptOpen } from '../../window/withPageKeptOpen'

/** A wall's scenes and recent sends, and what the user can do with one of them. */
export function useWallHistoryActions(wallId: string) {
  const [history, setHistory, reload] = useScenesAndRecentSends(wallId)
  const savedTvs = useStoreState((state) => state.tvManagement.selectedTVs)
  /** The id of the entry that the TVs are switching to. */
  const [beingShown, setBeingShown] = useState<string | null>(null)
  /** The same id, known before the next rendering, so that a double click doesn't show the entry twice. */
  const latest = useRef<string | null>(null)

  const show = async (entry: SceneOrRecentSend) => {
    if (latest.current === entry.id) return
    latest.current = entry.id
    setBeingShown(entry.id)
    try {
      const results = await withPageKeptOpen(() => hostBridge.walls.showSetup(entry.id))
      announceShowResults({ name: entry.name, items: entry.tvs }, results, tvsByKey(savedTvs), 'wall')
      await reload()
    } catch (error) {
      toast.error(toUserMessage(error, "Couldn't show that setup"))
    }
    if (latest.current !== entry.id) return
    latest.current = null
    setBeingShown(null)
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
