import { useCallback, useRef, useState, type ReactNode } from 'react'
import toast from 'react-hot-toast'
import { tvKeyOf } from '../../../shared/tvKeys'
import { useGo } from '../../window/place'
import type { WindowTv } from '../../window/savedTvs'
import { useStore } from '../../window/store/appStore'
import { AlreadyOnTvPrompt, type AlreadyOnTv } from './AlreadyOnTvPrompt'
import { lookUpPresence, presenceOn } from './presence'
import { canHangOnWall, SendToContext, sendToPlaces, type OpenSendTo, type SendToRequest } from './sendTo'
import { SendToModal } from './SendToModal'

/**
 * Lets the user choose a TV for artworks, and calls the caller's `onSendToTv` with it. If the user chooses a wall, its
 * screen opens instead. If there is only one TV and no wall to choose, the TV is chosen automatically.
 */
export function SendToProvider({ children }: { children: ReactNode }) {
  const { getState, getActions } = useStore()
  const go = useGo()
  const [request, setRequest] = useState<SendToRequest | null>(null)
  const [already, setAlready] = useState<AlreadyOnTv | null>(null)
  const turn = useRef(0)

  const send = useCallback(
    ({ images, onSendToTv }: SendToRequest, tv: WindowTv) => {
      getActions().sendTargetTvKey.set(tvKeyOf(tv))
      onSendToTv(images, tv)
    },
    [getActions],
  )

  /** Sends the artworks. If there is only one and the TV already has it, a card offers to show it instead. */
  const choose = useCallback(
    async (request: SendToRequest, tv: WindowTv) => {
      const current = turn.current
      const entry = presenceOn(tv, await request.presences)
      // Stops if the user has started another send in the meantime.
      if (current !== turn.current) return
      if (entry) setAlready({ tv, entry, request })
      else send(request, tv)
    },
    [send],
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
        canHangOnWall(images) && sendToPlaces(tvs, walls.items, primaryTvKey.value).walls.length > 0
      const request: SendToRequest = { images, onSendToTv, presences: lookUpPresence(images) }
      if (tvs.length === 1 && !isWallOffered) void choose(request, tvs[0]!)
      else setRequest(request)
    },
    [getState, choose],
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
          if (request) void choose(request, tv)
        }}
        onChooseWall={(wall) => {
          close()
          go(`/walls/${encodeURIComponent(wall.id)}`, { state: { sendImages: request?.images } })
        }}
      />
      {already && (
        <AlreadyOnTvPrompt
          key={`${already.tv.ip} ${already.entry.contentId}`}
          {...already}
          onClose={() => setAlready(null)}
          onSendAgain={() => {
            setAlready(null)
            send(already.request, already.tv)
          }}
        />
      )}
    </SendToContext>
  )
}
