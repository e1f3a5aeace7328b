import { useState } from 'react'
import toast from 'react-hot-toast'
import { useNavigate, useParams } from 'react-router'
import { Bookmark } from 'lucide-react'
import type { SceneOrRecentSend } from '../../../shared/bridge/scenesAndWalls'
import type { Wall } from '../../../shared/bridge/settings'
import { hostBridge } from '../../bridge'
import { Button } from '../../parts/Button'
import { ConfirmModal } from '../../parts/ConfirmModal'
import { Screen } from '../../parts/Screen'
import { tooltipAttributes, nameTooltipAttributes } from '../../parts/TooltipLayer'
import { toUserMessage } from '../../window/toUserMessage'
import { useStoreState } from '../../appStore'
import { WallIcon } from '../../parts/WallIcon'
import { WallLoadingOrMissing } from '../WallLoadingOrMissing'
import { wallPath } from '../wallPath'
import { saveWallAsScene } from './saveWallAsScene'
import { textsOfSaveDialog } from './textsOfSaveDialog'
import { SaveNameDialog } from './SaveNameDialog'
import { HistoryCard } from './HistoryCard'
import { useWallHistoryActions } from './useWallHistoryActions'
import styles from './WallSaved.module.css'

/** Lists a wall's scenes and recent sends. A click shows one of them on the TVs again. */
export function WallSavedScreen() {
  const { wallId } = useParams()
  const wall = useStoreState((state) => state.walls.items.find(({ id }) => id === wallId))
  return wall ? <SavedOnWall key={wall.id} wall={wall} /> : <WallLoadingOrMissing />
}

/** The scene or recent send that is being named. "current" stands for what the wall shows now. */
type Naming = SceneOrRecentSend | 'current'

function SavedOnWall({ wall }: { wall: Wall }) {
  const { history, reload, beingShown, show, rename, remove } = useWallHistoryActions(wall.id)
  const navigate = useNavigate()
  const [naming, setNaming] = useState<Naming | null>(null)
  const [isSaving, setSaving] = useState(false)
  const [toDelete, setToDelete] = useState<SceneOrRecentSend | null>(null)

  const save = async (name: string) => {
    setSaving(true)
    try {
      if (naming === 'current') {
        if (!(await saveWallAsScene(wall.id, name))) return setSaving(false)
      } else if (naming) {
        await hostBridge.walls.keepSetup(naming.id, name)
        toast.success(`Saved ${name || naming.name}`)
      }
      setNaming(null)
      await reload()
    } catch (error) {
      toast.error(toUserMessage(error, "Couldn't save it"))
    }
    setSaving(false)
  }

  const card = (entry: SceneOrRecentSend) => (
    <HistoryCard
      key={entry.id}
      wall={wall}
      entry={entry}
      isBeingShown={beingShown === entry.id}
      onShow={() => void show(entry)}
      onRename={(name) => void rename(entry, name)}
      onKeep={() => setNaming(entry)}
      onDelete={() => setToDelete(entry)}
    />
  )
  const scenes = history?.filter(({ saved }) => saved) ?? []
  const recent = history?.filter(({ saved }) => !saved) ?? []
  const kept = naming === 'current' ? null : naming
  return (
    <Screen
      leading={<WallIcon panels={wall.panels} className={styles.icon} />}
      title={
        <span className={styles.title}>
          <span className={styles.name} {...nameTooltipAttributes(wall.name)}>
            {wall.name}
          </span>
          <span className={styles.crumb}>Saved</span>
        </span>
      }
      subtitle="Click one to put it back on the wall. The TVs already have the art, so nothing is sent again."
      actions={
        <>
          <Button
            icon={<Bookmark />}
            onClick={() => setNaming('current')}
            {...tooltipAttributes('Keep what the TVs show now, to put back in one click')}
          >
            Save
          </Button>
          <Button onClick={() => void navigate(wallPath(wall))}>Back to wall</Button>
        </>
      }
    >
      <h2 className={styles.heading}>Scenes</h2>
      {scenes.length > 0 ? (
        <ul className={styles.grid}>{scenes.map(card)}</ul>
      ) : (
        history && (
          <p className={styles.none}>
            <Bookmark aria-hidden />
            <span>
              No scenes yet. Use <b>Save</b> to keep what the TVs show now, or the bookmark on a recent send
              below. They&apos;re on the Scenes page too.
            </span>
          </p>
        )
      )}
      <h2 className={styles.heading}>Recent</h2>
      {recent.length > 0 ? (
        <ul className={styles.grid}>{recent.map(card)}</ul>
      ) : (
        history && <p className={styles.none}>Every send to {wall.name} shows up here.</p>
      )}

      <SaveNameDialog
        isOpen={naming !== null}
        {...(kept
          ? {
              title: 'Save as a scene',
              message: `It becomes one of ${wall.name}'s scenes, also on the Scenes page, and stays until you remove it.`,
              initialName: kept.name,
            }
          : textsOfSaveDialog(wall))}
        busy={isSaving}
        onConfirm={(name) => void save(name)}
        onCancel={() => setNaming(null)}
      />
      <ConfirmModal
        isOpen={toDelete !== null}
        title={`Delete ${toDelete?.name}?`}
        message={`The TVs keep whatever they're showing. Only this ${toDelete?.saved ? 'scene' : 'send'} is removed.`}
        confirmLabel="Delete"
        confirmVariant="danger"
        onConfirm={() => {
          setToDelete(null)
          if (toDelete) void remove(toDelete)
        }}
        onCancel={() => setToDelete(null)}
      />
    </Screen>
  )
}
