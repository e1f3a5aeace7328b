import { useCallback, useEffect, useRef, useState } from 'react'
import { SendCard } from './sendCard'
import {
  assertSendable,
  sendImage,
  sendPreparedImage,
  type ImageToSend,
  type PreparedImage,
} from './singleSend'

/**
 * Returns functions that send one picture to one TV, and show the progress on a card. The functions throw errors
 * instead of showing them. If the user leaves the screen, the send continues, but its card disappears.
 */
export function useSingleSend() {
  const [running, setRunning] = useState(0)
  const cards = useRef(new Set<SendCard>())

  const withSendCard = useCallback(async <T>(work: (card: SendCard) => Promise<T>): Promise<T> => {
    const card = new SendCard()
    cards.current.add(card)
    setRunning((count) => count + 1)
    try {
      return await work(card)
    } finally {
      card.close()
      cards.current.delete(card)
      setRunning((count) => count - 1)
    }
  }, [])

  useEffect(() => {
    const open = cards.current
    return () => open.forEach((card) => card.close())
  }, [])

  const sendPreparedImageToTV = useCallback(
    async (prepared: PreparedImage) => {
      assertSendable(prepared)
      return withSendCard((card) => sendPreparedImage(prepared, card))
    },
    [withSendCard],
  )
  const sendImageToTV = useCallback(
    (wanted: ImageToSend) => withSendCard((card) => sendImage(wanted, card)),
    [withSendCard],
  )
  return {
    isSending: running > 0,
    sendImageToTV,
    sendPreparedImageToTV,
    /** Opens a progress card, passes it to `work`, and closes the card when `work` has ended. */
    withSendCard,
  }
}
