import { Card } from '../../parts/Card'
import panel from './ArtSettingsPanel.module.css'
import styles from './ArtSettingsPlaceholder.module.css'

const Line = ({ width }: { width: string }) => <span className={styles.line} style={{ width }} />

/** Shown instead of the art settings while they aren't known. `note` says why. */
export function ArtSettingsPlaceholder({ note = null }: { note?: string | null }) {
  return (
    <div className={panel.cards}>
      <Card title="Display">
        {note && (
          <p role="status" className={panel.note}>
            {note}
          </p>
        )}
        {['22%', '16%', '19%'].map((width) => (
          <div key={width} aria-hidden className={styles.slider}>
            <Line width={width} />
            <Line width="44%" />
          </div>
        ))}
      </Card>
      <Card title="Motion Sensor">
        {['28%', '36%'].map((width) => (
          <div key={width} aria-hidden className={styles.group}>
            <Line width={width} />
            <div className={styles.pills}>
              <span />
              <span />
              <span />
            </div>
          </div>
        ))}
      </Card>
      <Card title="Slideshow">
        {['42%', '24%'].map((width) => (
          <div key={width} aria-hidden className={styles.toggle}>
            <Line width={width} />
            <span />
          </div>
        ))}
      </Card>
    </div>
  )
}
