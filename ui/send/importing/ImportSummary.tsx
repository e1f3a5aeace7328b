import { tvNameOf } from '../../../shared/tvName'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import type { WindowTv } from '../../window/savedTvs'
import { fittingPhotosSummary } from './photoSizeCheck'
import type { StagedPhoto } from './useImportedPhotos'
import styles from './ImageStaging.module.css'

interface SummaryProps {
  photos: StagedPhoto[]
  tv: WindowTv | null
  onInclude(paths: readonly string[]): void
  onResetEdits(): void
}

/**
 * Shows the number of photos, and how many of them are skipped, already have the TV's shape, or were adjusted by the
 * user.
 */
export function ImportSummary({ photos, tv, onInclude, onResetEdits }: SummaryProps) {
  const used = photos.filter(({ isSkipped }) => !isSkipped)
  const skipped = photos.length - used.length
  const small = photos.filter(({ isSkipped, review }) => isSkipped && review?.status === 'too_small')
  const edited = photos.filter(({ isEdited }) => isEdited).length
  const fits = fittingPhotosSummary(used.map(({ review }) => review))
  return (
    <div className={styles.summary}>
      <h1>
        {photos.length === 1 ? '1 photo' : `${photos.length} photos`} {tv && <span>for {tvNameOf(tv)}</span>}
      </h1>
      <p>
        {skipped > 0 && <span>· {skipped} skipped</span>}
        {small.length > 1 && (
          <button
            type="button"
            {...tooltipAttributes('They may look soft on the TV')}
            onClick={() => onInclude(small.map(({ file }) => file.path))}
          >
            · Include {small.length} small photos
          </button>
        )}
        {fits && (
          <span
            {...tooltipAttributes(
              "Already the TV's shape, so Fill, Blurred and Black look the same. Mat frames them.",
            )}
          >
            · {fits}
          </span>
        )}
        {edited > 0 ? (
          <button
            type="button"
            {...tooltipAttributes('Frame them like the rest again')}
            onClick={onResetEdits}
          >
            · {edited} adjusted · Reset
          </button>
        ) : (
          used.length > 0 && <span>· Click a photo to adjust it</span>
        )}
      </p>
    </div>
  )
}
