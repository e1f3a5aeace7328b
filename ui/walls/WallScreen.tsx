import { useState } from 'react'
import { useLocation, useNavigate, useParams } from 'react-router'
import { Check, LayoutGrid, Trash2 } from 'lucide-react'
import type { Wall } from '../../shared/bridge/settings'
import type { PoolTvKey } from '../../shared/tvKeys'
import { Button } from '../parts/Button'
import { ConfirmModal } from '../parts/ConfirmModal'
import { EmptyState } from '../parts/EmptyState'
import { IconButton } from '../parts/IconButton'
import { onEnter } from '../parts/onEnter'
import { Screen } from '../parts/Screen'
import { useStoreActions, useStoreState } from '../window/store/appStore'
import { ArrangeTvs } from './editing/ArrangeTvs'
import { useWall, type OpenWall } from './editing/useWall'
import { WallInspector } from './editing/WallInspector'
import { HangingWall } from './HangingWall'
import { useRetryOfflineWalls } from './useRetryOfflineWalls'
import { WallIcon } from './WallIcon'
import { WallNameEditor } from './WallNameEditor'
import styles from './WallScreen.module.css'

/** Another wall gets another screen, so that nothing of one is left when the next one opens. */
export function WallScreen() {
  const { wallId = '' } = useParams()
  const isEditing = useLocation().pathname.endsWith('/edit')
  return <OneWall key={wallId} wallId={wallId} isEditing={isEditing} />
}

function OneWall({ wallId, isEditing }: { wallId: string; isEditing: boolean }) {
  const edits = useWall(wallId)
  const isLoaded = useStoreState((state) => state.walls.isLoaded)
  useRetryOfflineWalls()
  const { wall } = edits
  if (!wall) {
    return <EmptyState icon={<LayoutGrid />} title={isLoaded ? 'This wall no longer exists.' : 'Loading…'} />
  }
  return isEditing ? <EditWall wall={wall} edits={edits} /> : <ShowWall wall={wall} edits={edits} />
}

interface WallProps {
  wall: Wall
  edits: OpenWall
}

const pathOf = ({ id }: Wall) => `/walls/${encodeURIComponent(id)}`

function EditWall({ wall, edits }: WallProps) {
  const [selected, select] = useState<PoolTvKey | null>(null)
  const [isDeleting, setDeleting] = useState(false)
  const walls = useStoreState((state) => state.walls.items)
  const saveAll = useStoreActions((actions) => actions.walls.save)
  const navigate = useNavigate()

  const deleteWall = async () => {
    setDeleting(false)
    await saveAll(walls.filter(({ id }) => id !== wall.id))
    void navigate('/')
  }
  return (
    <Screen
      className={styles.screen}
      leading={<WallIcon panels={wall.panels} className={styles.icon} />}
      title={
        <input
          aria-label="Wall name"
          className={styles.field}
          value={wall.name}
          onChange={(event) => edits.typeName(event.target.value)}
          onBlur={edits.keepName}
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
          <Button variant="primary" icon={<Check />} onClick={() => void navigate(pathOf(wall))}>
            Done
          </Button>
        </>
      }
    >
      <div className={styles.editing}>
        <ArrangeTvs
          wall={wall}
          isSpacing={edits.isSpacing}
          selected={selected}
          onSelect={select}
          onMove={({ tvKey, x, y }) =>
            edits.change((wall) => ({
              ...wall,
              panels: wall.panels.map((panel) => (panel.tvKey === tvKey ? { ...panel, x, y } : panel)),
            }))
          }
        />
        <WallInspector wall={wall} edits={edits} selected={selected} onSelect={select} />
      </div>
      <ConfirmModal
        isOpen={isDeleting}
        title={`Delete ${wall.name}?`}
        message="The TVs and their art stay as they are. Only this arrangement is removed."
        confirmLabel="Delete"
        confirmVariant="danger"
        onConfirm={() => void deleteWall()}
        onCancel={() => setDeleting(false)}
      />
    </Screen>
  )
}

function ShowWall({ wall, edits }: WallProps) {
  const navigate = useNavigate()
  const { state } = useLocation() as { state: { renameWall?: unknown } | null }
  const edit = () => void navigate(`${pathOf(wall)}/edit`)
  return (
    <Screen
      className={styles.screen}
      leading={<WallIcon panels={wall.panels} className={styles.icon} />}
      title={
        <WallNameEditor
          name={wall.name}
          startEditing={state?.renameWall}
          onRename={(name) => edits.change((wall) => ({ ...wall, name }))}
        />
      }
      actions={
        <Button icon={<LayoutGrid />} onClick={edit}>
          Edit wall
        </Button>
      }
    >
      <HangingWall wall={wall} onSetUp={edit} />
    </Screen>
  )
}
