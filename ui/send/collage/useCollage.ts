import { useEffect, useMemo, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import type {
  CollageSettings,
  CropPct,
  MatSettings,
  Orientation,
  Size,
} from '../../../shared/bridge/pictures'
import { getCollageCanvasAspectRatio, getCoverCropPct } from '../../../shared/collageLayouts'
import { hostBridge } from '../../bridge'
import { useStoreState } from '../../store/appStore'
import { useUnfinished } from '../../window/useUnfinished'
import { readInitialMat } from '../framing/mat/readInitialMat'
import {
  addPhotos,
  cancelSwap,
  changeMat,
  changeSettings,
  chooseTemplate,
  clickPhoto,
  clickSlot,
  cropSlot,
  emptySlot,
  endSpread,
  isSpread,
  photoKey,
  photoToSpread,
  placePhoto,
  spreadPhoto,
  swapSlots,
  toggleSwap,
} from './collage'
import { measureImageSize, photoOfFile } from './collagePictures'
import { moveDivider, nudgeDivider, type DividerName } from './dividers'
import { findLibraryPhotos } from './libraryPhotos'
import { packedBeside } from './packedCollage'
import { openCollage, type CollageEntryState } from './openCollage'

export interface ChosenCrop {
  cropPct: CropPct
  imageSize: Size
}

/** The state of the collage in the editor, and the actions that change it. */
export function useCollage(entry: CollageEntryState | null, orientation: Orientation) {
  // "Save Changes" replaces the saved collage, so the user who returns to the editor continues with the new one.
  const [edit, , keepSaved] = useUnfinished('saved collage', () => entry?.edit ?? null)
  const [opened] = useState(() => openCollage(edit ? { edit } : entry, orientation))
  const [collage, change, finish] = useUnfinished(
    'collage',
    () => opened.collage,
    packedBeside(opened.collage),
  )
  const latest = useRef(collage)
  useEffect(() => {
    latest.current = collage
  })

  const collections = useStoreState((state) => state.userCollections.collections)
  useEffect(() => change((current) => findLibraryPhotos(current, collections)), [change, collections])

  /** Counts the requests to spread a photo, so that only the latest one takes effect once its photo's size is known. */
  const spreads = useRef(0)
  const actions = useMemo(() => {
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
      latest.current.slots.some(
        (slot) => slot && photoKey(latest.current, slot.image) === photoKey(latest.current, photo),
      )
    return {
      spread,
      /** Cancels a request to spread a photo whose size isn't known yet. */
      forgetSpread: () => void spreads.current++,
      toggleSpread(on: boolean) {
        const photo = photoToSpread(latest.current)
        if (!on) {
          spreads.current++
          change(endSpread)
        } else if (photo) void spread(photo)
        else toast('Add a photo first.')
      },
      clickPhoto(photo: Artwork) {
        if (!isSpread(latest.current)) change((current) => clickPhoto(current, photo))
        else if (!isShown(photo)) void spread(photo)
      },
      dropPhoto(photo: Artwork, place: number) {
        if (isSpread(latest.current)) void spread(photo)
        else change((current) => placePhoto(current, photo, place))
      },
      dropSlot: (from: number, to: number) =>
        change((current) =>
          isSpread(current) ? current : { ...swapSlots(current, from, to), selected: to },
        ),
      async addFromDisk() {
        const paths = await pickPhotos()
        const known = new Set(latest.current.tray.map(({ localPath }) => localPath))
        const [first, ...others] = paths.filter((path) => !known.has(path)).map((path) => photoOfFile(path))
        if (first) {
          change((current) => addPhotos(current, [first, ...others]))
          if (isSpread(latest.current)) void spread(first)
        } else if (paths.length > 0) toast('Those photos are already in this collage.')
      },
      clickSlot: (place: number) => change((current) => clickSlot(current, place)),
      emptySlot: (place: number) => change((current) => emptySlot(current, place)),
      toggleSwap: (place: number) => change((current) => toggleSwap(current, place)),
      cancelSwap: () => change(cancelSwap),
      crop: (place: number, { cropPct, imageSize }: ChosenCrop) =>
        change((current) => cropSlot(current, place, { cropPct, imageSize })),
      chooseTemplate: (id: string) => change((current) => chooseTemplate(current, id)),
      changeSettings: (patch: Partial<CollageSettings>) =>
        change((current) => changeSettings(current, patch)),
      changeMat: (next: (mat: MatSettings) => MatSettings) =>
        change((current) => changeMat(current, orientation, next)),
      /** Begins a drag. The returned function moves the divider by the distance from the start of the drag. */
      holdDivider(divider: DividerName) {
        const begun = latest.current.settings
        return (share: number) => change((current) => moveDivider(current, divider, share, begun))
      },
      nudgeDivider: (divider: DividerName, direction: 1 | -1) =>
        change((current) => nudgeDivider(current, divider, direction, orientation)),
    }
  }, [change, orientation])

  const { toSpread, saved } = opened
  const begun = useRef({ actions, orientation })
  useEffect(() => {
    const { actions, orientation } = begun.current
    const isNew = latest.current === opened.collage
    if (toSpread && isNew) void actions.spread(toSpread)
    let isOpen = true
    const { mat } = opened.collage.settings
    if (!saved && isNew) {
      void readInitialMat(orientation).then((own) => {
        if (!isOpen) return
        change((current) => (current.settings.mat === mat ? changeSettings(current, { mat: own }) : current))
      })
    }
    return () => {
      isOpen = false
      actions.forgetSpread()
    }
  }, [change, opened, toSpread, saved])

  return { collage, actions, saved, finish, keepSaved }
}

export type CollageActions = ReturnType<typeof useCollage>['actions']

async function pickPhotos(): Promise<string[]> {
  if (!hostBridge?.file) {
    toast.error('File picker is not available.')
    return []
  }
  try {
    return (await hostBridge.file.selectImages()) ?? []
  } catch (error) {
    console.error('Failed to pick photos:', error)
    toast.error("Couldn't open the photo picker.")
    return []
  }
}
