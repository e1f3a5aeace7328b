/*
 * Shows a picture as large as its stage allows, with an adjustable crop on top. The stage is
 * measured first, and the picture's size is fitted into it. The crop comes from the caller as
 * fractions, and each change goes back through `onDraw`, so the caller has to store it for the
 * selection to move.
 */
import { useRef } from 'react'
import ReactCrop from 'react-image-crop'
import 'react-image-crop/dist/ReactCrop.css'
import { getContainedRect } from '../../../../shared/frameMatting'
import type { CropPct } from '../../../../shared/bridge/pictures'
import { loadableAddress } from '../../../parts/loadableAddress'
import { useElementSize } from '../../../parts/hooks/useElementSize'
import type { PicturePreview } from '../editor/usePicturePreview'
import styles from './CropDrawing.module.css'

interface CropDrawingProps {
  /**
   * Only `src` and `size` have to be passed; `smallSrc` is an optional fallback.
   */
  preview: Pick<PicturePreview, 'src' | 'size'> & Partial<PicturePreview>
  crop: CropPct
  /** The fixed aspect ratio of the crop. Without it, the crop can have any shape. */
  aspect?: number
  disabled: boolean
  /**
   * Receives fractions of the picture, not percentages: a selection that starts at 25% is reported
   * as `xPct` 0.25.
   */
  onDraw(crop: CropPct): void
}

/** Shows the whole picture, on which the user draws a crop with the pointer or the arrow keys. */
export function CropDrawing({ preview, crop, aspect, disabled, onDraw }: CropDrawingProps) {
  const stage = useRef<HTMLDivElement>(null)
  const box = useElementSize(stage)
  const { size } = preview
  const src = preview.src ?? preview.smallSrc
  // Stays falsy until both the stage and the picture have a size, so no crop is drawn before then.
  // A 4000 by 3000 picture in an 800 by 800 stage is shown at 800 by 600.
  const shown = box && size && getContainedRect(size.width, size.height, box.width, box.height)
  return (
    <div className={styles.drawing}>
      <div ref={stage} className={styles.stage}>
        {shown && src && (
          <ReactCrop
            crop={{
              unit: '%',
              x: crop.xPct * 100,
              y: crop.yPct * 100,
              width: crop.widthPct * 100,
              height: crop.heightPct * 100,
            }}
            aspect={aspect}
            ruleOfThirds
            keepSelection
            minWidth={16}
            minHeight={16}
            disabled={disabled}
            onChange={(_, { x, y, width, height }) =>
              onDraw({ xPct: x / 100, yPct: y / 100, widthPct: width / 100, heightPct: height / 100 })
            }
          >
            <img
              src={loadableAddress(src)}
              alt="The whole picture"
              draggable={false}
              style={{ width: shown.width, height: shown.height }}
            />
          </ReactCrop>
        )}
      </div>
    </div>
  )
}
