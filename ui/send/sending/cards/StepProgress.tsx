import type { ReactNode } from 'react'
import { Check, Image, Monitor, X } from 'lucide-react'
import type { Orientation } from '../../../../shared/bridge/pictures'
import { Button } from '../../../parts/Button'
import { joinClassNames } from '../../../parts/joinClassNames'
import { Picture } from '../../../parts/Picture'
import { stepProgressTexts, type StepProgressState } from './stepProgressTexts'
import styles from './StepProgress.module.css'

export interface StepProgressProps extends StepProgressState {
  /** Shown until the picture at `previewUrl` has loaded. */
  thumbnailUrl?: string | null
  previewUrl?: string | null
  orientation?: Orientation
  /** Buttons that replace the progress bar. */
  actions?: ReactNode
  onCancel?: (() => void) | null
  className?: string
}

const badges = { error: <X />, done: <Check />, working: null }

/** The card that shows how far pictures are prepared, saved or sent. */
export function StepProgress({
  thumbnailUrl,
  previewUrl,
  orientation = 'landscape',
  actions,
  onCancel,
  className,
  ...progress
}: StepProgressProps) {
  const { state, heading, title, detail, done, count } = stepProgressTexts(progress)
  const badge = badges[state]
  return (
    <div role="status" className={joinClassNames(styles.card, className)}>
      <div className={styles.art}>
        <div className={joinClassNames(styles.frame, orientation === 'portrait' && styles.upright)}>
          {previewUrl ? (
            <Picture src={previewUrl} preview={thumbnailUrl} alt="" eager />
          ) : (
            <span className={styles.placeholder}>{title ? <Monitor /> : <Image />}</span>
          )}
          {badge && <span className={joinClassNames(styles.badge, styles[state])}>{badge}</span>}
        </div>
      </div>
      <div className={styles.texts}>
        {title && <div className={styles.eyebrow}>{heading}</div>}
        <div className={styles.title}>{title ?? heading}</div>
        <div className={styles.detail}>{detail}</div>
      </div>
      {actions ? (
        <div className={styles.actions}>{actions}</div>
      ) : (
        state !== 'error' && (
          <div className={styles.progress}>
            <div className={styles.track}>
              {done !== null && <div className={styles.fill} style={{ scale: `${done} 1` }} />}
              {state === 'working' && <div className={joinClassNames(styles.sweep, count && styles.wide)} />}
            </div>
            {count && <span className={styles.count}>{count}</span>}
            {onCancel && (
              <Button small onClick={onCancel}>
                Cancel
              </Button>
            )}
          </div>
        )
      )}
    </div>
  )
}
