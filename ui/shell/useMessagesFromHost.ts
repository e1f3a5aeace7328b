import { useEffect } from 'react'
import toast from 'react-hot-toast'
import { hostBridge } from '../bridge'
import { useIsWindowFocused } from '../parts/hooks/useIsWindowFocused'

/** Shows what the host tells the user. These messages wait on the host until the user looks at the window. */
export function useMessagesFromHost(): void {
  const isInFront = useIsWindowFocused()
  useEffect(() => {
    if (!isInFront) return
    const takeAndShowMessages = () =>
      hostBridge.window.takeUserMessages().then(
        (texts) => texts.forEach((text) => toast.error(text, { duration: 8000 })),
        (error: unknown) => console.error("The host's messages couldn't be read:", error),
      )
    void takeAndShowMessages()
    return hostBridge.window.onUserMessage(() => void takeAndShowMessages())
  }, [isInFront])
}
