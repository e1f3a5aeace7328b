import { useState } from 'react'
import { Download } from 'lucide-react'
import { Button } from '../../../parts/Button'
import { ProgressBar } from '../../../parts/ProgressBar'
import { runUpdateRequestOrShowError, failureMessages } from '../../../updates/runUpdateRequestOrShowError'
import { useUpdater } from '../../../updates/useUpdater'
import { SidebarCard } from './SidebarCard'
import styles from './SidebarCard.module.css'

export function UpdateCard() {
  const { status, progress, downloadUpdate, installUpdate } = useUpdater()
  const [isBusy, setBusy] = useState(false)

  const runWhileBusy = async (...step: Parameters<typeof runUpdateRequestOrShowError>) => {
    setBusy(true)
    await runUpdateRequestOrShowError(...step)
    setBusy(false)
  }

  const icon = <Download aria-hidden />
  switch (status) {
    case 'available':
      return (
        <SidebarCard title="Update Available" icon={icon}>
          <Button
            small
            busy={isBusy}
            className={styles.action}
            onClick={() => runWhileBusy(downloadUpdate, failureMessages.download)}
          >
            Download
          </Button>
        </SidebarCard>
      )
    case 'downloading':
      return (
        <SidebarCard title="Downloading" icon={icon}>
          <ProgressBar label="Download progress" fraction={progress / 100} />
          <span className={styles.text}>{progress}%</span>
        </SidebarCard>
      )
    case 'ready':
      return (
        <SidebarCard title="Update Ready" icon={icon}>
          <Button
            small
            variant="primary"
            busy={isBusy}
            className={styles.action}
            onClick={() => runWhileBusy(installUpdate, failureMessages.install)}
          >
            Restart to Update
          </Button>
        </SidebarCard>
      )
    default:
      return null
  }
}
