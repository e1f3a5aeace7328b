import { useState } from 'react'
import type { Artwork } from '../../../shared/artwork'
import type { CropPct, Size } from '../../../shared/bridge/pictures'
import { adaptCropPctToAspect, getCoverCropPct } from '../../../shared/collageLayouts'
import { Button } from '../../parts/Button'
import { FullDialog } from '../../parts/FullDialog'
import { CropDrawing } from '../framing/crop/CropDrawing'
import { FULL_CROP } from '../framing/cropShapes'
import { collageCellImageUrl } from './state/collagePictures'
import type { ChosenCrop } from './state/useCollageActions'
import styles from './CollageCropModal.module.css'

export interface CroppedPhoto {
  photo: Artwork
  imageSize: Size
  /**
   * The crop with which the dialog opens. If it is null, the dialog opens with the largest crop around the photo's
   * middle.
   */
  cropPct: CropPct | null
  /**
   * The fixed aspect ratio of the crop: that of the slot, or of the whole collage if the photo is spread over all
   * slots.
   */
  aspect: number
}

interface CollageCropModalProps extends CroppedPhoto {
  onApply(chosen: ChosenCrop): void
  onClose(): void
}

/** The dialog in which the user crops one photo of a collage. */
export function CollageCropModal({
  photo,
  imageSize,
  cropPct,
  aspect,
  onApply,
  onClose,
}: CollageCropModalProps) {
  const [drawn, setDrawn] = useState<CropPct>(
    () => adaptCropPctToAspect(cropPct, imageSize, aspect) ?? getCoverCropPct(imageSize, aspect) ?? FULL_CROP,
  )
  return (
    <FullDialog
      label="Adjust crop"
      onEscape={onClose}
      header={
        <>
          <Button variant="quiet" onClick={onClose}>
            Cancel
          </Button>
          <Button
            variant="primary"
            className={styles.apply}
            onClick={() => onApply({ cropPct: drawn, imageSize })}
          >
            Apply Crop
          </Button>
        </>
      }
    >
      <CropDrawing
        preview={{ src: collageCellImageUrl(photo), size: imageSize }}
        crop={drawn}
        aspect={aspect}
        disabled={false}
        onDraw={setDrawn}
      />
    </FullDialog>
  )
}
