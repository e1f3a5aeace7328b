import styles from './Spinner.module.css'

interface SpinnerProps {
  /** Text for screen readers. Leave it out if a text beside the spinner says the same. */
  label?: string
  size?: number
}

/**
 * An animation that shows that work is running. Appears after a short delay, so that it doesn't flicker when the work
 * is quick.
 */
export function Spinner({ label, size }: SpinnerProps) {
  return (
    <span
      className={styles.spinner}
      style={size ? { width: size, height: size } : undefined}
      role={label ? 'status' : undefined}
      aria-label={label}
      aria-hidden={label ? undefined : true}
    />
  )
}
