import { getTargetDimensions } from '../../../../shared/frameMatting'
import { Button } from '../../../parts/Button'
import { tvOrientationOr } from '../../../tv/sendTarget'
import { turnAdjustment, type ImageAdjustment } from '../adjustment'
import type { OpenedPicture } from './CropAdjustModal'
import { PictureEditor } from './PictureEditor'
import { renderAdjusted } from './renderAdjusted'
import { useEditing } from './useEditing'
import { usePictureRun } from './usePictureRun'
import { useTarget } from './useTarget'

/** The crop dialog that also makes the picture, and saves or sends it. */
export function PictureProcessing(opened: OpenedPicture) {
  const { image, saveToCollection, tempOnlyTvSend } = opened
  const { tv, orientationMode } = useTarget(opened)
  const picture = useEditing({ ...opened, orientationMode })
  const { phase, start, skip } = usePictureRun(opened)

  const process = ({ send }: { send: boolean }) => {
    const adjustment = picture.toAdjustment()
    const { size } = picture.preview
    picture.actions.endDrawing()
    void start({
      isByHand: true,
      look: lookOf(adjustment),
      tv: send ? tv : null,
      render(reached) {
        // A new TV reports its orientation only after it has connected.
        const mode = tvOrientationOr(reached, orientationMode)
        const turned = turnAdjustment(adjustment, mode, size ?? getTargetDimensions(mode))
        return renderAdjusted(image, turned, mode)
      },
    })
  }

  const isBusy = phase !== null
  const wish = tv ? 'Send to TV' : saveToCollection ? 'Save to Collection' : 'Save'
  const work = { connecting: 'Connecting...', processing: 'Processing...' }
  return (
    <PictureEditor
      {...opened}
      picture={picture}
      orientationMode={orientationMode}
      isBusy={isBusy}
      canClose={phase !== 'processing'}
      onSkip={opened.onSkip && skip}
      buttons={
        <>
          {tv && !tempOnlyTvSend && (
            <Button disabled={isBusy} onClick={() => process({ send: false })}>
              Save to Collection
            </Button>
          )}
          <Button variant="primary" busy={isBusy} onClick={() => process({ send: tv !== null })}>
            {phase ? work[phase] : wish}
          </Button>
        </>
      }
    />
  )
}

/**
 * Describes the user's choices as a text. `usePictureRun` compares it to find out whether they have changed. The crop
 * is left out, because it changes slightly when the large picture has loaded.
 */
function lookOf({
  shape,
  framing,
  customPct,
  matSettings,
  background,
  orientationMode,
}: ImageAdjustment): string {
  const mat = matSettings.enabled ? matSettings : null
  return JSON.stringify([shape, framing, customPct, mat, background, orientationMode])
}
