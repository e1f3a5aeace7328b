import styles from './CollectionCardSkeleton.module.css'

/** Placeholders for collection cards that are still loading. */
export const CollectionCardSkeleton = ({ count = 4 }: { count?: number }) => (
  <div aria-hidden className={styles.cards}>
    {Array.from({ length: count }, (_, index) => (
      <div key={index} className={styles.card}>
        <span className={styles.badge} />
        <span className={styles.circle} />
        <span className={styles.title} />
        <span className={styles.subtitle} />
      </div>
    ))}
  </div>
)
