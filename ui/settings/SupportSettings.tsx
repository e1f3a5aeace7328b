import { useState } from 'react'
import { X } from 'lucide-react'
import toast from 'react-hot-toast'
import { hostBridge } from '../bridge'
import { Button } from '../parts/Button'
import { Card } from '../parts/Card'
import { IconButton } from '../parts/IconButton'
import { Row } from '../parts/Row'
import { TextField } from '../parts/TextField'
import { useStoreState } from '../appStore'
import { toUserMessage } from '../window/toUserMessage'
import styles from './SupportSettings.module.css'

const reportFailed = 'Failed to send diagnostic report'

export function SupportSettings() {
  const openMailApplication = async () => {
    const address = window.hostValues?.supportAddress
    try {
      await hostBridge.shell.openExternal(
        `mailto:${address}?subject=${encodeURIComponent('Orvella Desktop Support')}`,
      )
    } catch (error) {
      console.error('Failed to open the mail application:', error)
      toast.error(`No mail application opened. Write to ${address}.`)
    }
  }
  return (
    <Card title="Support">
      <Row title="Support & Feedback" description="Have questions or feedback? We'd love to hear from you.">
        <Button small onClick={openMailApplication}>
          Contact Support
        </Button>
      </Row>
      <DiagnosticReport />
    </Card>
  )
}

function DiagnosticReport() {
  const accountEmail = useStoreState((state) => state.auth.user?.email)
  const autoReconnect = useStoreState((state) => state.autoReconnectEnabled.value)
  const [typedEmail, setTypedEmail] = useState<string | null>(null)
  const email = typedEmail ?? accountEmail ?? ''
  const [isSending, setSending] = useState(false)

  const sendReport = async () => {
    setSending(true)
    try {
      const answer = await hostBridge.diagnostics.sendReport({ email, autoReconnect })
      if (answer.success) toast.success('Diagnostic report sent')
      else toast.error(toUserMessage(answer.error, reportFailed))
    } catch (error) {
      console.error('Failed to send diagnostic report:', error)
      toast.error(reportFailed)
    }
    setSending(false)
  }

  return (
    <Row
      className={styles.report}
      title="Diagnostic Report"
      description="Send a diagnostic report to help us troubleshoot TV connection, collection sync, and automation issues."
    >
      <TextField
        label="Your email (optional)"
        hideLabel
        type="email"
        placeholder="Your email (optional)"
        disabled={isSending}
        value={email}
        onChange={setTypedEmail}
        trailing={
          email &&
          !isSending && (
            <IconButton
              small
              tabIndex={-1}
              label="Clear email"
              icon={<X />}
              onClick={() => setTypedEmail('')}
            />
          )
        }
      />
      <Button busy={isSending} onClick={sendReport}>
        {isSending ? 'Sending...' : 'Send Report'}
      </Button>
    </Row>
  )
}
