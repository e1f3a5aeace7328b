import { useLabelAttributes } from './hooks/useLabelAttributes'
import styles from './Switch.module.css'

interface SwitchProps {
  checked: boolean
  onChange(checked: boolean): void
  disabled?: boolean
  /** The control's name for screen readers. Leave it out inside a Row, whose texts label the control. */
  label?: string
}

export function Switch({ checked, onChange, disabled, label }: SwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={checked}
      {...useLabelAttributes(label)}
      className={styles.switch}
      disabled={disabled}
      onClick={() => onChange(!checked)}
    />
  )
}
