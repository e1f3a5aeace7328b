/*
 * Renders one picture and saves or sends it without any input, while a dialog in a portal reports
 * the progress. The target's orientation goes into the editing state, and once that is ready, an
 * effect hands `start` the TV and a render callback. Errors and the skip action come back from the
 * same run hook and end up in the progress panel.
 */
import { useEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { X } from 'lucide-react'
import { Button } from '../../../parts/Button'
import { IconButton } from '../../../parts/IconButton'
import { useModalFocus } from '../../../parts/useModalFocus'
import { useStoreState } from '../../../window/store/appStore'
import { tvNameOf } from '../../../tv/sendTarget'
import { StepProgress } from '../../sending/StepProgress'
import type { OpenedPicture } from './CropAdjustModal'
import { renderAdjusted, renderAutomatically } from './renderAdjusted'
import { useEditing } from './useEditing'
import { usePictureRun } from './usePictureRun'
import { useTarget } from './useTarget'
import styles from './AutomaticRun.module.css'

/** Makes pictures without asking the user anything, and shows the progress. */
export function AutomaticRun(opened: OpenedPicture) {
  // `currentIndex` counts from zero, so the defaults 0 and 1 are shown as picture 1 of 1.
  const { image, saveToCollection, currentIndex = 0, totalCount = 1, onClose } = opened
  const { tv, orientationMode } = useTarget(opened)
  const { editing, preview, isReady } = useEditing({ ...opened, orientationMode }, true)
  const { key, error, isTvAway, start, skip } = usePictureRun(opened)
  // A single picture that is being sent is already shown on the window's progress card, so this dialog stays hidden.
  const isToldElsewhere =
    useStoreState((state) => state.imageProgress.mode === 'single-send') && totalCount === 1 && error === null
  const panel = useRef<HTMLDivElement>(null)
  // Focus handling is off while the dialog is hidden, as there is no panel to focus then.
  useModalFocus(panel, !isToldElsewhere, onClose)

  const { adjustment } = image
  // An adjustment stored with the picture takes precedence over the settings from `useEditing`.
  const { matSettings } = adjustment ?? editing
  const startedWith = useRef<string | null>(null)
  // Without a dependency list, this check runs after each render. It starts a run as soon as
  // `isReady` is true, and again only when `key` changes.
  useEffect(() => {
    // `startedWith` is set before the first `await`: React may run this effect twice, and a picture must not be sent
    // twice.
    if (!isReady || startedWith.current === key) return
    startedWith.current = key
    void start({
      isByHand: false,
      tv,
      render: () =>
        adjustment
          ? renderAdjusted(image, adjustment, orientationMode, true)
          : renderAutomatically(image, matSettings, orientationMode),
    })
  })

  // This return must stay below the hooks: their order has to be stable, and the effect has to
  // start the run even while nothing is drawn.
  if (isToldElsewhere) return null
  // With the TV away, the null target switches the panel to its wording for saving.
  const target = isTvAway ? null : tv
  const sending = matSettings.enabled ? 'Rendering mat & sending to TV...' : 'Resizing & sending to TV...'
  const saving = saveToCollection ? 'Auto-cropping for collection...' : 'Auto-cropping image...'
  return createPortal(
    <div className={styles.backdrop}>
      <div
        ref={panel}
        role="dialog"
        aria-modal
        aria-label="Processing"
        tabIndex={-1}
        className={styles.panel}
      >
        <StepProgress
          label="Processing"
          current={currentIndex + 1}
          total={totalCount}
          tvName={target && tvNameOf(target)}
          previewUrl={preview.smallSrc ?? preview.src}
          orientation={orientationMode}
          kind={target ? 'send' : 'save'}
          step={target ? sending : saving}
          error={error}
          actions={error !== null && totalCount > 1 && <Button onClick={skip}>Skip</Button>}
        />
        <IconButton label="Cancel" icon={<X />} small className={styles.close} onClick={onClose} />
      </div>
    </div>,
    document.body,
  )
}
