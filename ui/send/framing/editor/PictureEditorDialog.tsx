import { type ReactNode } from 'react'
import { ImageOff } from 'lucide-react'
import type { Orientation } from '../../../../shared/bridge/pictures'
import { Button } from '../../../parts/Button'
import { joinClassNames } from '../../../parts/joinClassNames'
import { Spinner } from '../../../parts/Spinner'
import { tooltipAttributes } from '../../../parts/TooltipLayer'
import { FULL_CROP, cropPctToRect } from '../cropShapes'
import { FullDialog } from '../../../parts/FullDialog'
import { blurredPhotoTooltip, type OutputSharpness } from '../outputSharpness'
import { TvPreview } from '../TvPreview'
import { ZoomControl } from '../ZoomControl'
import { CropDrawing } from '../crop/CropDrawing'
import { ShapeAndMatPanel } from './ShapeAndMatPanel'
import type { PictureEditing } from './usePictureEditing'
import styles from './PictureEditorDialog.module.css'

interface PictureEditorDialogProps {
  onClose(): void
  picture: PictureEditing
  orientationMode: Orientation
  /** While true, all controls except "Cancel" are disabled. */
  isBusy?: boolean
  /** The buttons on the right of the header, such as "Send to TV". */
  buttons: ReactNode
}

/** The full-window editor: the picture as the TV will show it, with the controls for crop and mat. */
export function PictureEditorDialog({
  picture,
  orientationMode,
  isBusy = false,
  onClose,
  buttons,
}: PictureEditorDialogProps) {
  const { choices, actions, preview, cropPct, artAspect, isMovable, warning } = picture
  const { isDrawing, shape, matSettings, framing } = choices
  const { size } = preview
  const canMove = isMovable && size !== null
  const crop = cropPct && size && cropPctToRect(cropPct, size)
  return (
    <FullDialog
      label="Crop and adjust"
      onEscape={onClose}
      className={styles.editor}
      header={
        <>
          <Button variant="quiet" onClick={onClose}>
            Cancel
          </Button>
          <Button variant="quiet" disabled={isBusy} onClick={actions.reset}>
            Reset
          </Button>
          {isDrawing && (
            <Button disabled={isBusy} onClick={actions.endDrawing}>
              Done Cropping
            </Button>
          )}
          <span className={styles.buttons}>{buttons}</span>
        </>
      }
    >
      <div className={styles.picture}>
        {isDrawing ? (
          <CropDrawing
            preview={preview}
            crop={choices.drawn ?? choices.customPct ?? FULL_CROP}
            disabled={isBusy}
            onDraw={actions.draw}
          />
        ) : (
          <TvPreview
            orientationMode={orientationMode}
            matSettings={matSettings}
            fills={shape === 'fill'}
            artAspect={artAspect}
            imageSrc={preview.src}
            previewSrc={preview.smallSrc}
            imageSize={size}
            crop={crop}
            background={choices.background}
            interactive={isMovable && !isBusy}
            bottomInset={isMovable || warning ? 56 : 0}
            onPan={actions.pan}
            onZoom={actions.zoomBy}
            footer={
              (canMove || warning) && (
                <Footer
                  zoom={canMove ? framing.zoom : null}
                  warning={warning}
                  disabled={isBusy}
                  onZoom={actions.zoomBy}
                />
              )
            }
          />
        )}
        {!size && (
          <div className={styles.missing}>
            {preview.hasFailed ? (
              <>
                <ImageOff aria-hidden />
                <p role="alert">Couldn't load the picture.</p>
              </>
            ) : (
              <Spinner label="Loading the picture" size={32} />
            )}
          </div>
        )}
      </div>
      <ShapeAndMatPanel
        {...{ shape, isDrawing, matSettings, orientationMode, isBusy, actions, size }}
        background={choices.background}
        imageSrc={preview.smallSrc ?? preview.src}
      />
    </FullDialog>
  )
}

interface FooterProps {
  /** How far the user has zoomed into the picture. Null if the crop can't be moved and zoomed. */
  zoom: number | null
  warning: OutputSharpness | null
  disabled: boolean
  onZoom(factor: number): void
}

function Footer({ zoom, warning, disabled, onZoom }: FooterProps) {
  return (
    <div className={styles.footer}>
      {zoom !== null && <ZoomControl zoom={zoom} disabled={disabled} onZoom={onZoom} />}
      {warning ? (
        <span
          role="status"
          className={joinClassNames(styles.hint, styles.warning)}
          {...tooltipAttributes(`${blurredPhotoTooltip(warning)} (${warning.stretch.toFixed(1)}×)`)}
        >
          {warning.level === 'soft'
            ? 'May look soft on the TV'
            : `Will look grainy on the TV${zoom === null ? '' : ' · zoom out'}`}
        </span>
      ) : (
        <span className={styles.hint}>Drag to move · scroll to zoom</span>
      )}
    </div>
  )
}
