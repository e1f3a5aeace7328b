import { useMemo, useState, type MouseEvent } from 'react'
import toast from 'react-hot-toast'
import { useNavigate } from 'react-router'
import type { ContextMenuItem } from '../../shared/bridge/dialogs'
import type { Scene } from '../../shared/bridge/scenesAndWalls'
import { hostBridge } from '../bridge'
import { ConfirmModal } from '../parts/ConfirmModal'
import { useStoreState } from '../appStore'
import { toUserMessage } from '../window/toUserMessage'
import { scenePath } from './sceneItems'
import { useShowScene } from './useShowScene'
import type { SetScenes } from './useScenes'
import { tvsByKey } from '../window/savedTvs'

type SceneAction = 'open' | 'show' | 'edit' | 'rename' | 'duplicate' | 'delete'

const SCENE_MENU: readonly ContextMenuItem[] = [
  { id: 'open', label: 'Open' },
  { id: 'show', label: 'Show on TVs' },
  { id: 'edit', label: 'Edit…' },
  { id: 'rename', label: 'Rename' },
  { id: 'duplicate', label: 'Duplicate' },
  { type: 'separator' },
  { id: 'delete', label: 'Delete…' },
]

/** Returns the entries of a scene's context menu, without those with the given ids. */
export const sceneMenuWithout = (...ids: SceneAction[]): readonly ContextMenuItem[] =>
  SCENE_MENU.filter((item) => !('id' in item && ids.includes(item.id as SceneAction)))

interface SceneActionsOptions {
  setScenes: SetScenes
  reload(): Promise<unknown>
  /** Called just before the host deletes the scene. */
  onDelete?(scene: Scene): void
}

/** What the user can do with a scene, both in the list of scenes and on the scene's own screen. */
export function useSceneActions({ setScenes, reload, onDelete }: SceneActionsOptions) {
  const saved = useStoreState((state) => state.tvManagement.selectedTVs)
  const tvs = useMemo(() => tvsByKey(saved), [saved])
  const navigate = useNavigate()
  const { showing, show } = useShowScene(tvs, reload)
  const [renaming, setRenaming] = useState<{ id: string | null; at: number }>({ id: null, at: 0 })
  const [toDelete, setToDelete] = useState<Scene | null>(null)

  const rename = async (scene: Scene, name: string) => {
    setScenes((scenes) => scenes?.map((one) => (one.id === scene.id ? { ...one, name } : one)) ?? null)
    await hostBridge.scenes.rename(scene.id, name).catch(reload)
  }

  const duplicate = async (scene: Scene) => {
    try {
      const copy = await hostBridge.scenes.duplicate(scene.id)
      toast.success(`Made ${copy.name}`)
      void navigate(`${scenePath(copy)}/edit`)
    } catch (error) {
      toast.error(toUserMessage(error, "Couldn't duplicate that scene"))
    }
  }

  const remove = async (scene: Scene) => {
    setToDelete(null)
    setScenes((scenes) => scenes?.filter(({ id }) => id !== scene.id) ?? null)
    onDelete?.(scene)
    await hostBridge.scenes.delete(scene.id).catch(reload)
  }

  const actions: Record<SceneAction, (scene: Scene) => unknown> = {
    open: (scene) => navigate(scenePath(scene)),
    show,
    edit: (scene) => navigate(`${scenePath(scene)}/edit`),
    rename: ({ id }) => setRenaming({ id, at: Date.now() }),
    duplicate,
    delete: setToDelete,
  }
  const runAction = (scene: Scene, id: string | null) => void actions[id as SceneAction]?.(scene)

  return {
    tvsByKey: tvs,
    showing,
    show,
    rename,
    /**
     * The time of the last click on "Rename" in this scene's menu. 0 if there was none, or if the user has clicked
     * "Rename" for another scene since.
     */
    renameRequestFor: ({ id }: Scene) => (renaming.id === id ? renaming.at : 0),
    runAction,
    async openMenu(event: MouseEvent, scene: Scene, items = SCENE_MENU) {
      event.preventDefault()
      event.stopPropagation()
      runAction(scene, await hostBridge.contextMenu.show([...items]).catch(() => null))
    },
    /** The dialog that asks before a scene is deleted. The screen must render it once. */
    deleteDialog: (
      <ConfirmModal
        isOpen={toDelete !== null}
        title={`Delete ${toDelete?.name}?`}
        message="The TVs keep whatever they're showing. Only this scene is removed."
        confirmLabel="Delete"
        confirmVariant="danger"
        onConfirm={() => toDelete && void remove(toDelete)}
        onCancel={() => setToDelete(null)}
      />
    ),
  }
}

export type SceneActions = ReturnType<typeof useSceneActions>
