import { useMemo } from 'react'
import { useNavigate, useParams } from 'react-router'
import { Ellipsis, LayoutDashboard, Pencil, Play, TriangleAlert } from 'lucide-react'
import type { Scene, SceneItem } from '../../shared/bridge/scenesAndWalls'
import { Button } from '../parts/Button'
import { EmptyState } from '../parts/EmptyState'
import { IconButton } from '../parts/IconButton'
import { Picture } from '../parts/Picture'
import { Screen } from '../parts/Screen'
import { tooltipAttributes } from '../parts/TooltipLayer'
import { tvOrientationOr } from '../tv/tvOrientation'
import { useTvLiveStates, type TvLiveState } from '../tv/connection/useTvLiveStates'
import { TvLabel } from '../tv/TvLabel'
import { WallIcon } from '../parts/WallIcon'
import { LargeSceneDrawing, NoPreview } from './drawing/LargeSceneDrawing'
import { sceneLook } from './sceneLook'
import { SceneNameEditor } from './SceneNameEditor'
import { tvNameInScene, noSourceText, scenePath, sceneThumbUrl } from './sceneItems'
import { countTvsShowing, isTvShowing, sceneTvStatusLabel, type TvProgress } from './sceneTvStatus'
import { SceneStatusBadge } from './ScenesScreen'
import { sceneMenuWithout, useSceneActions } from './useSceneActions'
import { useScenes } from './useScenes'
import cards from './SceneCard.module.css'
import styles from './Scenes.module.css'

/** A large drawing of one scene, with the current state of each TV. */
export function SceneDetail() {
  const { sceneId } = useParams()
  const [scenes, setScenes, reload] = useScenes()
  const navigate = useNavigate()
  const actions = useSceneActions({
    setScenes,
    reload,
    onDelete: () => void navigate('/scenes', { replace: true }),
  })
  const scene = scenes?.find(({ id }) => id === sceneId)
  return (
    <>
      {scene ? <OneScene scene={scene} actions={actions} /> : scenes && <SceneGone />}
      {actions.deleteDialog}
    </>
  )
}

export function SceneGone() {
  const navigate = useNavigate()
  return (
    <EmptyState
      icon={<LayoutDashboard />}
      title="That Scene Is Gone"
      action={<Button onClick={() => void navigate('/scenes')}>Back to Scenes</Button>}
    />
  )
}

const menu = sceneMenuWithout('open', 'show', 'edit')

function OneScene({ scene, actions }: { scene: Scene; actions: ReturnType<typeof useSceneActions> }) {
  const { name, items } = scene
  const { tvsByKey, showing } = actions
  const live = useTvLiveStates()
  const navigate = useNavigate()
  const progress = showing?.sceneId === scene.id ? showing.byTv : null
  const count = countTvsShowing(items, live)
  const tvs = useMemo(
    () =>
      items.map((item) => ({ ...item, orientation: tvOrientationOr(tvsByKey.get(item.tvKey), 'landscape') })),
    [items, tvsByKey],
  )
  return (
    <Screen
      className={styles.whole}
      title={
        <SceneNameEditor
          name={name}
          emoji={sceneLook(scene).emoji}
          renameRequest={actions.renameRequestFor(scene)}
          onRename={(name) => void actions.rename(scene, name)}
        />
      }
      subtitle={<SceneStatusBadge scene={scene} showing={count} isBeingShown={progress !== null} />}
      actions={
        <>
          <IconButton
            label="Rename, duplicate or delete"
            aria-label="More"
            icon={<Ellipsis />}
            onClick={(event) => void actions.openMenu(event, scene, menu)}
          />
          <Button icon={<Pencil />} onClick={() => void navigate(`${scenePath(scene)}/edit`)}>
            Edit
          </Button>
          <Button
            variant="primary"
            icon={<Play />}
            busy={progress !== null}
            onClick={() => void actions.show(scene)}
          >
            {progress ? 'Showing…' : count > 0 && count === items.length ? 'Show again' : 'Show on TVs'}
          </Button>
        </>
      }
    >
      <LargeSceneDrawing
        tvs={tvs}
        wallLabel={(wall) => (
          <>
            <WallIcon panels={wall.panels} /> <span>{wall.name}</span>
          </>
        )}
        tvLabel={(item) => (
          <TvLabel
            name={tvNameInScene(item, tvsByKey)}
            orientation={item.orientation}
            live={live[item.tvKey]}
            notes={[sceneTvStatusLabel(item, live[item.tvKey], progress?.[item.tvKey])]}
          />
        )}
        screen={(item) => (
          <TvScreenInDetail item={item} live={live[item.tvKey]} progress={progress?.[item.tvKey]} />
        )}
      />
    </Screen>
  )
}

interface TvScreenInDetailProps {
  item: SceneItem
  live: TvLiveState | undefined
  progress: TvProgress | undefined
}

function TvScreenInDetail({ item, live, progress }: TvScreenInDetailProps) {
  const isAway = live?.state !== 'authorized' || (item.contentId !== null && !isTvShowing(item, live))
  const picture = sceneThumbUrl(item)
  return (
    <div
      className={styles.screen}
      data-progress={progress?.status}
      data-away={(isAway && !progress) || undefined}
    >
      {picture ? <Picture src={picture} alt="" /> : <NoPreview />}
      {!item.source && (
        <span className={cards.warning} {...tooltipAttributes(noSourceText)}>
          <TriangleAlert role="img" aria-label={noSourceText} />
        </span>
      )}
    </div>
  )
}
