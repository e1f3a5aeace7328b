import styles from './ArtistCards.module.css'

/** Placeholders for the cards of artists that are still loading. */
export function ArtistCardSkeleton({ count = 6 }: { count?: number }) {
  return (
    <div aria-hidden className={styles.cards}>
      {Array.from({ length: count }, (_, place) => (
        <div key={place} className={styles.skeleton}>
          <span className={styles.portrait} />
          <span className={styles.name} />
          <span className={styles.life} />
        </div>
      ))}
    </div>
  )
}
