import type { ReactNode } from 'react'
import type { UpdaterState } from '../../shared/bridge/updates'
import { hostBridge } from '../bridge'
import { Button } from '../parts/Button'
import { Card } from '../parts/Card'
import { ProgressBar } from '../parts/ProgressBar'
import { Row } from '../parts/Row'
import { runUpdateRequestOrShowError, failureMessages } from '../updates/runUpdateRequestOrShowError'
import { downloadUpdateIfConfirmed } from '../updates/downloadUpdateIfConfirmed'
import { useUpdater } from '../updates/useUpdater'
import styles from './UpdateSettings.module.css'

export function UpdateSettings() {
  const updater = useUpdater()
  const { status, info, error, progress, resolution } = updater

  const install = () => runUpdateRequestOrShowError(updater.installUpdate, failureMessages.install)
  const moveIfConfirmed = async () => {
    if (await askToMove(resolution))
      await runUpdateRequestOrShowError(updater.moveToApplications, failureMessages.move)
  }

  const version = info?.version ? ` v${info.version}` : ''
  const checkButton = (
    <Button small onClick={updater.checkForUpdates}>
      Check for Updates
    </Button>
  )
  const views: Record<UpdaterState['status'], [line: ReactNode, button: ReactNode]> = {
    checking: [
      'Checking for updates...',
      <Button small busy>
        Checking...
      </Button>,
    ],
    idle: ['Check for available updates', checkButton],
    available: [
      `Update${version} is available to download`,
      <Button small variant="primary" onClick={() => downloadUpdateIfConfirmed(info)}>
        Download Update
      </Button>,
    ],
    downloading: [
      <>
        Downloading update{version}... {progress}%
        <ProgressBar label="Download progress" fraction={progress / 100} className={styles.progress} />
      </>,
      <Button small disabled>
        Downloading...
      </Button>,
    ],
    ready: [
      `Update${version} is ready to install`,
      <Button small variant="primary" onClick={install}>
        Restart &amp; Update
      </Button>,
    ],
    installing: [null, null],
    error: [
      resolution?.detail || error || 'Failed to check for updates',
      resolution?.canMoveToApplications ? (
        <Button small onClick={moveIfConfirmed}>
          Move to Applications
        </Button>
      ) : (
        <Button small onClick={updater.checkForUpdates}>
          Try Again
        </Button>
      ),
    ],
    unsupported: ['Auto-updater is not available for this build', checkButton],
  }
  const [line, button] = views[status]
  return (
    <Card title="Updates">
      <Row title="Software Updates" description={line}>
        {button}
      </Row>
    </Card>
  )
}

function askToMove(resolution: UpdaterState['resolution']): Promise<boolean> {
  return hostBridge.dialog.confirm({
    title: 'Move Orvella to Applications?',
    message: 'Move Orvella to Applications?',
    detail: [
      'Orvella is currently running from:',
      resolution?.bundlePath || 'the current location',
      '',
      'Moving it to:',
      resolution?.applicationsPath || '/Applications/Orvella.app',
      '',
      'This fixes macOS auto-update issues caused by running from a read-only or translocated copy.',
    ].join('\n'),
    buttons: ['Cancel', 'Move to Applications'],
    defaultId: 1,
    cancelId: 0,
    type: 'question',
  })
}
