import { CircleAlert, CircleCheck } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import toast, { resolveValue, useToasterStore, type Toast } from 'react-hot-toast'
import { unreadMessages } from '../window/unreadMessages'
import { Spinner } from './Spinner'
import { joinClassNames } from './joinClassNames'
import styles from './Toaster.module.css'
import { useIsUserActive } from './hooks/useIsUserActive'
import { useIsWindowFocused } from './hooks/useIsWindowFocused'
import { readingMs } from './readingMs'

const icons = {
  success: <CircleCheck />,
  error: <CircleAlert />,
  loading: <Spinner />,
  blank: null,
  custom: null,
}

const ERROR_MS = 6000
/** The shortest time for which a message stays visible after the user has returned to the window. */
const AFTER_RETURN_MS = 6000
/** How long a message needs to disappear. The animation in the style sheet takes as long. */
const LEAVING_MS = 180

/**
 * Shows the messages of `toast(…)`, `toast.success(…)`, `toast.error(…)` and `toast.loading(…)`. A message only
 * disappears while the user can see the window, and stays longer if it has a long text. Errors also wait for users who
 * have left the computer, for example to look at the TV while photos are sent. If the page ends before that, the next
 * page shows errors again, but no other messages, because they may be outdated. So use `toast.error` for everything that
 * the user must see.
 */
export function Toaster() {
  const { toasts } = useToasterStore({ error: { duration: ERROR_MS } })
  const isInFront = useIsWindowFocused()
  const isUserActive = useIsUserActive()
  useEffect(() => {
    for (const text of unreadMessages.read()) toast.error(text, { id: text })
  }, [])
  return (
    <div className={styles.list}>
      {toasts.map((shown) => (
        <ToastCard
          key={shown.id}
          shown={shown}
          isUserHere={isInFront && (isUserActive || shown.type !== 'error')}
        />
      ))}
    </div>
  )
}

function ToastCard({ shown, isUserHere }: { shown: Toast; isUserHere: boolean }) {
  const { id, type, message, duration = ERROR_MS, createdAt, visible } = shown
  const card = useRef<HTMLDivElement>(null)
  const [isHovered, setHovered] = useState(false)
  const [wasMissed, setMissed] = useState(() => unreadMessages.read().some((text) => text === message))
  if (!isUserHere && !wasMissed) setMissed(true)

  const unreadText = wasMissed && visible && type === 'error' && typeof message === 'string' ? message : null
  useEffect(() => {
    if (!unreadText) return
    unreadMessages.add(unreadText)
    return () => unreadMessages.delete(unreadText)
  }, [unreadText])

  useEffect(() => {
    if (!visible || !isUserHere || isHovered || duration === Infinity) return
    const forText = readingMs(card.current?.textContent ?? '')
    const staysMs = Math.max(duration, forText, wasMissed ? AFTER_RETURN_MS : 0)
    const timer = setTimeout(() => toast.dismiss(id), staysMs)
    return () => clearTimeout(timer)
  }, [id, duration, createdAt, visible, isHovered, isUserHere, wasMissed])

  useEffect(() => {
    if (visible) return
    const timer = setTimeout(() => toast.remove(id), LEAVING_MS)
    return () => clearTimeout(timer)
  }, [id, visible])

  return (
    <div className={joinClassNames(styles.place, !visible && styles.leaving)}>
      <div
        ref={card}
        {...shown.ariaProps}
        className={joinClassNames(styles.toast, styles[type], shown.className)}
        onMouseEnter={() => setHovered(true)}
        onMouseLeave={() => setHovered(false)}
      >
        {shown.icon ?? icons[type]}
        <div>{resolveValue(message, shown)}</div>
      </div>
    </div>
  )
}
