import { useId, type ComponentProps, type KeyboardEvent, type ReactNode, type Ref } from 'react'
import { joinClassNames } from './joinClassNames'
import { useLabelAttributes } from './hooks/useLabelAttributes'
import styles from './TextField.module.css'

interface TextFieldProps extends Omit<
  ComponentProps<'input'>,
  'onChange' | 'onKeyDown' | 'value' | 'ref' | 'className'
> {
  value: string
  onChange(value: string): void
  onKeyDown?(event: KeyboardEvent): void
  /** Shown above the field. Not needed inside a Row, whose texts label the field. */
  label?: string
  /** Hides the label. Screen readers still read it out. */
  hideLabel?: boolean
  hint?: string
  /** An error message that says what the user must change. It is shown instead of the hint. */
  error?: string | null
  icon?: ReactNode
  /** Shown at the end of the field, for example a button that clears it. */
  trailing?: ReactNode
  /** The number of visible lines. If undefined, the user can only enter a single line. */
  lines?: number
  className?: string
  ref?: Ref<HTMLInputElement> | Ref<HTMLTextAreaElement>
}

export function TextField({
  value,
  onChange,
  label,
  hideLabel,
  hint,
  error,
  icon,
  trailing,
  lines,
  className,
  ref,
  ...rest
}: TextFieldProps) {
  const id = useId()
  const naming = useLabelAttributes(hideLabel ? label : undefined)
  const note = error || hint
  const shared = {
    id,
    value,
    ...(label && !hideLabel ? {} : naming),
    'aria-invalid': error ? true : undefined,
    ...(note ? { 'aria-describedby': `${id}note` } : {}),
  }
  return (
    <div className={joinClassNames(styles.field, className)}>
      {label && !hideLabel && (
        <label htmlFor={id} className={styles.label}>
          {label}
        </label>
      )}
      <div className={styles.box}>
        {icon}
        {lines ? (
          <textarea
            {...(rest as ComponentProps<'textarea'>)}
            {...shared}
            ref={ref as Ref<HTMLTextAreaElement>}
            rows={lines}
            onChange={(event) => onChange(event.target.value)}
          />
        ) : (
          <input
            type="text"
            {...rest}
            {...shared}
            ref={ref as Ref<HTMLInputElement>}
            onChange={(event) => onChange(event.target.value)}
          />
        )}
        {trailing}
      </div>
      {note && (
        <div
          id={`${id}note`}
          className={error ? styles.error : styles.hint}
          role={error ? 'alert' : undefined}
        >
          {note}
        </div>
      )}
    </div>
  )
}
