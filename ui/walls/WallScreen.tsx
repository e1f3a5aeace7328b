import { useCallback, useEffect, useMemo, useState } from 'react'
import { useLocation, useNavigate, useParams } from 'react-router'
import { Bookmark, History, LayoutGrid } from 'lucide-react'
import type { Artwork } from '../../shared/artwork'
import type { Wall } from '../../shared/bridge/settings'
import type { TvKey } from '../../shared/tvKeys'
import { Button } from '../parts/Button'
import { Screen } from '../parts/Screen'
import { Tag } from '../parts/Tag'
import { useStableCallbacks } from '../parts/hooks/useStableCallbacks'
import { tooltipAttributes } from '../parts/TooltipLayer'
import { useStoreState } from '../appStore'
import { tvsByKey, wallTvLabel } from '../window/savedTvs'
import { ArtPanel } from './art/tray/ArtPanel'
import { useWallTray } from './art/tray/wallTray'
import { useWallDrag } from './art/useWallDrag'
import { useWallSend } from './art/useWallSend'
import { isArtChosenPerTv } from './art/wallArt'
import { sendButtonLabel } from './art/wallSend'
import { EditWall } from './editing/EditWall'
import { useEditableWall, type EditableWall } from './editing/useEditableWall'
import { WallWithArt } from './WallWithArt'
import { WallLoadingOrMissing } from './WallLoadingOrMissing'
import { saveWallAsScene } from './saved/saveWallAsScene'
import { textsOfSaveDialog } from './saved/textsOfSaveDialog'
import { SaveNameDialog } from './saved/SaveNameDialog'
import { useScenesAndRecentSends, type ScenesAndRecentSends } from './saved/useScenesAndRecentSends'
import { useOrientationPolling } from '../tv/useOrientationPolling'
import { useConnectTvsOfOpenWall } from './useConnectTvsOfOpenWall'
import { WallIcon } from '../parts/WallIcon'
import { WallNameEditor } from './WallNameEditor'
import { wallPath } from './wallPath'
import styles from './WallScreen.module.css'

/**
 * Shows the wall in the window's address. Creates a new screen for each wall, so that no state of the previous wall's
 * screen is left.
 */
export function WallScreen() {
  const { wallId = '' } = useParams()
  const isEditing = useLocation().pathname.endsWith('/edit')
  return <OneWall key={wallId} wallId={wallId} isEditing={isEditing} />
}

function OneWall({ wallId, isEditing }: { wallId: string; isEditing: boolean }) {
  const edits = useEditableWall(wallId)
  const { wall } = edits
  useConnectTvsOfOpenWall(wall?.panels)
  useOrientationPolling(wall?.panels.map(({ tvKey }) => tvKey) ?? [])
  if (!wall) return <WallLoadingOrMissing />
  return isEditing ? <EditWall wall={wall} edits={edits} /> : <ShowWall wall={wall} edits={edits} />
}

/** If the previous screen has passed art in the navigation state, puts that art into the tray. */
function useArrivingArt(stage: (artworks: readonly Artwork[]) => Promise<void>) {
  const { pathname, state } = useLocation() as {
    pathname: string
    state: { sendImages?: Artwork[]; sendImage?: Artwork } | null
  }
  const navigate = useNavigate()
  useEffect(() => {
    const arrived = state?.sendImages ?? (state?.sendImage ? [state.sendImage] : [])
    if (arrived.length === 0) return
    // Removes the art from the history entry, so that going back to this screen doesn't add it again.
    void navigate(pathname, { replace: true, state: null })
    void stage(arrived)
  }, [state, stage, navigate, pathname])
}

interface WallProps {
  wall: Wall
  edits: EditableWall
}

function ShowWall({ wall, edits }: WallProps) {
  const saved = useStoreState((state) => state.tvManagement.selectedTVs)
  const tvs = useMemo(() => tvsByKey(saved), [saved])
  // The wall without the TVs that the user has removed from Orvella. They stay in the drawing until the user takes them
  // off the wall, but get no art.
  const wallForArt = useMemo(
    () => ({ ...wall, panels: wall.panels.filter(({ tvKey }) => tvs.has(tvKey)) }),
    [wall, tvs],
  )
  const openArt = useWallTray(wallForArt)
  const { art, change, preparing } = openArt
  const nameOf = useCallback((tvKey: TvKey) => wallTvLabel(tvs.get(tvKey)), [tvs])
  const { statuses, send } = useWallSend(wallForArt, openArt, nameOf)
  useArrivingArt(openArt.stage)
  const navigate = useNavigate()
  const { state } = useLocation() as { state: { renameWall?: number } | null }
  const dragging = useWallDrag(change)
  const { onSend } = useStableCallbacks({ onSend: () => void send() })
  const edit = () => void navigate(`${wallPath(wall)}/edit`)
  const [history] = useScenesAndRecentSends(wall.id)

  const hasArt = art.staged.length > 0 || preparing.length > 0
  const isSending = wallForArt.panels.some(({ tvKey }) => statuses[tvKey]?.status === 'sending')
  // While new pictures are loaded, the wall still shows the earlier ones. The user could send these by mistake.
  const canSend = !isSending && preparing.length === 0 && (!isArtChosenPerTv(art) || art.queues.size > 0)
  return (
    <Screen
      className={styles.screen}
      leading={<WallIcon panels={wall.panels} className={styles.icon} />}
      title={
        <WallNameEditor
          name={wall.name}
          renameRequestedAt={state?.renameWall}
          onRename={(name) => edits.change((wall) => ({ ...wall, name }))}
        />
      }
      actions={
        <>
          <SavedButtons wall={wallForArt} history={history} />
          <Button icon={<LayoutGrid />} onClick={edit}>
            Edit wall
          </Button>
        </>
      }
    >
      <div className={styles.showing}>
        {hasArt && wallForArt.panels.length > 0 && (
          <ArtPanel
            staged={art.staged}
            arrangement={art.arrangement}
            picked={art.picked}
            queues={art.queues}
            preparing={preparing}
            hasSeveralTvs={wallForArt.panels.length > 1}
            sendLabel={sendButtonLabel(art)}
            canSend={canSend}
            change={change}
            drag={dragging.drag}
            nameOf={nameOf}
            onSend={onSend}
          />
        )}
        <WallWithArt
          wall={wall}
          artPanels={wallForArt.panels}
          tvs={tvs}
          art={art}
          change={change}
          dragging={dragging}
          statuses={statuses}
          isNew={history?.length === 0 && !hasArt}
          onSetUp={edit}
        />
      </div>
    </Screen>
  )
}

/** Buttons to save what the wall shows now, and to open the list of its scenes and recent sends. */
function SavedButtons({ wall, history }: { wall: Wall; history: ScenesAndRecentSends }) {
  const [isNaming, setNaming] = useState(false)
  const [isSaving, setSaving] = useState(false)
  const navigate = useNavigate()
  const scenes = history?.filter(({ saved }) => saved).length ?? 0

  const save = async (name: string) => {
    setSaving(true)
    const scene = await saveWallAsScene(wall.id, name)
    setSaving(false)
    if (scene) setNaming(false)
  }
  return (
    <>
      {wall.panels.length > 0 && (
        <Button
          icon={<Bookmark />}
          onClick={() => setNaming(true)}
          {...tooltipAttributes('Keep what the TVs show now, to put back in one click')}
        >
          Save
        </Button>
      )}
      {Boolean(history?.length) && (
        <Button
          icon={<History />}
          onClick={() => void navigate(`${wallPath(wall)}/saved`)}
          {...tooltipAttributes("This wall's scenes and recent sends, ready to put back")}
        >
          Saved {scenes > 0 && <Tag>{scenes}</Tag>}
        </Button>
      )}
      <SaveNameDialog
        isOpen={isNaming}
        {...textsOfSaveDialog(wall)}
        busy={isSaving}
        onConfirm={(name) => void save(name)}
        onCancel={() => setNaming(false)}
      />
    </>
  )
}
