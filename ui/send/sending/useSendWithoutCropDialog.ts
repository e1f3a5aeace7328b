import { useCallback } from 'react'
import toast from 'react-hot-toast'
import { sendFailureMessage } from '../../window/sendFailureMessage'
import { announceSendResults } from './sendResults'
import type { ImageToSend } from './singleSend'
import { useSingleSend } from './useSingleSend'

/** Returns a function that sends a picture without opening the crop dialog, and shows a message about the result. */
export function useSendWithoutCropDialog() {
  const { sendImageToTV } = useSingleSend()
  return useCallback(
    async (wanted: ImageToSend) => {
      try {
        announceSendResults((await sendImageToTV(wanted)).uploads)
      } catch (error) {
        console.error('Failed to send a picture to a TV:', error)
        toast.error(sendFailureMessage(error, wanted.tv, 'send picture'))
      }
    },
    [sendImageToTV],
  )
}
