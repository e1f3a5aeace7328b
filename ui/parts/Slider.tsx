import type { CSSProperties } from 'react'
import { joinClassNames } from './joinClassNames'
import { useLabelAttributes } from './hooks/useLabelAttributes'
import styles from './Slider.module.css'

interface SliderProps {
  value: number
  min: number
  max: number
  step?: number
  /** Called for every movement of the thumb. */
  onChange(value: number): void
  /** Called when the user releases the thumb or a key. */
  onCommit?(value: number): void
  /** Returns the value as text, such as "40 %". The text is shown beside the slider. */
  format?(value: number): string
  disabled?: boolean
  /** The control's name for screen readers. Leave it out inside a Row, whose texts label the control. */
  label?: string
  className?: string
}

/** The style that fills the track of a range input up to its value. */
function sliderProgressStyle(value: number, min: number, max: number): CSSProperties {
  const part = max > min ? Math.min(1, Math.max(0, (value - min) / (max - min))) : 0
  return { '--mat-slider-progress': `${part * 100}%` } as CSSProperties
}

export function Slider({
  value,
  min,
  max,
  step = 1,
  onChange,
  onCommit,
  format,
  disabled,
  label,
  className,
}: SliderProps) {
  const commit = (event: { currentTarget: HTMLInputElement }) => onCommit?.(event.currentTarget.valueAsNumber)
  return (
    <span className={joinClassNames(styles.slider, className)}>
      <input
        type="range"
        {...useLabelAttributes(label)}
        aria-valuetext={format?.(value)}
        style={sliderProgressStyle(value, min, max)}
        value={value}
        min={min}
        max={max}
        step={step}
        disabled={disabled}
        onChange={(event) => onChange(event.target.valueAsNumber)}
        onPointerUp={commit}
        onKeyUp={commit}
      />
      {format && <output aria-hidden>{format(value)}</output>}
    </span>
  )
}
