import { memo } from 'react'
import type { CollageSettings, Orientation } from '../../../shared/bridge/pictures'
import { getCollageTemplates } from '../../../shared/collageLayouts'
import type { MatSettings } from '../../../shared/frameMatting'
import { Slider } from '../../parts/Slider'
import { Switch } from '../../parts/Switch'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { MatBuilder } from '../framing/mat/MatBuilder'
import { CollageTemplateButton } from './CollageTemplateButton'
import type { CollageActions } from './state/useCollageActions'
import styles from './CollageControls.module.css'

interface CollageControlsProps extends Required<Pick<CollageSettings, 'templateId' | 'gutterPct'>> {
  mat: MatSettings
  cornerPct: number
  isSpread: boolean
  photoCount: number
  orientation: Orientation
  /** The picture for which matching mat colours are suggested. */
  imageSrc: string | null
  disabled: boolean
  actions: CollageActions
}

const asPercent = (value: number) => `${value}%`

/** The controls for template, mat and gaps. Memoised, so that dragging a divider doesn't render them again. */
export const CollageControls = memo(function CollageControls({
  templateId,
  gutterPct,
  mat,
  cornerPct,
  isSpread,
  photoCount,
  orientation,
  imageSrc,
  disabled,
  actions,
}: CollageControlsProps) {
  return (
    <aside className={styles.controls}>
      <section role="group" aria-label="Template">
        <header>
          <h2>Template</h2>
          {(!isSpread || photoCount > 1) && (
            <span
              className={styles.spread}
              {...tooltipAttributes('Spread one photo across every slot, like a mat with several openings')}
            >
              Polyptych
              <Switch
                label="Polyptych: spread one photo across every slot"
                checked={isSpread}
                disabled={disabled || photoCount === 0}
                onChange={actions.toggleSpread}
              />
            </span>
          )}
        </header>
        <div className={styles.templates}>
          {getCollageTemplates(orientation).map((template) => (
            <CollageTemplateButton
              key={template.id}
              template={template}
              orientation={orientation}
              isActive={template.id === templateId}
              photoCount={isSpread ? null : photoCount}
              disabled={disabled}
              onChoose={actions.chooseTemplate}
            />
          ))}
        </div>
      </section>
      <section role="group" aria-label="Gap">
        <h2>Gap</h2>
        <label>
          Between Photos
          <Slider
            label="Between Photos"
            min={0}
            max={12}
            value={gutterPct}
            format={asPercent}
            disabled={disabled}
            onChange={(value) => actions.changeSettings({ gutterPct: value })}
          />
        </label>
        <label>
          Rounded Corners
          <Slider
            label="Rounded Corners"
            min={0}
            max={8}
            step={0.5}
            value={cornerPct}
            format={(value) => (value ? asPercent(value) : 'Off')}
            disabled={disabled}
            onChange={(value) => actions.changeSettings({ cornerPct: value })}
          />
        </label>
      </section>
      <section role="group" aria-label="Mat">
        <h2>Mat</h2>
        <MatBuilder
          matSettings={mat}
          onChange={actions.changeMat}
          orientationMode={orientation}
          imageSrc={imageSrc}
          disabled={disabled}
        />
      </section>
    </aside>
  )
})
