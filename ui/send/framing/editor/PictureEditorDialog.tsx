import { memo, type ReactNode } from 'react'
import { ImageOff } from 'lucide-react'
import type { Orientation, Size } from '../../../../shared/bridge/pictures'
import { Button } from '../../../parts/Button'
import { joinClassNames } from '../../../parts/joinClassNames'
import { Segments } from '../../../parts/Segments'
import { Spinner } from '../../../parts/Spinner'
import { tooltipAttributes } from '../../../parts/TooltipLayer'
import { CROP_SHAPES, FULL_CROP, cropPctToRect } from '../cropShapes'
import { FullDialog } from '../../../parts/FullDialog'
import { MatBuilder } from '../mat/MatBuilder'
import { blurredPhotoTooltip, type OutputSharpness } from '../outputSharpness'
import { TvPreview } from '../TvPreview'
import { ZoomControl } from '../ZoomControl'
import { CropSelector } from '../crop/CropSelector'
import type { CropChoices } from '../crop/cropChoices'
import { shapeIconSize } from '../crop/shapeIconSize'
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
          <CropSelector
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
      <SidePanel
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

interface SidePanelProps extends Pick<CropChoices, 'shape' | 'isDrawing' | 'matSettings' | 'background'> {
  actions: PictureEditing['actions']
  orientationMode: Orientation
  isBusy: boolean
  size: Size | null
  imageSrc: string | null
}

/** Memoised, so that moving and zooming the picture doesn't render the controls again. */
const SidePanel = memo(function SidePanel({
  shape,
  isDrawing,
  matSettings,
  background,
  actions,
  orientationMode,
  isBusy,
  size,
  imageSrc,
}: SidePanelProps) {
  const hasMat = matSettings.enabled
  return (
    <aside className={styles.side}>
      <section role="group" aria-label="Shape">
        <h2>Shape</h2>
        <div className={styles.shapes}>
          {CROP_SHAPES.map(({ id, label, hint }) => (
            <button
              key={id}
              type="button"
              aria-pressed={id === shape}
              disabled={isBusy}
              {...tooltipAttributes(hint)}
              onClick={() => actions.choose(id)}
            >
              <span className={styles.icon}>
                <span
                  className={joinClassNames(id === 'custom' && styles.drawn)}
                  style={shapeIconSize(id, orientationMode, size)}
                />
              </span>
              {label}
            </button>
          ))}
        </div>
        {shape === 'custom' && !isDrawing && (
          <Button small variant="quiet" disabled={isBusy} onClick={actions.beginDrawing}>
            Edit crop
          </Button>
        )}
      </section>
      <section role="group" aria-label="Mat">
        <div className={styles.matHeader}>
          <h2>Mat</h2>
          <Segments
            label="Mat"
            value={hasMat ? 'on' : 'off'}
            options={[
              { value: 'off', label: 'Off', disabled: isBusy },
              { value: 'on', label: 'On', disabled: isBusy },
            ]}
            onChange={(value) => actions.changeMat((mat) => ({ ...mat, enabled: value === 'on' }))}
          />
        </div>
        {!hasMat && shape === 'fill' && <p>A mat frames the art inside a border, like a framed print.</p>}
        {!hasMat && shape !== 'fill' && (
          <>
            <p>Around the art</p>
            <Segments
              label="Around the art"
              value={background}
              options={[
                { value: 'black', label: 'Black', disabled: isBusy },
                { value: 'blur', label: 'Blurred art', disabled: isBusy },
              ]}
              onChange={actions.setBackground}
            />
          </>
        )}
        <MatBuilder
          matSettings={matSettings}
          onChange={actions.changeMat}
          orientationMode={orientationMode}
          imageSrc={imageSrc}
          disabled={isBusy}
        />
      </section>
    </aside>
  )
})
