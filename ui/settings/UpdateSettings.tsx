import { useEffect, useRef, type ReactNode } from 'react'
import type { UpdaterState } from '../../shared/bridge/application'
import { hostBridge } from '../bridge'
import { Button } from '../parts/Button'
import { Card } from '../parts/Card'
import { ProgressBar } from '../parts/ProgressBar'
import { Row } from '../parts/Row'
import { toUserMessage } from '../window/toUserMessage'
import { startUpdateStep, failureMessages } from '../updates/startUpdateStep'
import { showUpdateOutcome, showUpToDateMessage } from '../updates/checkForUpdates'
import { tellAboutUpdate } from '../updates/tellAboutUpdate'
import { downloadUpdateIfConfirmed } from '../updates/downloadUpdateIfConfirmed'
import { useUpdater } from '../updates/useUpdater'
import styles from './UpdateSettings.module.css'

export function UpdateSettings() {
  const updater = useUpdater()
  const { status, info, error, progress, resolution } = updater
  const check = useCheck(updater)

  const install = () => startUpdateStep(updater.installUpdate, failureMessages.install)
  const move = async () => {
    if (await askToMove(resolution)) await startUpdateStep(updater.moveToApplications, failureMessages.move)
  }

  const version = info?.version ? ` v${info.version}` : ''
  const checkButton = (
    <Button small onClick={check}>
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
        <ProgressBar label="Download progress" value={progress / 100} className={styles.progress} />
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
        <Button small onClick={move}>
          Move to Applications
        </Button>
      ) : (
        <Button small onClick={check}>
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

/**
 * Returns a function that looks for an update and tells the user the result. If there is no update, the host says so
 * twice: in its answer and in an event. `isAsked` prevents a second message.
 */
function useCheck({ status, checkForUpdates }: ReturnType<typeof useUpdater>) {
  const isAsked = useRef(false)
  const takeMark = () => {
    const wasAsked = isAsked.current
    isAsked.current = false
    return wasAsked
  }

  useEffect(() => {
    if (['idle', 'available', 'downloading', 'ready', 'error'].includes(status) && takeMark()) {
      if (status === 'idle') void showUpToDateMessage()
    }
  }, [status])

  return async () => {
    isAsked.current = true
    try {
      const answer = await checkForUpdates()
      // With any other status, such as "checking", there is no result yet. An event brings the result later.
      if (!['idle', 'available', 'error', 'unsupported'].includes(answer.status)) return
      if (takeMark() || answer.status !== 'idle') await showUpdateOutcome(answer)
    } catch (failure) {
      takeMark()
      console.error('Update check failed:', failure)
      await tellAboutUpdate(toUserMessage(failure, 'Failed to check for updates'))
    }
  }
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
