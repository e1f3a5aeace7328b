import { useState } from 'react'
import { useNavigate } from 'react-router'
import { Check, Trash2 } from 'lucide-react'
import type { SceneOrRecentSend } from '../../../shared/bridge/scenesAndWalls'
import type { Wall } from '../../../shared/bridge/settings'
import type { TvKey } from '../../../shared/tvKeys'
import { movePanel } from '../../../shared/walls/movePanel'
import { useStoreActions, useStoreState } from '../../appStore'
import { Button } from '../../parts/Button'
import { ConfirmModal } from '../../parts/ConfirmModal'
import { IconButton } from '../../parts/IconButton'
import { onEnter } from '../../parts/onEnter'
import { Screen } from '../../parts/Screen'
import { WallIcon } from '../../parts/WallIcon'
import { useScenesAndRecentSends } from '../saved/useScenesAndRecentSends'
import { wallPath } from '../wallPath'
import { ArrangeTvs } from './ArrangeTvs'
import type { EditableWall } from './useEditableWall'
import { WallInspector } from './WallInspector'
import title from '../../parts/Title.module.css'
import styles from '../WallScreen.module.css'

/** A wall while the user edits it: its TVs can be moved, and the panel beside them has its settings. */
export function EditWall({ wall, edits }: { wall: Wall; edits: EditableWall }) {
  const [selected, select] = useState<TvKey | null>(null)
  const [isDeleting, setDeleting] = useState(false)
  const [scenes] = useScenesAndRecentSends(wall.id)
  const walls = useStoreState((state) => state.walls.items)
  const saveAll = useStoreActions((actions) => actions.walls.save)
  const navigate = useNavigate()

  const deleteWall = () => {
    void navigate('/')
    void saveAll(walls.filter(({ id }) => id !== wall.id))
  }
  return (
    <Screen
      className={styles.screen}
      leading={<WallIcon panels={wall.panels} className={styles.icon} />}
      title={
        <input
          aria-label="Wall name"
          className={title.field}
          value={wall.name}
          onChange={(event) => edits.typeName(event.target.value)}
          onBlur={edits.saveName}
          onKeyDown={onEnter(() => (document.activeElement as HTMLElement).blur())}
        />
      }
      actions={
        <>
          <IconButton
            label="Delete wall"
            aria-label={`Delete ${wall.name}`}
            icon={<Trash2 />}
            onClick={() => setDeleting(true)}
          />
          <Button variant="primary" icon={<Check />} onClick={() => void navigate(wallPath(wall))}>
            Done
          </Button>
        </>
      }
    >
      <div className={styles.editing}>
        <ArrangeTvs
          wall={wall}
          isChangingGap={edits.isChangingGap}
          selected={selected}
          onSelect={select}
          onMove={(moved) => edits.change((wall) => ({ ...wall, panels: movePanel(wall.panels, moved) }))}
        />
        <WallInspector wall={wall} edits={edits} selected={selected} onSelect={select} />
      </div>
      <ConfirmModal
        isOpen={isDeleting}
        title={`Delete ${wall.name}?`}
        message={`The TVs and their art stay as they are. ${deletionMessage(scenes)}`}
        confirmLabel="Delete"
        confirmVariant="danger"
        onConfirm={deleteWall}
        onCancel={() => setDeleting(false)}
      />
    </Screen>
  )
}

/** Returns the sentence that tells the user what is deleted together with a wall. */
function deletionMessage(history: readonly SceneOrRecentSend[] | null): string {
  const count = history?.filter((entry) => entry.saved && entry.goesWithWall).length ?? 0
  if (count === 0) return 'Only this arrangement is removed.'
  return `This arrangement and its ${count === 1 ? 'scene' : `${count} scenes`} are removed.`
}
