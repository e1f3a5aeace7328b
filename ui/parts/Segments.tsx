import { useId, type ReactNode } from 'react'
import { joinClassNames } from './joinClassNames'
import { useLabelAttributes } from './hooks/useLabelAttributes'
import { tooltipAttributes } from './TooltipLayer'
import styles from './Segments.module.css'

export interface Segment<T extends string> {
  value: T
  label: string
  icon?: ReactNode
  disabled?: boolean
  tooltip?: string
}

interface SegmentsProps<T extends string> {
  value: T
  options: ReadonlyArray<Segment<NoInfer<T>>>
  onChange(value: NoInfer<T>): void
  /** The control's name for screen readers. Leave it out inside a Row, whose texts label the control. */
  label?: string
  /** Shows only the icons, with the labels as tooltips. */
  iconsOnly?: boolean
  className?: string
}

/** A choice between a few options that are all visible, such as landscape and portrait. */
export function Segments<T extends string>({
  value,
  options,
  onChange,
  label,
  iconsOnly,
  className,
}: SegmentsProps<T>) {
  const name = useId()
  return (
    <div
      role="radiogroup"
      {...useLabelAttributes(label)}
      className={joinClassNames(styles.segments, className)}
    >
      {options.map((option) => (
        <label
          key={option.value}
          className={styles.segment}
          {...tooltipAttributes(option.tooltip ?? (iconsOnly ? option.label : undefined))}
        >
          <input
            type="radio"
            name={name}
            aria-label={iconsOnly ? option.label : undefined}
            checked={option.value === value}
            disabled={option.disabled}
            onChange={() => onChange(option.value)}
          />
          {option.icon}
          {!iconsOnly && option.label}
        </label>
      ))}
    </div>
  )
}
