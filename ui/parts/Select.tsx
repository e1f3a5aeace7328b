import { ChevronDown } from 'lucide-react'
import { useLabelAttributes } from './hooks/useLabelAttributes'
import styles from './Select.module.css'

export interface Option<T extends string> {
  value: T
  label: string
}

interface SelectProps<T extends string> {
  value: T
  options: ReadonlyArray<Option<NoInfer<T>>>
  onChange(value: NoInfer<T>): void
  disabled?: boolean
  /** The control's name for screen readers. Leave it out inside a Row, whose texts label the control. */
  label?: string
}

export function Select<T extends string>({ value, options, onChange, disabled, label }: SelectProps<T>) {
  return (
    <span className={styles.select}>
      <select
        {...useLabelAttributes(label)}
        value={value}
        disabled={disabled}
        onChange={(event) => {
          const chosen = options.find((option) => option.value === event.target.value)
          if (chosen) onChange(chosen.value)
        }}
        onKeyDown={(event) => {
          // In the open list, Escape only closes the list, not the dialog around it.
          if (event.key === 'Escape' && event.target !== event.currentTarget) event.stopPropagation()
        }}
      >
        {options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </select>
      <ChevronDown aria-hidden />
    </span>
  )
}
