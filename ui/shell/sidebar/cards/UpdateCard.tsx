import { useEffect, useState } from 'react'
import { Download } from 'lucide-react'
import toast from 'react-hot-toast'
import type { UpdateStatus } from '../../../../shared/bridge/application'
import { hostBridge } from '../../../bridge'
import { Button } from '../../../parts/Button'
import { ProgressBar } from '../../../parts/ProgressBar'
import { toUserMessage } from '../../../window/toUserMessage'
import { runUpdateRequestOrShowError, failureMessages } from '../../../updates/runUpdateRequestOrShowError'
import { useUpdater } from '../../../updates/useUpdater'
import { SidebarCard } from './SidebarCard'
import styles from './SidebarCard.module.css'

export function UpdateCard() {
  const { status, progress, downloadUpdate, installUpdate } = useUpdater()
  const [isBusy, setBusy] = useState(false)
  useFailureMessages()

  const begin = async (...step: Parameters<typeof runUpdateRequestOrShowError>) => {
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
            onClick={() => begin(downloadUpdate, failureMessages.download)}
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
            onClick={() => begin(installUpdate, failureMessages.install)}
          >
            Restart to Update
          </Button>
        </SidebarCard>
      )
    default:
      return null
  }
}

/** Shows a message when a download or an installation has failed, because the card isn't visible then. */
function useFailureMessages() {
  useEffect(() => {
    if (hostBridge.isStoreBuild) return
    let before: UpdateStatus = 'idle'
    return hostBridge.updater.onStatusChange(({ status, error }) => {
      const wasAtWork = before === 'downloading' || before === 'installing'
      before = status
      if (status === 'error' && wasAtWork) {
        toast.error(toUserMessage(error, "The update couldn't be installed."), { duration: 8000 })
      }
    })
  }, [])
}
