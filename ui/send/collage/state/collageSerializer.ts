import type { Artwork } from '../../../../shared/artwork'
import { keyOfTrayPhoto, type Collage } from './collage'
import { collageImageKey } from './collagePictures'
import type { CollageSlot } from './collageSlots'

/**
 * The form in which an unfinished collage is stored. It contains only those photos of the tray that the user has added
 * in the editor. The editor gets the other photos again each time it opens, and there can be thousands.
 */
interface PackedCollage extends Omit<Collage, 'tray' | 'slots'> {
  added: readonly Artwork[]
  /** One entry for each slot. `photo` is the index of the slot's photo in the whole tray. */
  slots: ReadonlyArray<(Omit<CollageSlot, 'image'> & { photo: number }) | null>
}

/**
 * Returns functions that convert a collage to its stored form and back. `initialCollage` is the collage with which the
 * editor was opened.
 */
export const createCollageSerializer = (initialCollage: Pick<Collage, 'tray'>) => ({
  pack(collage: Collage): PackedCollage {
    const { tray, slots, ...others } = collage
    const keys = tray.map(collageImageKey)
    return {
      ...others,
      added: tray.slice(initialCollage.tray.length),
      slots: slots.map((slot) => {
        if (!slot) return null
        const { image, ...crop } = slot
        return { ...crop, photo: keys.indexOf(keyOfTrayPhoto(collage, image)) }
      }),
    }
  },

  unpack(stored: unknown): Collage {
    const { added, slots, ...others } = stored as PackedCollage
    const tray = [...initialCollage.tray, ...added]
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
