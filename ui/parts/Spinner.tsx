import styles from './Spinner.module.css'

interface SpinnerProps {
  /** Said to those who can't see it; leave it out where a text beside it already says so. */
  label?: string
  size?: number
}

/** Appears only when waiting takes long enough to be noticed. */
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
