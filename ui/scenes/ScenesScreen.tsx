import { useNavigate } from 'react-router'
import { Check, LayoutDashboard, Maximize2, Pencil, Play, Plus, Trash2 } from 'lucide-react'
import type { Scene } from '../../shared/bridge/scenesAndWalls'
import { Button } from '../parts/Button'
import { EmptyState } from '../parts/EmptyState'
import { IconButton } from '../parts/IconButton'
import { InfoMark } from '../parts/InfoMark'
import { Screen } from '../parts/Screen'
import { Tag } from '../parts/Tag'
import { tooltipAttributes } from '../parts/TooltipLayer'
import { useTvLiveStates, type TvLiveStates } from '../tv/connection/useTvLiveStates'
import { NoScenesDrawing } from './drawing/NoScenesDrawing'
import { SmallSceneDrawing } from './drawing/SmallSceneDrawing'
import { sceneLook } from './sceneLook'
import { SceneNameEditor } from './SceneNameEditor'
import { countTvsShowing } from './sceneTvStatus'
import { useSceneActions, type SceneActions } from './useSceneActions'
import { useScenes } from './useScenes'
import { systemWords } from '../../shared/systemWords'
import cards from './SceneCard.module.css'
import styles from './Scenes.module.css'

/** All scenes, each with a small drawing of its TVs. A click shows the scene on the TVs. */
export function ScenesScreen() {
  const [scenes, setScenes, reload] = useScenes()
  const live = useTvLiveStates()
  const actions = useSceneActions({ setScenes, reload })
  const navigate = useNavigate()
  const create = () => void navigate('/scenes/new')
  return (
    <Screen
      leading={<LayoutDashboard className={styles.icon} aria-hidden />}
      title={
        <>
          Scenes
          <InfoMark
            label="About scenes"
            text="A scene puts a set of art on your TVs at once, wherever they hang. Click one to show it. If a TV has deleted its piece since, it's sent again."
          />
        </>
      }
      actions={
        <Button
          variant="primary"
          icon={<Plus />}
          onClick={create}
          {...tooltipAttributes('Choose a piece for each TV')}
        >
          New scene
        </Button>
      }
    >
      {scenes?.length === 0 ? (
        <EmptyState
          icon={<NoScenesDrawing />}
          title="No Scenes Yet"
          action={
            <Button variant="primary" onClick={create}>
              New Scene
            </Button>
          }
        >
          A scene puts a set of art on your TVs at once, wherever they hang: for a season, a holiday or an
          evening. Choose a piece for each TV, from its library, your collections or your{' '}
          {systemWords.computer}.
        </EmptyState>
      ) : (
        <ul className={styles.grid}>
          {scenes?.map((scene) => (
            <SceneCard key={scene.id} scene={scene} live={live} actions={actions} />
          ))}
        </ul>
      )}
      {actions.deleteDialog}
    </Screen>
  )
}

function SceneCard({ scene, live, actions }: { scene: Scene; live: TvLiveStates; actions: SceneActions }) {
  const { name, items } = scene
  const { showing, show, runAction } = actions
  const progress = showing?.sceneId === scene.id ? showing.byTv : null
  const count = countTvsShowing(items, live)
  const isUp = items.length > 0 && count === items.length
  const act = (id: string) => () => runAction(scene, id)
  return (
    <li
      className={cards.card}
      data-on={isUp || undefined}
      data-busy={progress ? '' : undefined}
      onContextMenu={(event) => void actions.openMenu(event, scene)}
    >
      <button
        type="button"
        aria-label={`Show ${name}`}
        className={cards.cover}
        onClick={() => void show(scene)}
      />
      <SmallSceneDrawing
        scene={scene}
        tvsByKey={actions.tvsByKey}
        progress={progress}
        live={count > 0 && !isUp && !progress ? live : null}
      >
        {!progress && (
          <button
            type="button"
            aria-label={`Show ${name} on your TVs`}
            className={cards.play}
            onClick={() => void show(scene)}
            {...tooltipAttributes(isUp ? 'Show again' : 'Show on TVs')}
          >
            <Play />
          </button>
        )}
      </SmallSceneDrawing>
      <footer className={cards.footer}>
        <SceneNameEditor
          name={name}
          emoji={sceneLook(scene).emoji}
          renameRequest={actions.renameRequestFor(scene)}
          onRename={(name) => void actions.rename(scene, name)}
        />
        <SceneStatusBadge scene={scene} showing={count} isBeingShown={progress !== null} />
        <span className={cards.actions}>
          <IconButton
            small
            label="Open scene"
            aria-label={`Open ${name}`}
            icon={<Maximize2 />}
            onClick={act('open')}
          />
          <IconButton
            small
            label="Edit scene"
            aria-label={`Edit ${name}`}
            icon={<Pencil />}
            onClick={act('edit')}
          />
          <IconButton
            small
            label="Delete scene"
            aria-label={`Delete ${name}`}
            icon={<Trash2 />}
            onClick={act('delete')}
          />
        </span>
      </footer>
    </li>
  )
}

interface SceneStatusBadgeProps {
  scene: Scene
  /** The number of TVs that show the scene at the moment. */
  showing: number
  isBeingShown: boolean
}

export function SceneStatusBadge({ scene: { items }, showing, isBeingShown }: SceneStatusBadgeProps) {
  const total = items.length
  if (isBeingShown) return <Tag tone="pending">Showing…</Tag>
  if (total > 0 && showing === total) {
    return (
      <Tag tone="success">
        <Check aria-hidden className={cards.check} /> Showing now
      </Tag>
    )
  }
  if (showing > 0) {
    return (
      <Tag>
        {showing} of {total} showing
      </Tag>
    )
  }
  return <Tag>{total === 1 ? '1 TV' : `${total} TVs`}</Tag>
}
