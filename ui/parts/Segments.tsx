import { useId, type ReactNode } from 'react'
import { classes } from './classes'
import { useLabel } from './labels'
import { tooltip } from './Tooltip'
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
  /** Not needed inside a Row. */
  label?: string
  /** Icons say enough to those who see them; the labels are their tooltips. */
  iconsOnly?: boolean
  className?: string
}

/** One choice of a few, all in sight: landscape or portrait, the tabs of a picker. */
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
    <div role="radiogroup" {...useLabel(label)} className={classes(styles.segments, className)}>
      {options.map((option) => (
        <label
          key={option.value}
          className={styles.segment}
          {...tooltip(option.tooltip ?? (iconsOnly ? option.label : undefined))}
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
