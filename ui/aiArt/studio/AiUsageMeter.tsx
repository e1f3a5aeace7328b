import styles from './AiUsageMeter.module.css'

/**
 * Shows how much of the month's allowance is used, and how many paintings are left after the one that the user is about
 * to order.
 */
export function AiUsageMeter({ remaining, limit }: { remaining: number; limit: number }) {
  const share = (count: number) => `${limit > 0 ? (100 * count) / limit : 0}%`
  return (
    <div className={styles.usage}>
      <p className={styles.line}>
        <span>This month</span>
        <span>
          {Math.max(0, remaining - 1)} of {limit} left after this
        </span>
      </p>
      <div
        role="meter"
        aria-label={`${remaining} of ${limit} paintings left this month`}
        aria-valuemin={0}
        aria-valuemax={limit}
        aria-valuenow={remaining}
        className={styles.meter}
      >
        <div className={styles.used} style={{ width: share(Math.max(0, limit - remaining)) }} />
        <div className={styles.thisOne} style={{ width: share(1) }} />
      </div>
      <p>This painting uses 1 · takes about a minute</p>
    </div>
  )
}
