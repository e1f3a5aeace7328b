import { useCallback, useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import type { Orientation } from '../../../shared/bridge/pictures'
import {
  adaptCollageToOrientation,
  getCollageCanvasAspectRatio,
  getCollageCellAspectRatio,
} from '../../../shared/collageLayouts'
import { hasSpreadPhoto, type Collage } from './state/collage'
import type { CroppedPhoto } from './CollageCropModal'
import { measureImageSize } from './state/collagePictures'
import type { ChosenCrop, CollageActions } from './state/useCollageActions'

/** The state of the crop dialog for a slot's photo, or for the photo that is spread over all slots. */
export function useSlotCropDialogState(collage: Collage, orientation: Orientation, actions: CollageActions) {
  const [cropped, setCropped] = useState<(CroppedPhoto & { slotIndex: number | null }) | null>(null)
  const latest = useRef({ collage, orientation })
  useEffect(() => {
    latest.current = { collage, orientation }
  })

  const open = useCallback(async (slotIndex: number) => {
    const find = ({ collage }: typeof latest.current) =>
      hasSpreadPhoto(collage) ? collage.slots.find(Boolean) : collage.slots[slotIndex]
    const clicked = find(latest.current)
    if (!clicked) return
    const imageSize = clicked.imageSize ?? (await measureImageSize(clicked.image))
    const slot = find(latest.current)
    // While the size was loading, the user may have put another photo into the slot. The dialog then stays closed,
    // because that photo would get the crop.
    if (slot?.image !== clicked.image) return
    if (!imageSize) return void toast.error("Couldn't open this photo for cropping.")
    const { collage, orientation } = latest.current
    const isWhole = hasSpreadPhoto(collage)
    const { settings } = adaptCollageToOrientation(collage, orientation)
    setCropped({
      slotIndex: isWhole ? null : slotIndex,
      photo: slot.image,
      imageSize,
      cropPct: isWhole ? (settings.span?.cropPct ?? null) : slot.cropPct,
      aspect: isWhole
        ? getCollageCanvasAspectRatio(orientation)
        : getCollageCellAspectRatio(slotIndex, orientation, settings),
    })
  }, [])

  const close = () => setCropped(null)
  const apply = (chosen: ChosenCrop) => {
    if (!cropped) return
    if (cropped.slotIndex === null) void actions.spread(cropped.photo, chosen)
    else actions.setSlotCrop(cropped.slotIndex, chosen)
    close()
  }
  return { cropped, open, apply, close }
}
