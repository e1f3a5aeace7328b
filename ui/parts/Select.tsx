import { ChevronDown } from 'lucide-react'
import { joinClassNames } from './joinClassNames'
import { useLabelAttributes } from './useLabelAttributes'
import styles from './Select.module.css'

export interface Option<T extends string> {
  value: T
  label: string
  disabled?: boolean
}

interface SelectProps<T extends string> {
  value: T
  options: ReadonlyArray<Option<NoInfer<T>>>
  onChange(value: NoInfer<T>): void
  disabled?: boolean
  /** The control's name for screen readers. Leave it out inside a Row, whose texts label the control. */
  label?: string
  className?: string
}

export function Select<T extends string>({
  value,
  options,
  onChange,
  disabled,
  label,
  className,
}: SelectProps<T>) {
  return (
    <span className={joinClassNames(styles.select, className)}>
      <select
        {...useLabelAttributes(label)}
        value={value}
        disabled={disabled}
        onChange={(event) => {
          const chosen = options.find((option) => option.value === event.target.value)
          if (chosen) onChange(chosen.value)
        }}
      >
        {options.map((option) => (
          <option key={option.value} value={option.value} disabled={option.disabled}>
            {option.label}
          </option>
        ))}
      </select>
      <ChevronDown aria-hidden />
    </span>
  )
}
