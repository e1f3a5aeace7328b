import { useMemo, useState } from 'react'
import toast from 'react-hot-toast'
import { useNavigate, useParams } from 'react-router'
import { ChevronDown } from 'lucide-react'
import type { Scene } from '../../../shared/bridge/scenesAndWalls'
import type { Wall } from '../../../shared/bridge/settings'
import type { TvKey } from '../../../shared/tvKeys'
import { hostBridge } from '../../bridge'
import { Button } from '../../parts/Button'
import { InfoMark } from '../../parts/InfoMark'
import { onEnter } from '../../parts/onEnter'
import { Screen } from '../../parts/Screen'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { useTvLiveStates } from '../../tv/connection/useTvLiveStates'
import { TvLabel } from '../../tv/TvLabel'
import { WallIcon } from '../../parts/WallIcon'
import { usePrepareGoIfStillHere } from '../../window/history/navigation'
import { useOrientationPolling } from '../../tv/useOrientationPolling'
import { useStoreState } from '../../appStore'
import { LargeSceneDrawing } from '../drawing/LargeSceneDrawing'
import { SceneGone } from '../SceneDetail'
import { sceneLookFromName } from '../sceneLook'
import { toUserMessage } from '../../window/toUserMessage'
import { scenePath } from '../sceneItems'
import { useScenes } from '../useScenes'
import { askForWallArtSource } from './askForWallArtSource'
import { ComposerTvTile } from './ComposerTvTile'
import {
  composerTvs,
  buildSceneSaveRequest,
  sceneSlotStatusLabel,
  slotOfShownPiece,
  type ComposerTv,
  type SceneSlot,
} from './sceneForm'
import { EmojiAndColorButton } from './EmojiAndColorButton'
import { useSceneArtDialogs } from './useSceneArtDialogs'
import { useSceneForm } from './useSceneForm'
import title from '../../parts/Title.module.css'
import styles from './SceneComposer.module.css'

/** The screen on which the user creates or edits a scene. The form starts anew when another scene is opened. */
export function SceneComposer() {
  const { sceneId } = useParams()
  const [scenes] = useScenes()
  const edited = scenes?.find(({ id }) => id === sceneId)
  if (sceneId && !edited) return scenes && <SceneGone />
  return <Composer key={sceneId ?? 'new'} sceneId={sceneId} edited={edited} scenes={scenes ?? []} />
}

interface ComposerProps {
  sceneId: string | undefined
  edited: Scene | undefined
  scenes: readonly Scene[]
}

const noLook = { emoji: null, color: null }

function Composer({ sceneId, edited, scenes }: ComposerProps) {
  const saved = useStoreState((state) => state.tvManagement.selectedTVs)
  const live = useTvLiveStates()
  const navigate = useNavigate()
  const goIfStillHere = usePrepareGoIfStillHere()
  const { form, setForm, setSlots, removeSlot, finish } = useSceneForm(edited)
  const { name, look, slots } = form
  const [isSaving, setSaving] = useState(false)

  const tvs = useMemo(() => composerTvs(saved, slots), [saved, slots])
  useOrientationPolling(tvs.filter(({ removed }) => !removed).map(({ tvKey }) => tvKey))
  const count = tvs.filter(({ tvKey }) => slots.has(tvKey)).length
  const suggested = sceneLookFromName(name)
  const { chooseArt, frameArt, dialogs } = useSceneArtDialogs(tvs, live, setSlots)

  /** Puts what these TVs show now into the scene, and replaces art that was chosen for them. */
  const addWithShownPieces = (tvKeys: readonly TvKey[], tvsInMessage: string) => {
    const shown = tvKeys.flatMap((tvKey): [TvKey, SceneSlot][] => {
      const slot = slotOfShownPiece(live[tvKey])
      return slot ? [[tvKey, slot]] : []
    })
    if (shown.length > 0) setSlots(shown)
    else toast.error(`None of ${tvsInMessage} said what they're showing. Check they're connected.`)
  }
  const addAll = () => {
    const current = tvs.filter(({ removed }) => !removed).map(({ tvKey }) => tvKey)
    addWithShownPieces(current, 'your TVs')
  }
  const fillWall = async (wall: Wall) => {
    const tvKeys = wall.panels.map(({ tvKey }) => tvKey)
    const others = scenes.filter((scene) => scene.wallId === wall.id && scene.id !== sceneId)
    const chosen = await askForWallArtSource(others)
    if (chosen === 'shown now') addWithShownPieces(tvKeys, `the TVs on ${wall.name}`)
    else if (chosen) {
      const items = chosen.items.filter(({ tvKey }) => tvKeys.includes(tvKey))
      setSlots(items.map((item) => [item.tvKey, { kind: 'saved', item }]))
    }
  }

  /**
   * Handles a click on a TV. Adds what the TV shows now to the scene. If this isn't known, or if the scene already has
   * art for the TV, lets the user choose art.
   */
  const press = ({ tvKey, removed }: ComposerTv) => {
    if (removed) return
    const shown = slots.has(tvKey) ? null : slotOfShownPiece(live[tvKey])
    if (shown) setSlots([[tvKey, shown]])
    else chooseArt(tvKey)
  }

  const save = async () => {
    if (isSaving || count === 0) return
    setSaving(true)
    const go = goIfStillHere()
    try {
      const request = buildSceneSaveRequest({ id: sceneId ?? null, name, ...look, slots }, tvs)
      const scene = await hostBridge.scenes.save(request)
      finish()
      toast.success(sceneId ? `Saved ${scene.name}` : `Made ${scene.name}. Click it to show it.`)
      // A new scene replaces its form in the history. Otherwise, "Go back" would open an empty form.
      go(scenePath(scene), sceneId ? {} : { replace: true })
    } catch (error) {
      toast.error(toUserMessage(error, "Couldn't save the scene"))
    }
    setSaving(false)
  }

  const total = count === 1 ? '1 TV' : `${count} TVs`
  const saveLabel = sceneId ? (isSaving ? 'Saving…' : 'Save') : isSaving ? 'Creating…' : 'Create'
  return (
    <Screen
      className={styles.composer}
      leading={
        <EmojiAndColorButton
          emoji={look.emoji ?? suggested.emoji}
          color={look.color ?? suggested.color}
          picked={Boolean(look.emoji || look.color)}
          onChange={(change) => setForm((form) => ({ ...form, look: { ...form.look, ...change } }))}
          onReset={() => setForm((form) => ({ ...form, look: noLook }))}
        />
      }
      title={
        <span className={styles.title}>
          <SceneNameField
            isNew={!sceneId}
            name={name}
            onChange={(name) => setForm((form) => ({ ...form, name }))}
          />
          <InfoMark
            label="How scenes are made"
            text="Click a TV to add it to the scene, then choose the art it will show."
          />
        </span>
      }
      actions={
        <>
          <Button
            variant="quiet"
            onClick={addAll}
            {...tooltipAttributes("Add every connected TV with what it's showing now")}
          >
            Add all TVs
          </Button>
          <Button
            onClick={() => {
              finish()
              void navigate(sceneId ? scenePath({ id: sceneId }) : '/scenes')
            }}
          >
            Cancel
          </Button>
          <Button variant="primary" busy={isSaving} disabled={count === 0} onClick={() => void save()}>
            {saveLabel}
            {count > 0 && ` · ${total}`}
          </Button>
        </>
      }
    >
      <LargeSceneDrawing
        tvs={tvs}
        wallLabel={(wall) => (
          <button
            type="button"
            className={styles.wall}
            onClick={() => void fillWall(wall)}
            {...tooltipAttributes(`Fill ${wall.name} at once`)}
          >
            <WallIcon panels={wall.panels} /> <span>{wall.name}</span> <ChevronDown aria-hidden />
          </button>
        )}
        tvLabel={(tv) => {
          const slot = slots.get(tv.tvKey)
          const isConnected = live[tv.tvKey]?.state === 'authorized'
          const absent = tv.removed ? 'Removed' : isConnected ? 'Not in scene' : 'Offline'
          return (
            <TvLabel
              name={tv.name}
              orientation={tv.orientation}
              live={live[tv.tvKey]}
              notes={[slot ? sceneSlotStatusLabel(slot) : absent]}
              isFaint={!slot}
            />
          )
        }}
        screen={(tv) => (
          <ComposerTvTile
            tv={tv}
            slot={slots.get(tv.tvKey)}
            live={live[tv.tvKey]}
            onPress={() => press(tv)}
            onAdjust={(image, adjustment) => frameArt({ tvKey: tv.tvKey, image, adjustment })}
            onLeaveOut={() => removeSlot(tv.tvKey)}
          />
        )}
      />
      {dialogs}
    </Screen>
  )
}

interface SceneNameFieldProps {
  isNew: boolean
  name: string
  onChange(name: string): void
}

const SceneNameField = ({ isNew, name, onChange }: SceneNameFieldProps) => (
  <input
    className={title.field}
    aria-label="Scene name"
    placeholder={isNew ? 'Name this scene' : 'Scene name'}
    maxLength={120}
    autoFocus={isNew}
    value={name}
    onChange={({ target }) => onChange(target.value)}
    onKeyDown={onEnter(() => (document.activeElement as HTMLElement).blur())}
  />
)
