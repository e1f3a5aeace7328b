import type { Artwork } from '../../../shared/artwork'
import { keyOfTrayPhoto, type Collage } from './collage'
import { collageImageKey } from './collagePictures'
import type { CollageSlot } from './collageSlots'

/** A layout without the photos with which the editor was opened. There can be thousands. */
interface PackedCollage extends Omit<Collage, 'tray' | 'slots'> {
  added: readonly Artwork[]
  /** Photos are stored as indexes in the tray. */
  slots: ReadonlyArray<(Omit<CollageSlot, 'image'> & { photo: number }) | null>
}

/** Converts a layout for the storage and back. `opened` is the layout with which the editor was opened. */
export const collagePacker = (opened: Pick<Collage, 'tray'>) => ({
  pack(collage: Collage): PackedCollage {
    const { tray, slots, ...others } = collage
    const keys = tray.map(collageImageKey)
    return {
      ...others,
      added: tray.slice(opened.tray.length),
      slots: slots.map((slot) => {
        if (!slot) return null
        const { image, ...crop } = slot
        return { ...crop, photo: keys.indexOf(keyOfTrayPhoto(collage, image)) }
      }),
    }
  },

  unpack(stored: unknown): Collage {
    const { added, slots, ...others } = stored as PackedCollage
    const tray = [...opened.tray, ...added]
    return {
      ...others,
      tray,
      slots: slots.map((slot) => {
        const { photo = -1, ...crop } = slot ?? {}
        const image = tray[photo]
        return image ? { cropPct: null, ...crop, image } : null
      }),
    }
  },
})
