import { useRef, useState } from 'react'
import toast from 'react-hot-toast'
import { useNavigate, useParams } from 'react-router'
import { Bookmark, Check, Trash2 } from 'lucide-react'
import type { SceneOrRecentSend } from '../../../shared/bridge/scenesAndWalls'
import type { Wall } from '../../../shared/bridge/settings'
import { hostBridge } from '../../bridge'
import { Button } from '../../parts/Button'
import { ConfirmModal } from '../../parts/ConfirmModal'
import { IconButton } from '../../parts/IconButton'
import { Screen } from '../../parts/Screen'
import { Tag } from '../../parts/Tag'
import { tooltipAttributes, tooltipAttributesWithFullName } from '../../parts/TooltipLayer'
import { announceShowResults } from '../../scenes/announceShowResults'
import { sceneLook } from '../../scenes/sceneLook'
import { SceneNameEditor } from '../../scenes/SceneNameEditor'
import { hostErrorText } from '../../window/hostErrorText'
import { countTvsShowing } from '../../scenes/sceneTvStatus'
import { useTvLiveStates } from '../../tv/connection/useTvLiveStates'
import { useStoreState } from '../../appStore'
import { WallIcon } from '../../parts/WallIcon'
import { WallLoadingOrMissing } from '../WallLoadingOrMissing'
import { wallPath } from '../wallPath'
import { formatRelativeTime } from './formatRelativeTime'
import { saveWallAsScene } from './saveWallAsScene'
import { textsOfSaveDialog } from './textsOfSaveDialog'
import { SaveNameDialog } from './SaveNameDialog'
import { useScenesAndRecentSends } from './useScenesAndRecentSends'
import { WallPreview } from './WallPreview'
import { tvsByKey } from '../../window/savedTvs'
import { withPageKeptOpen } from '../../window/withPageKeptOpen'
import cards from '../../scenes/SceneCard.module.css'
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
  const [history, setHistory, reload] = useScenesAndRecentSends(wall.id)
  const saved = useStoreState((state) => state.tvManagement.selectedTVs)
  const navigate = useNavigate()
  const [shown, setShown] = useState<string | null>(null)
  const latest = useRef<string | null>(null)
  const [naming, setNaming] = useState<Naming | null>(null)
  const [isSaving, setSaving] = useState(false)
  const [toDelete, setToDelete] = useState<SceneOrRecentSend | null>(null)

  const show = async (entry: SceneOrRecentSend) => {
    if (latest.current === entry.id) return
    latest.current = entry.id
    setShown(entry.id)
    try {
      const results = await withPageKeptOpen(() => hostBridge.walls.showSetup(entry.id))
      announceShowResults({ name: entry.name, items: entry.tvs }, results, tvsByKey(saved), 'wall')
      await reload()
    } catch (error) {
      toast.error(hostErrorText(error, "Couldn't show that setup"))
    }
    if (latest.current !== entry.id) return
    latest.current = null
    setShown(null)
  }
  const rename = async ({ id }: SceneOrRecentSend, name: string) => {
    setHistory((all) => all?.map((one) => (one.id === id ? { ...one, name } : one)) ?? null)
    await hostBridge.walls.renameSetup(id, name).catch(reload)
  }
  const remove = async ({ id }: SceneOrRecentSend) => {
    setToDelete(null)
    setHistory((all) => all?.filter((one) => one.id !== id) ?? null)
    await hostBridge.walls.deleteSetup(id).catch(reload)
  }
  const save = async (name: string) => {
    setSaving(true)
    try {
      if (naming === 'current') await saveWallAsScene(wall.id, name)
      else if (naming) {
        await hostBridge.walls.keepSetup(naming.id, name)
        toast.success(`Saved ${name || naming.name}`)
      }
      setNaming(null)
      await reload()
    } catch (error) {
      toast.error(hostErrorText(error, "Couldn't save it"))
    }
    setSaving(false)
  }

  const card = (entry: SceneOrRecentSend) => (
    <HistoryCard
      key={entry.id}
      wall={wall}
      entry={entry}
      isBeingShown={shown === entry.id}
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
          <span className={styles.name} {...tooltipAttributesWithFullName(wall.name)}>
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
        onConfirm={() => toDelete && void remove(toDelete)}
        onCancel={() => setToDelete(null)}
      />
    </Screen>
  )
}

interface HistoryCardProps {
  wall: Wall
  entry: SceneOrRecentSend
  isBeingShown: boolean
  onShow(): void
  onRename(name: string): void
  onKeep(): void
  onDelete(): void
}

function HistoryCard({ wall, entry, isBeingShown, onShow, onRename, onKeep, onDelete }: HistoryCardProps) {
  const { name, tvs, saved, createdAt } = entry
  const live = useTvLiveStates()
  const isUp = tvs.length > 0 && countTvsShowing(tvs, live) === tvs.length
  return (
    <li className={cards.card} data-on={isUp || undefined} data-busy={isBeingShown || undefined}>
      <button type="button" aria-label={`Show ${name}`} className={cards.cover} onClick={onShow} />
      <WallPreview panels={wall.panels} entry={entry} />
      <footer className={cards.footer}>
        <SceneNameEditor
          name={name}
          emoji={saved && sceneLook(entry).emoji}
          label="Setup name"
          onRename={onRename}
          onClick={onShow}
        />
        {isBeingShown ? (
          <Tag tone="pending">Showing…</Tag>
        ) : isUp ? (
          <Tag tone="success">
            <Check aria-hidden className={cards.check} /> On the wall
          </Tag>
        ) : (
          <Tag>{formatRelativeTime(createdAt)}</Tag>
        )}
        <span className={cards.actions}>
          {!saved && (
            <IconButton small label="Save" aria-label={`Save ${name}`} icon={<Bookmark />} onClick={onKeep} />
          )}
          <IconButton
            small
            label="Delete"
            aria-label={`Delete ${name}`}
            icon={<Trash2 />}
            onClick={onDelete}
          />
        </span>
      </footer>
    </li>
  )
}
