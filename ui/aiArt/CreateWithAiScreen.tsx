import { useEffect, useState } from 'react'
import { CloudOff } from 'lucide-react'
import { EmptyState } from '../parts/EmptyState'
import { Screen } from '../parts/Screen'
import { Spinner } from '../parts/Spinner'
import { RequestFailure } from '../window/requestFailure'
import { useStoreState } from '../window/store/appStore'
import { toUserMessage } from '../window/toUserMessage'
import { aiArtApi, type AiOptions, type AiUsage } from './aiArtApi'
import { AiStudio } from './studio/AiStudio'
import { useAiArtActions } from './useAiArtActions'
import { useSignInFirst } from './useSignInFirst'

/** The user's photo or idea becomes a painting for the Frame. */
export function CreateWithAiScreen() {
  const isSignedIn = useStoreState((state) => state.auth.isAuthenticated)
  const [options, setOptions] = useState<AiOptions | null>(null)
  const [usage, setUsage] = useState<AiUsage | null>(null)
  const [message, setMessage] = useState<string | null>(null)
  const { sendToTv, addToCollection, modals } = useAiArtActions()
  useSignInFirst('/create')

  useEffect(() => {
    let isWanted = true
    aiArtApi.getOptions().then(
      (read) => {
        if (!isWanted) return
        setOptions(read)
        setUsage(read.usage ?? null)
        setMessage(null)
      },
      (error: unknown) => {
        if (isWanted) setMessage(unavailableText(error))
      },
    )
    return () => void (isWanted = false)
  }, [isSignedIn])

  return (
    <>
      {/* Read again, the options may fail while a painting is on its way: the studio stays. */}
      {options ? (
        <AiStudio
          options={options}
          usage={usage}
          onUsage={setUsage}
          sendToTv={sendToTv}
          addToCollection={addToCollection}
        />
      ) : (
        <Screen title="Create with AI">
          {message ? (
            <EmptyState icon={<CloudOff />} title={message} />
          ) : (
            <EmptyState icon={<Spinner size={32} />} title="Loading…" />
          )}
        </Screen>
      )}
      {modals}
    </>
  )
}

const unavailableText = (error: unknown) =>
  error instanceof RequestFailure && (error.status === 404 || error.status === 403)
    ? "Create with AI isn't available yet."
    : toUserMessage(error, "Couldn't load Create with AI. Check your connection.")
