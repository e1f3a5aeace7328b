import { useEffect, useState } from 'react'
import { CloudOff } from 'lucide-react'
import { Button } from '../parts/Button'
import { EmptyState } from '../parts/EmptyState'
import { Screen } from '../parts/Screen'
import { Spinner } from '../parts/Spinner'
import { useStoreState } from '../appStore'
import { toUserMessage } from '../window/toUserMessage'
import { aiArtApi, isAiArtNotOfferedError, type AiOptions, type AiUsage } from './aiArtApi'
import { AiStudio } from './studio/AiStudio'
import { useIsPaintingUnderWay } from './studio/paintingUnderWay'
import { useAiArtActions } from './useAiArtActions'
import { useRedirectToSignIn } from './useRedirectToSignIn'

/** How often the screen checks whether a new month, with a new allowance of paintings, has begun. */
const usageCheckMs = 60_000

/** The screen on which users order a painting of their photo or idea. */
export function CreateWithAiScreen() {
  const isSignedIn = useStoreState((state) => state.auth.isAuthenticated)
  const [options, setOptions] = useState<AiOptions | null>(null)
  const [usage, setUsage] = useState<AiUsage | null>(null)
  const [failure, setFailure] = useState<{ error: unknown } | null>(null)
  const [attempt, setAttempt] = useState(0)
  const isPainting = useIsPaintingUnderWay()
  const { sendToTv, addToCollection, modals } = useAiArtActions()
  useRedirectToSignIn('/create')

  useEffect(() => {
    let isWanted = true
    aiArtApi.getOptions().then(
      (read) => {
        if (!isWanted) return
        setOptions(read)
        setUsage(read.usage ?? null)
        setFailure(null)
      },
      (error: unknown) => {
        if (isWanted) setFailure({ error })
      },
    )
    return () => void (isWanted = false)
    // The options contain the user's allowance, so they are loaded again when a painting ends. A painting can reduce
    // the allowance even if the server's answer was lost.
  }, [isSignedIn, attempt, isPainting])

  const resetsAt = Date.parse(usage?.resetsAt ?? '')
  useEffect(() => {
    const readAgain = () => Date.now() >= resetsAt && setAttempt((count) => count + 1)
    const timer = window.setInterval(readAgain, usageCheckMs)
    return () => window.clearInterval(timer)
  }, [resetsAt])

  const tryAgain = () => {
    setFailure(null)
    setAttempt((count) => count + 1)
  }

  return (
    <>
      {/* The studio stays open when reading the options again fails, because a painting may be in progress. */}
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
          {failure ? (
            <EmptyState
              icon={<CloudOff />}
              title={failureText(failure.error)}
              action={!isAiArtNotOfferedError(failure.error) && <Button onClick={tryAgain}>Try again</Button>}
            />
          ) : (
            <EmptyState icon={<Spinner size={32} />} title="Loading…" />
          )}
        </Screen>
      )}
      {modals}
    </>
  )
}

const failureText = (error: unknown) =>
  isAiArtNotOfferedError(error)
    ? "Create with AI isn't available yet."
    : toUserMessage(error, "Couldn't load Create with AI. Check your connection.")
