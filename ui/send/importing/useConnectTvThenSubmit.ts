import { useEffect, useState } from 'react'
import { useGetUnmountSignal } from '../../parts/hooks/useGetUnmountSignal'
import { useStableCallbacks } from '../../parts/hooks/useStableCallbacks'
import { keepPageOpen } from '../../window/withPageKeptOpen'
import { connectForSendOrShowError } from '../sending/runSendOrShowError'
import type { Destination } from '../sending/delivery'

/**
 * Returns a function that connects the TV of a destination, waits until `mustWait` is false, and then calls
 * `onSubmit`. If the TV can't be connected, `onSubmit` isn't called.
 */
export function useConnectTvThenSubmit(onSubmit: (destination: Destination) => void, mustWait: boolean) {
  /**
   * "ordered" as soon as the user has clicked "Send". "connecting" if the TV isn't connected yet and Orvella connects it.
   * Otherwise null.
   */
  const [phase, setPhase] = useState<'ordered' | 'connecting' | null>(null)
  /** The destination whose TV is connected, while the user is still changing photos. Otherwise null. */
  const [ready, setReady] = useState<Destination | null>(null)
  const leaving = useGetUnmountSignal()

  const submitOnceReady = async ({ tv, collection }: Destination) => {
    if (!tv) return setReady({ tv, collection })
    setPhase('ordered')
    const reached = await connectForSendOrShowError(tv, {
      onConnecting: () => setPhase('connecting'),
      signal: leaving(),
    })
    if (reached) setReady({ tv: reached, collection })
    setPhase(null)
  }

  // Calls the latest `onSubmit`, because the user can adjust and add photos while the TV is being connected.
  const { submit } = useStableCallbacks({ submit: onSubmit })
  useEffect(() => {
    if (!ready || mustWait) return
    setReady(null)
    submit(ready)
  }, [ready, mustWait, submit])

  const isBusy = phase !== null || ready !== null
  useEffect(() => (isBusy ? keepPageOpen() : undefined), [isBusy])
  return { submitOnceReady, isConnecting: phase === 'connecting', isBusy }
}
