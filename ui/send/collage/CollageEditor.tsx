import { useEffect, useMemo } from 'react'
import { DndContext, DragOverlay } from '@dnd-kit/core'
import { useLocation } from 'react-router'
import { adaptCollageToOrientation, getCollageTemplate } from '../../../shared/collageLayouts'
import { adaptLinkedMatToOrientation } from '../../../shared/frameMatting'
import { AddToCollectionModal } from '../../collections/adding/AddToCollectionModal'
import { canUseCollections } from '../../collections/pickableCollections'
import { Button } from '../../parts/Button'
import { joinClassNames } from '../../parts/joinClassNames'
import { Picture } from '../../parts/Picture'
import { useStoreState } from '../../appStore'
import { tvNameOf } from '../../../shared/tvName'
import { findTvByKey, type WindowTv } from '../../window/savedTvs'
import { usePhotoDropTarget } from '../importing/dropping/currentPhotoDropTarget'
import { ZoomablePreview } from './ZoomablePreview'
import { hasSpreadPhoto } from './state/collage'
import { CollageCanvas } from './CollageCanvas'
import { CollageControls } from './CollageControls'
import { CollageCropModal } from './CollageCropModal'
import { collageThumbUrl } from './state/collagePictures'
import { CollageTray } from './CollageTray'
import { collageDuringDrag } from './state/collageDuringDrag'
import type { CollageEntryState } from './state/initialCollageEditorState'
import { useCollage } from './state/useCollage'
import { useCollageOrientation } from './state/useCollageOrientation'
import { useSendOrSaveCollage, type CollageTask } from './saving/useSendOrSaveCollage'
import { useSlotCropDialogState } from './useSlotCropDialogState'
import { centreOverlayOnPointer, usePhotoDragging } from './usePhotoDragging'
import styles from './CollageEditor.module.css'

/**
 * The screen on which the user makes a collage: several photos in one mat, or one photo spread over all slots of the
 * mat.
 */
export function CollageEditor() {
  const { key, state } = useLocation()
  return <Editor key={key} entry={state as CollageEntryState | null} />
}

function Editor({ entry }: { entry: CollageEntryState | null }) {
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const tv = (entry?.tvKey && findTvByKey(tvs, entry.tvKey)) || null
  const orientation = useCollageOrientation(tv, entry?.edit ?? null)
  const { collage, actions, ...stored } = useCollage(entry, orientation)
  const { drag, context } = usePhotoDragging(actions)
  const cropping = useSlotCropDialogState(collage, orientation, actions)
  const shown = useMemo(() => {
    const seen = collageDuringDrag(collage, drag)
    return { ...seen, ...adaptCollageToOrientation(seen, orientation) }
  }, [collage, drag, orientation])
  const work = useSendOrSaveCollage(collage, orientation, stored)

  const { swapping, tray, slots } = collage
  useEscape(swapping !== null, actions.cancelSwap)
  const { templateId, gutterPct, cornerPct = 0 } = shown.settings
  // Stays the same object while a divider is dragged, so that `CollageControls` doesn't render again.
  const mat = useMemo(
    () => adaptLinkedMatToOrientation(collage.settings.mat, orientation),
    [collage.settings.mat, orientation],
  )
  const isBusy = work.task !== null
  const hasPhotos = shown.slots.some(Boolean)
  usePhotoDropTarget(isBusy ? null : { hint: 'Drop to add to the collage', take: actions.addFiles })
  return (
    <div className={joinClassNames(styles.editor, orientation === 'portrait' && styles.upright)}>
      <Tools work={work} tv={tv} disabled={isBusy || !hasPhotos} />
      <DndContext {...context}>
        <div className={styles.table}>
          <div className={styles.preview}>
            <ZoomablePreview resetKey={`${orientation} ${templateId}`}>
              <CollageCanvas
                collage={shown}
                disabled={isBusy}
                onCrop={cropping.open}
                {...{ orientation, drag, actions }}
              />
            </ZoomablePreview>
            {swapping !== null && (
              <p role="status" className={styles.hint}>
                Click another slot to swap with slot {swapping + 1}. Press Esc to cancel.
              </p>
            )}
          </div>
          <CollageTray
            className={styles.tray}
            isSpread={hasSpreadPhoto(collage)}
            slotCount={getCollageTemplate(templateId).cells.length}
            disabled={isBusy}
            {...{ tray, slots, actions }}
          />
        </div>
        <DragOverlay dropAnimation={null} modifiers={[centreOverlayOnPointer]} className={styles.ghost}>
          {drag && <Picture eager src={collageThumbUrl(drag.dragged.photo)} alt="" aspect={4 / 3} />}
        </DragOverlay>
      </DndContext>
      <CollageControls
        isSpread={hasSpreadPhoto(collage)}
        photoCount={tray.length}
        imageSrc={collageThumbUrl(slots.find(Boolean)?.image ?? tray[0])}
        disabled={isBusy}
        {...{ templateId, gutterPct, cornerPct, mat, orientation, actions }}
      />
      {cropping.cropped && (
        <CollageCropModal {...cropping.cropped} onApply={cropping.apply} onClose={cropping.close} />
      )}
      <AddToCollectionModal {...work.collectionDialogProps} />
    </div>
  )
}

interface ToolsProps {
  work: ReturnType<typeof useSendOrSaveCollage>
  /** The TV for which the collage is made. Null if the user hasn't chosen one yet. */
  tv: WindowTv | null
  disabled: boolean
}

function Tools({ work, tv, disabled }: ToolsProps) {
  const hasCollections = useStoreState((state) => canUseCollections(state))
  const hasOtherTvs = useStoreState((state) => state.tvManagement.selectedTVs.length > 1)
  const { task, step, update } = work
  const button = (own: CollageTask, label: string, start: () => unknown, isFirst = false) => (
    <Button
      variant={isFirst ? 'primary' : 'plain'}
      disabled={disabled}
      busy={task === own}
      className={styles.tool}
      onClick={start}
    >
      <span>{task === own ? step || 'Processing...' : label}</span>
    </Button>
  )
  const saveLabel = update ? 'Save as New' : hasCollections ? 'Save to Collection' : 'Save'
  return (
    <header className={styles.tools}>
      <Button variant="quiet" disabled={task !== null} onClick={work.cancel}>
        Cancel
      </Button>
      <span className={styles.space} />
      {button('save', saveLabel, work.save)}
      {update && button('update', 'Save Changes', update)}
      {tv && hasOtherTvs && (
        <Button disabled={disabled} onClick={() => void work.send(null)}>
          Other TV…
        </Button>
      )}
      {button('send', tv ? `Send to ${tvNameOf(tv)}` : 'Send to TV', () => work.send(tv), true)}
    </header>
  )
}

function useEscape(active: boolean, onEscape: () => void) {
  useEffect(() => {
    if (!active) return
    const onKey = (event: KeyboardEvent) => event.key === 'Escape' && !event.defaultPrevented && onEscape()
    document.addEventListener('keydown', onKey)
    return () => document.removeEventListener('keydown', onKey)
  }, [active, onEscape])
}
