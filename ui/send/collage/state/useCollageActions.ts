import { useMemo, useRef, type RefObject } from 'react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../../shared/artwork'
import type {
  CollageSettings,
  CropPct,
  MatSettings,
  Orientation,
  Size,
} from '../../../../shared/bridge/pictures'
import { getCollageCanvasAspectRatio, getCoverCropPct } from '../../../../shared/collageLayouts'
import { pickPhotos } from '../../importing/pickPhotos'
import type { StagedFile } from '../../importing/stagedFiles'
import {
  addPhotosToTrayAndSlots,
  cancelSwap,
  changeMat,
  changeSettings,
  chooseTemplateIfEnoughPhotos,
  clearSlot,
  endSpreadAndFillSlots,
  hasSpreadPhoto,
  keyOfTrayPhoto,
  photoToSpread,
  placePhoto,
  selectSlotAndFinishSwap,
  setSlotCrop,
  spreadPhoto,
  moveOrSwapPhoto,
  togglePhotoInSlots,
  beginOrCancelSwap,
  type Collage,
} from './collage'
import { measureImageSize, trayPhotoFromFile } from './collagePictures'
import {
  collageWithMovedDivider,
  collageWithNudgedDivider,
  type DividerName,
} from './collageWithMovedDivider'

export interface ChosenCrop {
  cropPct: CropPct
  imageSize: Size
}

/**
 * The actions that change the collage in the editor. `latestCollage` contains the current collage. `change` replaces it
 * by the result of a function.
 */
export function useCollageActions(
  latestCollage: RefObject<Collage>,
  change: (next: (current: Collage) => Collage) => void,
  orientation: Orientation,
) {
  /**
   * Increases with each request to spread a photo over all slots, and when a request is cancelled. A request first
   * loads the photo's size. If this number has changed in the meantime, the request is ignored.
   */
  const spreads = useRef(0)
  return useMemo(() => {
    const spread = async (photo: Artwork, chosen?: ChosenCrop) => {
      const own = ++spreads.current
      change(cancelSwap)
      const size = chosen?.imageSize ?? (await measureImageSize(photo))
      const cropPct =
        chosen?.cropPct ?? (size && getCoverCropPct(size, getCollageCanvasAspectRatio(orientation)))
      if (own !== spreads.current) return
      if (size && cropPct) change((current) => spreadPhoto(current, photo, size, cropPct))
      else toast.error("This photo can't be spread across the collage.")
    }
    const isShown = (photo: Artwork) =>
      latestCollage.current.slots.some(
        (slot) =>
          slot &&
          keyOfTrayPhoto(latestCollage.current, slot.image) === keyOfTrayPhoto(latestCollage.current, photo),
      )
    const actions = {
      spread,
      /** Cancels the request to spread a photo whose size is still being loaded. */
      cancelPendingSpread: () => void spreads.current++,
      toggleSpread(on: boolean) {
        const photo = photoToSpread(latestCollage.current)
        if (!on) {
          spreads.current++
          change(endSpreadAndFillSlots)
        } else if (photo) void spread(photo)
        else toast('Add a photo first.')
      },
      /**
       * Puts a photo into a slot, or takes it out (see `togglePhotoInSlots`). If one photo is spread over all slots,
       * the given photo replaces it.
       */
      togglePhoto(photo: Artwork) {
        if (!hasSpreadPhoto(latestCollage.current)) change((current) => togglePhotoInSlots(current, photo))
        else if (!isShown(photo)) void spread(photo)
      },
      /** Puts a photo into the slot, or into all slots if one photo is spread over them. */
      dropPhoto(photo: Artwork, slotIndex: number) {
        if (hasSpreadPhoto(latestCollage.current)) void spread(photo)
        else change((current) => placePhoto(current, photo, slotIndex))
      },
      dropSlot: (from: number, to: number) =>
        change((current) =>
          hasSpreadPhoto(current) ? current : { ...moveOrSwapPhoto(current, from, to), selected: to },
        ),
      addFiles(files: readonly Pick<StagedFile, 'path' | 'name'>[]) {
        const known = new Set(latestCollage.current.tray.map(({ localPath }) => localPath))
        const [first, ...others] = files
          .filter(({ path }) => !known.has(path))
          .map(({ path, name }) => trayPhotoFromFile(path, name))
        if (first) {
          change((current) => addPhotosToTrayAndSlots(current, [first, ...others]))
          if (hasSpreadPhoto(latestCollage.current)) void spread(first)
        } else if (files.length > 0) {
          toast(
            files.length === 1
              ? 'That photo is already in this collage.'
              : 'Those photos are already in this collage.',
          )
        }
      },
      async addFromDisk() {
        actions.addFiles(await pickPhotos())
      },
      /**
       * Selects the slot. If the user has begun a swap in another slot, the two slots also swap their photos. If the
       * tray is empty, also asks for photos.
       */
      clickSlot(slotIndex: number) {
        change((current) => selectSlotAndFinishSwap(current, slotIndex))
        if (latestCollage.current.tray.length === 0) void actions.addFromDisk()
      },
      clearSlot: (slotIndex: number) => change((current) => clearSlot(current, slotIndex)),
      beginOrCancelSwap: (slotIndex: number) => change((current) => beginOrCancelSwap(current, slotIndex)),
      cancelSwap: () => change(cancelSwap),
      setSlotCrop: (slotIndex: number, { cropPct, imageSize }: ChosenCrop) =>
        change((current) => setSlotCrop(current, slotIndex, { cropPct, imageSize })),
      chooseTemplate: (id: string) => change((current) => chooseTemplateIfEnoughPhotos(current, id)),
      changeSettings: (patch: Partial<CollageSettings>) =>
        change((current) => changeSettings(current, patch)),
      changeMat: (next: (mat: MatSettings) => MatSettings) =>
        change((current) => changeMat(current, orientation, next)),
      /**
       * Begins to drag a divider. To move the divider, call the returned function with the distance from the start of
       * the drag, as a fraction like the distance in `collageWithMovedDivider`.
       */
      beginDividerDrag(divider: DividerName) {
        const settingsAtStart = latestCollage.current.settings
        return (share: number) =>
          change((current) => collageWithMovedDivider(current, divider, share, settingsAtStart))
      },
      nudgeDivider: (divider: DividerName, direction: 1 | -1) =>
        change((current) => collageWithNudgedDivider(current, divider, direction, orientation)),
    }
    return actions
  }, [latestCollage, change, orientation])
}

export type CollageActions = ReturnType<typeof useCollageActions>
