import { useCallback, useRef, useState, type ReactNode } from 'react'
import toast from 'react-hot-toast'
import { tvKeyOf } from '../../../shared/tvKeys'
import { useGo } from '../../window/navigation'
import type { WindowTv } from '../../window/savedTvs'
import { useStore } from '../../appStore'
import { announceSendResult } from '../sending/sendResults'
import { AlreadyOnTvPrompt, type AlreadyOnTv } from './AlreadyOnTvPrompt'
import { findTvsWithArtwork, noPresences, presenceOn } from './tvsWithArtwork'
import { canSendToWall, groupSendTargets } from './sendTargets'
import { SendToContext, type OpenSendTo, type SendToRequest } from './sendToContext'
import { SendToModal } from './SendToModal'

/**
 * For this time after a send has begun, a second click doesn't repeat it. So a double-click sends an artwork only once.
 */
const doubleClickMs = 500

/**
 * Provides the "Send to…" dialog. The dialog asks for a TV, and passes the chosen TV to the caller's `onSendToTv`. If
 * the user chooses a wall, the wall's screen opens instead. If one TV is the only choice, the dialog is skipped.
 */
export function SendToProvider({ children }: { children: ReactNode }) {
  const { getState, getActions } = useStore()
  const go = useGo()
  const [request, setRequest] = useState<SendToRequest | null>(null)
  const [already, setAlready] = useState<(AlreadyOnTv & { turn: number }) | null>(null)
  /**
   * Counts the user's clicks on "Send to…". The host may still be checking whether the TV has the artwork when the user
   * clicks again. Then the card that offers to show the first artwork doesn't appear.
   */
  const turn = useRef(0)
  /**
   * The sends that a second click doesn't repeat (see `doubleClickMs`). The key consists of the artworks and the TV,
   * the value is the number of the click (`turn`).
   */
  const chosen = useRef(new Map<string, number>())

  /**
   * Sends the artworks to the TV. If there is only one artwork and the TV already has it, a card offers to show the
   * artwork instead.
   */
  const sendOrOfferToShow = useCallback(
    async (request: SendToRequest, tv: WindowTv) => {
      getActions().sendTargetTvKey.set(tvKeyOf(tv))
      const { images, presences, onSendToTv } = request
      const choice = JSON.stringify([tvKeyOf(tv), ...images.map(({ source, id }) => [source, id])])
      const isSecondClick = chosen.current.has(choice)
      const own = turn.current
      chosen.current.set(choice, own)
      const entry = presenceOn(tv, await presences)
      setTimeout(() => chosen.current.delete(choice), doubleClickMs)
      if (!entry) {
        if (!isSecondClick) onSendToTv(images, tv)
      }
      // The card also appears after the second click of a double-click, because the second click has closed the card
      // that the first click had opened.
      else if (own === turn.current) setAlready({ tv, entry, request, turn: own })
      // The user has already begun to send something else, so only a message appears, and not the card.
      else if (chosen.current.get(choice) === own) announceSendResult(tv, { skippedDuplicate: true })
    },
    [getActions],
  )

  const openSendTo = useCallback<OpenSendTo>(
    (given, { onSendToTv }) => {
      const images = given.filter((image) => image != null)
      if (images.length === 0) return
      turn.current++
      setAlready(null)
      const { tvManagement, walls, primaryTvKey } = getState()
      const tvs = tvManagement.selectedTVs
      if (tvs.length === 0) return void toast.error('No TVs saved. Add a TV in Settings first.')
      const isWallOffered =
        canSendToWall(images) && groupSendTargets(tvs, walls.items, primaryTvKey.value).walls.length > 0
      const presences = images.length === 1 ? findTvsWithArtwork(images[0]!) : Promise.resolve(noPresences)
      const request: SendToRequest = { images, onSendToTv, presences }
      if (tvs.length === 1 && !isWallOffered) void sendOrOfferToShow(request, tvs[0]!)
      else setRequest(request)
    },
    [getState, sendOrOfferToShow],
  )

  const close = () => setRequest(null)
  return (
    <SendToContext value={openSendTo}>
      {children}
      <SendToModal
        request={request}
        onClose={close}
        onChooseTv={(tv) => {
          close()
          if (request) void sendOrOfferToShow(request, tv)
        }}
        onChooseWall={(wall) => {
          close()
          go(`/walls/${encodeURIComponent(wall.id)}`, { state: { sendImages: request?.images } })
        }}
      />
      {already && (
        <AlreadyOnTvPrompt
          key={already.turn}
          {...already}
          onClose={() => setAlready((shown) => (shown === already ? null : shown))}
          onSendAgain={() => {
            setAlready(null)
            already.request.onSendToTv(already.request.images, already.tv)
          }}
        />
      )}
    </SendToContext>
  )
}
