import { useEffect, useId, useState } from 'react'
import { CircleAlert, Hourglass, X } from 'lucide-react'
import type { TvAuthorizationPrompt } from '../../../shared/bridge/tv'
import { hostBridge } from '../../bridge'
import { Button } from '../../parts/Button'
import { joinClassNames } from '../../parts/joinClassNames'
import { IconButton } from '../../parts/IconButton'
import { nameTooltipAttributes } from '../../parts/TooltipLayer'
import { useDelayedNull } from '../../parts/hooks/useDelayedNull'
import styles from './TvAuthPrompt.module.css'

type ShownPrompt = Exclude<TvAuthorizationPrompt, { phase: 'authorization_complete' }>

/**
 * The delay before the user is asked to allow Orvella on the TV. A TV that has allowed Orvella before usually connects
 * within this time, so the prompt would only flicker. Errors are shown at once.
 */
const patienceMs = 700

/**
 * Shown on every screen of the main window while a TV is pairing: says what the user must do on the TV, or why pairing
 * has failed. The buttons only hide the prompt; they don't stop pairing.
 */
export function TvAuthPrompt() {
  const [prompt, setPrompt] = useState<ShownPrompt | null>(null)
  const shown = useDelayedNull(prompt, 200)
  const titleId = useId()

  useEffect(() => {
    let waiting: number | undefined
    const take = (event: TvAuthorizationPrompt | null) => {
      if (!event) return
      window.clearTimeout(waiting)
      if (event.phase === 'authorization_complete') setPrompt(null)
      else if (event.waiting) waiting = window.setTimeout(() => setPrompt(event), patienceMs)
      else setPrompt(event)
    }
    const stop = hostBridge.tvConnection.onAuthorizationPrompt(take)
    // Gets a prompt that the host sent while this page was still loading. This happens above all after the onboarding.
    hostBridge.tvConnection.getAuthorizationPrompt().then(take, () => {})
    return () => {
      window.clearTimeout(waiting)
      stop()
    }
  }, [])

  if (!shown) return null
  const hide = () => {
    setPrompt(null)
    hostBridge.tvConnection.closeAuthorizationPrompt().catch(() => {})
  }
  return (
    <div
      role="dialog"
      aria-live="polite"
      aria-labelledby={titleId}
      className={joinClassNames(styles.card, prompt === null && styles.leaving)}
    >
      <IconButton
        small
        label="Dismiss TV authorization prompt"
        icon={<X />}
        className={styles.close}
        onClick={hide}
      />
      {shown.waiting ? (
        <Hourglass aria-hidden className={styles.waiting} />
      ) : (
        <CircleAlert aria-hidden className={styles.failed} />
      )}
      <div className={styles.text}>
        <h2 id={titleId}>
          {shown.tv?.name && (
            <span className={styles.tv} {...nameTooltipAttributes(shown.tv.name)}>
              {shown.tv.name}
            </span>
          )}
          {shown.title}
        </h2>
        <p {...nameTooltipAttributes(shown.message)}>{shown.message}</p>
      </div>
      <Button small variant={shown.status === 'error' ? 'danger' : 'plain'} onClick={hide}>
        {shown.waiting ? 'Keep Waiting in Background' : 'Dismiss'}
      </Button>
    </div>
  )
}
