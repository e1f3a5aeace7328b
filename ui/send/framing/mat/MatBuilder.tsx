import { memo, useRef, useState } from 'react'
import { Link2, Unlink2 } from 'lucide-react'
import {
  MAT_COLOR_SWATCHES,
  MAT_TYPES,
  getLinkedBorderPct,
  getLinkedInsetPcts,
  normalizeHexColor,
  adaptLinkedMatToOrientation,
} from '../../../../shared/frameMatting'
import type { MatSettings, Orientation } from '../../../../shared/bridge/pictures'
import { IconButton } from '../../../parts/IconButton'
import { Slider } from '../../../parts/Slider'
import { tooltipAttributes } from '../../../parts/TooltipLayer'
import { MatPresetBar } from './MatPresetBar'
import { MatThumb } from './MatThumb'
import { matTypeLabels } from './matTypeLabels'
import { useSuggestedMatColors } from './suggestMatColors'
import styles from './MatBuilder.module.css'

interface MatBuilderProps {
  matSettings: MatSettings
  /** Called with a function that computes the new settings from the current ones. */
  onChange(change: (current: MatSettings) => MatSettings): void
  disabled?: boolean
  orientationMode?: Orientation
  /** The address of the picture in the mat. The suggested colours match this picture. */
  imageSrc?: string | null
}

/** The widest border that a slider can set, in per cent of the screen's height or width. */
const widestBorderPct = 35

const sides = [
  ['topPct', 'Top'],
  ['rightPct', 'Right'],
  ['bottomPct', 'Bottom'],
  ['leftPct', 'Left'],
] as const

/**
 * The controls for the mat that Orvella draws around a picture: presets, style, colour and borders. Shows nothing while
 * the mat is switched off.
 */
export const MatBuilder = memo(function MatBuilder({
  matSettings,
  onChange,
  disabled = false,
  orientationMode = 'landscape',
  imageSrc = null,
}: MatBuilderProps) {
  const set = (patch: Partial<MatSettings>) => onChange((current) => ({ ...current, ...patch }))
  return (
    <div className={styles.builder}>
      {matSettings.enabled && (
        <>
          <MatPresetBar
            matSettings={matSettings}
            onApplyPreset={(settings) => set(adaptLinkedMatToOrientation(settings, orientationMode))}
            disabled={disabled}
            imageSrc={imageSrc}
          />
          <section role="group" aria-label="Style">
            <h3>Style</h3>
            <div className={styles.types}>
              {MAT_TYPES.map((type) => (
                <button
                  key={type}
                  type="button"
                  aria-pressed={type === matSettings.type}
                  disabled={disabled}
                  onClick={() => set({ type })}
                >
                  <MatThumb
                    settings={{ ...matSettings, type }}
                    imageSrc={imageSrc}
                    size={30}
                    insetFrac={0.42}
                    emphasize
                  />
                  {matTypeLabels[type]}
                </button>
              ))}
            </div>
          </section>
          <Colors
            color={matSettings.color}
            imageSrc={imageSrc}
            disabled={disabled}
            onChange={(color) => set({ color })}
          />
          <Borders {...{ matSettings, orientationMode, disabled, onChange }} />
        </>
      )}
    </div>
  )
})

interface ColorsProps {
  color: string
  imageSrc: string | null
  disabled: boolean
  onChange(color: string): void
}

function Colors({ color, imageSrc, disabled, onChange }: ColorsProps) {
  const suggestions = useSuggestedMatColors(imageSrc)
  const swatches = (colors: readonly string[]) => (
    <div className={styles.swatches}>
      {colors.map((swatch) => (
        <button
          key={swatch}
          type="button"
          aria-label={swatch}
          aria-pressed={swatch === color}
          style={{ background: swatch }}
          disabled={disabled}
          {...tooltipAttributes(swatch)}
          onClick={() => onChange(swatch)}
        />
      ))}
    </div>
  )
  return (
    <>
      <section role="group" aria-label="Mat Color">
        <h3>Mat Color</h3>
        {swatches(MAT_COLOR_SWATCHES)}
        {suggestions.length > 0 && (
          <>
            <h4>Suggested for this artwork</h4>
            {swatches(suggestions)}
          </>
        )}
      </section>
      <section role="group" aria-label="Custom Color">
        <h3>Custom Color</h3>
        <div className={styles.customColor}>
          <input
            type="color"
            aria-label="Custom mat color"
            value={normalizeHexColor(color)}
            disabled={disabled}
            onChange={(event) => onChange(normalizeHexColor(event.target.value, color))}
          />
          <HexField color={color} disabled={disabled} onChange={onChange} />
        </div>
      </section>
    </>
  )
}

function HexField({ color, disabled, onChange }: Omit<ColorsProps, 'imageSrc'>) {
  /** The text that the user is typing. Null while the field shows the current colour. */
  const [draft, setDraft] = useState<string | null>(null)
  const isCancelled = useRef(false)
  const current = color.replace('#', '').toUpperCase()

  const leave = () => {
    const typed = isCancelled.current || draft === null ? null : normalizeHexColor(`#${draft}`, null)
    isCancelled.current = false
    setDraft(null)
    if (typed) onChange(typed)
  }
  return (
    <label className={styles.hex}>
      #
      <input
        type="text"
        aria-label="Custom mat color hex value"
        placeholder={current}
        spellCheck={false}
        value={draft ?? current}
        disabled={disabled}
        onChange={(event) => {
          const digits = event.target.value
            .replace(/[^0-9a-f]/gi, '')
            .slice(0, 6)
            .toUpperCase()
          setDraft(digits)
          if (digits.length === 6) onChange(normalizeHexColor(`#${digits}`, color))
        }}
        onBlur={leave}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' && event.key !== 'Escape') return
          event.preventDefault()
          isCancelled.current = event.key === 'Escape'
          event.currentTarget.blur()
        }}
      />
    </label>
  )
}

type BordersProps = Required<
  Pick<MatBuilderProps, 'matSettings' | 'orientationMode' | 'disabled' | 'onChange'>
>

function Borders({ matSettings, orientationMode, disabled, onChange }: BordersProps) {
  const { linked } = matSettings
  const toggle = () =>
    onChange((current) => ({
      ...current,
      ...(!current.linked &&
        getLinkedInsetPcts(getLinkedBorderPct(current, orientationMode), orientationMode)),
      linked: !current.linked,
    }))
  return (
    <section role="group" aria-label="Border Size">
      <div className={styles.borderHeader}>
        <h3>Border Size</h3>
        <IconButton
          small
          label={linked ? 'Switch to independent border sizes' : 'Switch to linked border sizes'}
          {...tooltipAttributes(linked ? 'Linked sides' : 'Independent sides')}
          icon={linked ? <Link2 /> : <Unlink2 />}
          pressed={linked}
          disabled={disabled}
          onClick={toggle}
        />
      </div>
      {linked ? (
        <BorderSlider
          label="All Sides"
          pct={getLinkedBorderPct(matSettings, orientationMode)}
          disabled={disabled}
          onChange={(pct) =>
            onChange((current) => ({ ...current, ...getLinkedInsetPcts(pct, orientationMode) }))
          }
        />
      ) : (
        <div className={styles.sides}>
          {sides.map(([side, label]) => (
            <BorderSlider
              key={side}
              label={label}
              pct={matSettings[side]}
              disabled={disabled}
              onChange={(pct) => onChange((current) => ({ ...current, [side]: pct }))}
            />
          ))}
        </div>
      )}
    </section>
  )
}

interface BorderSliderProps {
  label: string
  pct: number
  disabled: boolean
  onChange(pct: number): void
}

/** A slider for the width of a border. It shows 0 to 100, while the settings store 0 to `widestBorderPct`. */
function BorderSlider({ label, pct, disabled, onChange }: BorderSliderProps) {
  const position = Math.round((pct / widestBorderPct) * 100)
  return (
    <div className={styles.border}>
      <span>{label}</span>
      <span>{position}%</span>
      <Slider
        label={label}
        value={position}
        min={0}
        max={100}
        disabled={disabled}
        className={styles.slider}
        onChange={(moved) => {
          if (Number.isFinite(moved)) onChange((moved / 100) * widestBorderPct)
        }}
      />
    </div>
  )
}
