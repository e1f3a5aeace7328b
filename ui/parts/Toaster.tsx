import { CircleAlert, CircleCheck } from 'lucide-react'
import { resolveValue, Toaster as ToastList, type Toast } from 'react-hot-toast'
import { Spinner } from './Spinner'
import { classes } from './classes'
import styles from './Toaster.module.css'

const icons = {
  success: <CircleCheck />,
  error: <CircleAlert />,
  loading: <Spinner />,
  blank: null,
  custom: null,
}

/** Shows the messages of `toast(…)`, `toast.success(…)`, `toast.error(…)` and `toast.loading(…)`. */
export function Toaster() {
  return (
    <ToastList
      position="bottom-left"
      containerClassName={styles.list}
      toastOptions={{ removeDelay: 180, error: { duration: 6000 } }}
    >
      {(toast) => <ToastCard toast={toast} />}
    </ToastList>
  )
}

function ToastCard({ toast }: { toast: Toast }) {
  return (
    <div
      {...toast.ariaProps}
      className={classes(styles.toast, styles[toast.type], !toast.visible && styles.leaving, toast.className)}
    >
      {toast.icon ?? icons[toast.type]}
      <div>{resolveValue(toast.message, toast)}</div>
    </div>
  )
}
