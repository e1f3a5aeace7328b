import { memo } from 'react'
import type { Orientation, Size } from '../../../../shared/bridge/pictures'
import { Button } from '../../../parts/Button'
import { joinClassNames } from '../../../parts/joinClassNames'
import { Segments } from '../../../parts/Segments'
import { tooltipAttributes } from '../../../parts/TooltipLayer'
import type { CropChoices } from '../crop/cropChoices'
import { shapeIconSize } from '../crop/shapeIconSize'
import { CROP_SHAPES } from '../cropShapes'
import { MatBuilder } from '../mat/MatBuilder'
import type { PictureEditing } from './usePictureEditing'
import styles from './ShapeAndMatPanel.module.css'

interface ShapeAndMatPanelProps extends Pick<
  CropChoices,
  'shape' | 'isDrawing' | 'matSettings' | 'background'
> {
  actions: PictureEditing['actions']
  orientationMode: Orientation
  isBusy: boolean
  size: Size | null
  imageSrc: string | null
}

/**
 * The buttons for the crop's shape, and the controls of the mat. Memoised, so that moving and zooming the picture
 * doesn't render the controls again.
 */
export const ShapeAndMatPanel = memo(function ShapeAndMatPanel({
  shape,
  isDrawing,
  matSettings,
  background,
  actions,
  orientationMode,
  isBusy,
  size,
  imageSrc,
}: ShapeAndMatPanelProps) {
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
