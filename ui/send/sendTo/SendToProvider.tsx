import { useCallback, useState, type ReactNode } from 'react'
import { useGo } from '../../window/place'
import type { WindowTv } from '../../window/savedTvs'
import { useStore } from '../../window/store/appStore'
import { canHangOnWall, SendToContext, sendToPlaces, type OpenSendTo, type SendToRequest } from './sendTo'
import { SendToModal } from './SendToModal'

/** Asks for the TV of artworks, where there is a choice, and hands it back to who wants to send them. */
export function SendToProvider({ children }: { children: ReactNode }) {
  const { getState, getActions } = useStore()
  const go = useGo()
  const [request, setRequest] = useState<SendToRequest | null>(null)

  const choose = useCallback(
    ({ images, onSendToTv }: SendToRequest, tv: WindowTv) => {
      getActions().sendTargetTvIp.set(tv.ip)
      onSendToTv(images, tv)
    },
    [getActions],
  )

  const openSendTo = useCallback<OpenSendTo>(
    (given, { onSendToTv }) => {
      const images = given.filter((image) => image != null)
      if (images.length === 0) return
      const { tvManagement, walls, primaryTvIp } = getState()
      const tvs = tvManagement.selectedTVs
      const isWallOffered =
        canHangOnWall(images) && sendToPlaces(tvs, walls.items, primaryTvIp.value).walls.length > 0
      if (tvs.length === 0) onSendToTv(images, null)
      else if (tvs.length === 1 && !isWallOffered) choose({ images, onSendToTv }, tvs[0]!)
      else setRequest({ images, onSendToTv })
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
          if (request) choose(request, tv)
        }}
        onChooseWall={(wall) => {
          close()
          go(`/walls/${encodeURIComponent(wall.id)}`, { state: { sendImages: request?.images } })
        }}
      />
    </SendToContext>
  )
}
