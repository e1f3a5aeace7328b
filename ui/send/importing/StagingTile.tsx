import { memo, type CSSProperties } from 'react'
import { Crop, X } from 'lucide-react'
import type { Orientation, Size } from '../../../shared/bridge/pictures'
import { Button } from '../../parts/Button'
import { gridMarks } from '../../parts/grid/gridMarks'
import { IconButton } from '../../parts/IconButton'
import { Spinner } from '../../parts/Spinner'
import { Tag } from '../../parts/Tag'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { type ImageAdjustment, resolveAdjustment } from '../framing/adjustment'
import { cropPctToRect } from '../framing/cropShapes'
import { estimateOutputSharpness, artSizeOnPanel, blurredPhotoTooltip } from '../framing/outputSharpness'
import { TvPreview } from '../framing/TvPreview'
import { cannotOpen, type PhotoReview } from './photoSizeCheck'
import type { StagedFile } from './stagedFiles'
import styles from './StagingTile.module.css'

interface StagingTileProps {
  file: StagedFile
  index: number
  /** Whether the photo can be used. Undefined while the photo's size is being read. */
  review?: PhotoReview
  skipped: boolean
  adjustment: ImageAdjustment | null
  preview: string | null
  edited: boolean
  includedAnyway: boolean
  orientationMode: Orientation
  onOpen(path: string): void
  onToggleTooSmall(path: string): void
  onRemove?(index: number): void
}

/** The tiles appear one after another. From this index on, they appear together, so that the user needn't wait. */
const latestStagger = 8

function Tile({
  file,
  index,
  review,
  skipped,
  adjustment,
  preview,
  edited,
  includedAnyway,
  orientationMode,
  onOpen,
  onToggleTooSmall,
  onRemove,
}: StagingTileProps) {
  const { name, path } = file
  const size = review?.width && review.height ? { width: review.width, height: review.height } : null
  const isTooSmall = review?.status === 'too_small'
  const isTooLarge = review?.status === 'too_large'
  const hasFailed = cannotOpen(review)
  const canOpen = size !== null && !skipped
  const look = adjustment?.cropPct && size && previewPropsAndSharpness(adjustment, size, orientationMode)
  const warning = look && !isTooSmall && look.sharpness?.level !== 'sharp' ? look.sharpness : null
  return (
    <figure
      className={styles.tile}
      style={{ '--place': Math.min(index, latestStagger) } as CSSProperties}
      data-skipped={skipped || undefined}
      {...gridMarks.item}
    >
      <div className={styles.frame}>
        <button
          type="button"
          aria-label={`Adjust ${name}`}
          className={styles.picture}
          disabled={!canOpen}
          onClick={() => onOpen(path)}
        >
          {preview && look ? (
            <TvPreview
              variant="tile"
              inset={0}
              orientationMode={orientationMode}
              imageSrc={preview}
              {...look.drawn}
            />
          ) : hasFailed ? (
            <span className={styles.problem}>{isTooLarge ? review.reason : 'Unreadable'}</span>
          ) : (
            <Spinner size={24} />
          )}
          {canOpen && (
            <span className={styles.hint} aria-hidden>
              <Crop /> Adjust
            </span>
          )}
        </button>
        <div className={styles.badges}>
          {warning && (
            <span {...tooltipAttributes(blurredPhotoTooltip(warning))}>
              <Tag className={styles.badge} tone="pending">
                {warning.level === 'grainy' ? 'Grainy' : 'Soft'}
              </Tag>
            </span>
          )}
          {edited && <Tag className={styles.badge}>Adjusted</Tag>}
          {isTooSmall && (
            <>
              <span {...tooltipAttributes(review.reason)}>
                <Tag className={styles.badge} tone="pending">
                  Too small · {review.width}×{review.height}
                </Tag>
              </span>
              <Button small className={styles.badge} onClick={() => onToggleTooSmall(path)}>
                {includedAnyway ? 'Skip' : 'Include anyway'}
              </Button>
            </>
          )}
          {hasFailed && (
            <span {...tooltipAttributes(review?.reason)}>
              <Tag className={styles.badge} tone="danger">
                {isTooLarge ? 'Too large' : 'Unreadable'}
              </Tag>
            </span>
          )}
        </div>
        {onRemove && (
          <IconButton
            small
            label={`Remove ${name}`}
            icon={<X />}
            className={styles.remove}
            onClick={() => onRemove(index)}
          />
        )}
      </div>
      <figcaption {...tooltipAttributes(name)}>{name}</figcaption>
    </figure>
  )
}

/**
 * Renders again only if a prop has changed. `adjustment` and `review` are compared by value, because they are often new
 * objects with the same content.
 */
export const StagingTile = memo(Tile, (before, after) =>
  (Object.keys(after) as (keyof StagingTileProps)[]).every(
    (key) =>
      before[key] === after[key] ||
      ((key === 'adjustment' || key === 'review') &&
        JSON.stringify(before[key]) === JSON.stringify(after[key])),
  ),
)

/** The props with which `TvPreview` draws the photo, and how sharp the photo will look on the TV. */
function previewPropsAndSharpness(adjustment: ImageAdjustment, size: Size, orientationMode: Orientation) {
  const { cropPct, matOn, background } = resolveAdjustment(adjustment)
  const matSettings = { ...adjustment.matSettings, enabled: matOn }
  const fills = adjustment.shape === 'fill'
  const crop = cropPctToRect(cropPct, size)
  const artAspect = crop.width / crop.height
  return {
    drawn: {
      matSettings,
      fills,
      artAspect,
      imageSize: size,
      crop,
      background: background ?? ('black' as const),
    },
    sharpness: estimateOutputSharpness(
      cropPct,
      size.width,
      size.height,
      artSizeOnPanel(orientationMode, matSettings, fills ? null : artAspect),
    ),
  }
}
