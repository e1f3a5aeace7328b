import type { CropPct, OrientationMode, Size } from '../frameMatting'
import { adaptLinkedMatToOrientation } from '../frameMatting'
import { adaptCropPctToAspect } from './collageCrops'
import { getCollageCanvasAspectRatio, getCollageGeometry, getSpanCellCrops } from './collageGeometry'
import type { CollageSettings } from './collageSettings'

interface CroppedPhoto {
  cropPct?: CropPct | null
  imageSize?: Size | null
}

type Slots<Slot> = ReadonlyArray<Slot | null>

/**
 * Adapts the mat and the crops to a screen's orientation. Pass the result, and not the collage itself, to everything
 * that draws the collage, or makes its file or its recipe.
 */
export function adaptCollageToOrientation<Slot extends CroppedPhoto>(
  { settings, slots }: { settings: CollageSettings; slots: Slots<Slot> },
  orientation: OrientationMode,
): { settings: CollageSettings; slots: Slots<Slot> } {
  const { span, ...others } = settings
  const aspect = getCollageCanvasAspectRatio(orientation)
  const cropPct = span && adaptCropPctToAspect(span.cropPct, slots.find(Boolean)?.imageSize, aspect)
  const shown = {
    ...others,
    mat: adaptLinkedMatToOrientation(settings.mat, orientation),
    ...(cropPct && { span: { cropPct } }),
  }
  return { settings: shown, slots: slotsWithCropsAsShown(slots, shown, orientation) }
}

/**
 * Returns the slots with the crops that they show: the chosen crop, adapted to the slot's aspect ratio, or the slot's
 * part of a photo that is spread over all slots. A slot without a chosen crop stays the same.
 */
function slotsWithCropsAsShown<Slot extends CroppedPhoto>(
  slots: Slots<Slot>,
  settings: CollageSettings,
  orientation: OrientationMode,
): Slots<Slot> {
  const spread = settings.span && slots.find((slot) => slot !== null)
  if (spread) return getSpanCellCrops(orientation, settings).map((cropPct) => ({ ...spread, cropPct }))
  return getCollageGeometry(orientation, settings).cells.map(({ width, height }, slotIndex) => {
    const slot = slots[slotIndex] ?? null
    if (!slot?.cropPct) return slot
    return { ...slot, cropPct: adaptCropPctToAspect(slot.cropPct, slot.imageSize, width / height) }
  })
}
