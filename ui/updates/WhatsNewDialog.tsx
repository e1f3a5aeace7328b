import { Button } from '../parts/Button'
import { Dialog } from '../parts/Dialog'
import { Tag, type Tone } from '../parts/Tag'
import { appVersion } from '../window/appVersion'
import { formatReleaseDate, releaseNoteTypeLabels, visibleReleases } from './releases'
import styles from './WhatsNewDialog.module.css'

const tones: Record<string, Tone> = { new: 'success', improved: 'pending' }

export function WhatsNewDialog({ isOpen, onClose }: { isOpen: boolean; onClose(): void }) {
  return (
    <Dialog
      isOpen={isOpen}
      title="What's New"
      onClose={onClose}
      actions={
        <Button variant="primary" autoFocus onClick={onClose}>
          Got it
        </Button>
      }
    >
      <p className={styles.version}>You&apos;re on Orvella {appVersion}</p>
      <Releases />
    </Dialog>
  )
}

function Releases() {
  const releases = visibleReleases()
  if (releases.length === 0) return <p className={styles.none}>No release notes yet.</p>
  return releases.map(({ version, date, notes }) => (
    <section key={version} className={styles.release}>
      <header>
        <h3>Version {version}</h3>
        <span className={styles.date}>{formatReleaseDate(date)}</span>
      </header>
      <ul>
        {notes.map(({ type, text }) => (
          <li key={text}>
            <Tag tone={tones[type]}>{releaseNoteTypeLabels[type] ?? type}</Tag>
            <span>{text}</span>
          </li>
        ))}
      </ul>
    </section>
  ))
}
