import { tvNameOf } from '../../../../shared/tvName'
import { useDelayedNull } from '../../../parts/hooks/useDelayedNull'
import { useStoreState } from '../../../appStore'
import { useCurrentRecordOf } from '../../../tv/currentRecordOf'
import { StepProgress } from './StepProgress'
import styles from './SendCards.module.css'

/** The progress card of a batch: several pictures that are saved or sent together. */
export function BatchProgressOverlay() {
  const progress = useStoreState((state) => state.imageProgress)
  const isShown = progress.mode === 'batch'
  const shown = useDelayedNull(isShown ? progress : null, 400)
  const tv = useCurrentRecordOf(shown?.tv ?? null)
  if (!shown) return null

  const { currentImage, totalImages, currentStep, isProcessing, error, onCancel } = shown
  return (
    <StepProgress
      className={isShown ? styles.card : styles.leaving}
      current={currentImage}
      total={totalImages}
      step={currentStep}
      complete={!isProcessing}
      error={error}
      heading={shown.heading}
      alreadyThere={shown.alreadyThere}
      tvName={tv && tvNameOf(tv)}
      previewUrl={shown.previewUrl}
      orientation={shown.orientation}
      onCancel={onCancel}
    />
  )
}
