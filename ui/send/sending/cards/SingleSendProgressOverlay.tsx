import { tvNameOf } from '../../../../shared/tvName'
import { useDelayedNull } from '../../../parts/hooks/useDelayedNull'
import { useStoreState } from '../../../appStore'
import { useCurrentRecordOf } from '../../../tv/currentRecordOf'
import { StepProgress } from './StepProgress'
import styles from './SendCards.module.css'

/** The progress card for a single picture that is saved or sent to a TV. */
export function SingleSendProgressOverlay() {
  const progress = useStoreState((state) => state.imageProgress)
  // After a send, `ShowOnTvPrompt` replaces this card, so this card disappears without an animation.
  const isPromptVisible = useStoreState((state) => state.showOnTvPrompt.visible)
  const isShown = progress.mode === 'single-send'
  const shown = useDelayedNull(isShown ? progress : null, 200)
  const tv = useCurrentRecordOf(shown?.tv ?? null)
  if (!shown || (!isShown && isPromptVisible)) return null

  const { currentImage, totalImages, currentStep, isProcessing } = shown
  return (
    <StepProgress
      className={isShown ? styles.card : styles.leaving}
      current={currentImage}
      total={totalImages}
      step={currentStep}
      complete={!isProcessing}
      kind={tv ? 'send' : 'save'}
      tvName={tv && tvNameOf(tv)}
      thumbnailUrl={shown.thumbnailUrl}
      previewUrl={shown.previewUrl}
      orientation={shown.orientation}
      alreadyThere={shown.alreadyThere}
      onCancel={shown.onCancel}
    />
  )
}
