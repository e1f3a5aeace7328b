import { useState, type FormEvent, type ReactNode } from 'react'
import toast from 'react-hot-toast'
import { useNavigate } from 'react-router'
import { BackButton } from '../parts/BackButton'
import { Button } from '../parts/Button'
import { Notice } from '../parts/Notice'
import { Screen } from '../parts/Screen'
import { usePrepareGoIfStillHere } from '../window/history/navigation'
import { serverErrorText } from '../window/requestFailure'
import { toUserMessage } from '../window/toUserMessage'
import styles from './ChangeCredentialForm.module.css'

/** The messages of all attempts have this id, so that a success replaces the last error message. */
const toastId = 'change-credential'

interface ChangeCredentialFormProps {
  title: string
  subtitle: string
  submitLabel: string
  busyLabel: string
  isReady: boolean
  /** The message after a success. */
  success: string
  /** The error message if neither the server's answer nor the error has a text for the user. */
  fallback: string
  send(): Promise<unknown>
  children: ReactNode
}

/**
 * The form for changing the email address or the password. The submit button calls `send`. If that succeeds and the
 * form is still open, the account screen opens.
 */
export function ChangeCredentialForm(props: ChangeCredentialFormProps) {
  const { title, subtitle, submitLabel, busyLabel, isReady, success, fallback, send, children } = props
  const navigate = useNavigate()
  const goIfStillHere = usePrepareGoIfStillHere()
  const [isSending, setSending] = useState(false)
  const [error, setError] = useState('')

  const submit = async (event: FormEvent) => {
    event.preventDefault()
    if (!isReady || isSending) return
    setSending(true)
    setError('')
    const goOn = goIfStillHere()
    try {
      await send()
      toast.success(success, { id: toastId })
      goOn('/account')
    } catch (failure) {
      const text = serverErrorText(failure) ?? toUserMessage(failure, fallback)
      setError(text)
      toast.error(text, { id: toastId })
    }
    setSending(false)
  }

  return (
    <Screen
      narrow
      title={title}
      subtitle={subtitle}
      leading={<BackButton onClick={() => void navigate('/account')} />}
    >
      {/* Any change in a field hides the last error message. */}
      <form className={styles.form} noValidate onSubmit={submit} onInput={() => setError('')}>
        {children}
        {error && <Notice tone="danger">{error}</Notice>}
        <Button type="submit" variant="primary" busy={isSending} disabled={!isReady}>
          {isSending ? busyLabel : submitLabel}
        </Button>
      </form>
    </Screen>
  )
}
