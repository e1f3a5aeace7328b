import styles from '../Scenes.module.css'

const tvs = [
  { name: 'Den', look: 'dusk', upright: false },
  { name: 'Hall', look: 'garden', upright: true },
  { name: 'Bedroom', look: 'sea', upright: false },
] as const

/** A drawing of three TVs with art, shown while there are no scenes. */
export const NoScenesDrawing = () => (
  <span className={styles.home} aria-hidden>
    {tvs.map(({ name, look, upright }) => (
      <span key={name} className={styles.room}>
        <svg viewBox={upright ? '0 0 45 80' : '0 0 80 45'} className={styles[look]}>
          <rect width="100%" height="100%" />
          <circle cx={upright ? 30 : 56} cy={upright ? 22 : 13} r={5} />
          <path d={upright ? 'M0 50q12-14 24-4t21-4v38H0z' : 'M0 30q18-12 38-3t42-5v23H0z'} />
          <path d={upright ? 'M0 62q14-8 25 0t20-2v20H0z' : 'M0 38q22-8 44-1t36-3v11H0z'} />
        </svg>
        {name}
      </span>
    ))}
  </span>
)
