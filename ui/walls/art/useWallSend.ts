import { useEffect, useRef, useState } from 'react'
import type { Wall } from '../../../shared/bridge/settings'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import { appStore } from '../../appStore'
import { hostBridge } from '../../bridge'
import { runSendOrShowError } from '../../send/sending/runSendOrShowError'
import { withPageKeptOpen } from '../../window/withPageKeptOpen'
import { announceWallResults, isSentToAllTvs } from '../../send/sending/sendResults'
import type { OpenWallTray } from './tray/wallTray'
import { recipientTvKeysOf, buildWallSendRequest } from './wallSend'

export interface SendStatus {
  status: 'waiting' | 'sending' | 'done' | 'failed'
  /**
   * Which of the TV's pictures is being sent. `index` starts at 0. There is no progress if the TV gets only one
   * picture.
   */
  progress?: { index: number; total: number }
}

export type SendStatuses = Readonly<Record<TvKey, SendStatus>>

const statusStaysMs = 1500
const none: SendStatuses = {}

/**
 * Returns `send`, which sends the art to the wall's TVs, and `statuses`, the progress on each TV. `statuses` also shows
 * sends that an automation has started. If all TVs got their art, `send` removes it from the tray.
 */
export function useWallSend(wall: Wall, { art, clearAfterSend, whileSending }: OpenWallTray, nameOf: NameOf) {
  const [statuses, setStatuses] = useState(none)
  /** The request of this screen that was started last, as JSON. Null once that request has ended. */
  const sending = useRef<string | null>(null)
  const cleaning = useRef<number | undefined>(undefined)

  useEffect(() => {
    const stop = hostBridge.walls.onSendProgress((event) => {
      const { tvKey, status } = event
      const progress =
        event.status === 'sending' && event.total > 1 ? { index: event.index, total: event.total } : undefined
      setStatuses((all) => ({ ...all, [tvKey]: { status, progress: progress ?? all[tvKey]?.progress } }))
      // Removes the status of a send that was started elsewhere, for example by an automation. The function `send`
      // below removes the statuses of its own requests.
      if (sending.current || status === 'sending') return
      const removeMark = (all: SendStatuses) => (all[tvKey]?.status === status ? without(all, tvKey) : all)
      window.setTimeout(() => setStatuses(removeMark), statusStaysMs)
    })
    return () => {
      stop()
      window.clearTimeout(cleaning.current)
    }
  }, [])

  const send = async () => {
    const request = buildWallSendRequest(wall, art)
    const content = JSON.stringify(request)
    // Ignores a second request with the same content, so that a double click doesn't send twice. Other art can be sent
    // in the meantime, because a TV that is off may take a while.
    if (!request || sending.current === content) return
    sending.current = content
    // Stops the timer of the previous send, which would remove the statuses of this send too early.
    window.clearTimeout(cleaning.current)
    const recipients = recipientTvKeysOf(request)
    setStatuses(Object.fromEntries(recipients.map((tvKey) => [tvKey, { status: 'waiting' }])))
    const tvs = appStore
      .getState()
      .tvManagement.selectedTVs.filter((tv) => recipients.includes(tvKeyOf(tv) ?? ''))
    // The window doesn't connect the TVs first. The host does this for each TV on its own, so that TVs that are on
    // don't wait for the others.
    const results = await whileSending(() =>
      runSendOrShowError(tvs, 'send to wall', () => withPageKeptOpen(() => hostBridge.walls.send(request))),
    )
    if (results) announceWallResults(results, nameOf)
    if (results && isSentToAllTvs(results)) clearAfterSend(art)
    if (sending.current !== content) return
    sending.current = null
    cleaning.current = window.setTimeout(() => setStatuses(none), statusStaysMs)
  }

  return { statuses, send }
}

function without(statuses: SendStatuses, tvKey: TvKey): SendStatuses {
  const { [tvKey]: _gone, ...others } = statuses
  return others
}

type NameOf = (tvKey: TvKey) => string
