import { Button } from '../../../parts/Button'
import { tooltipAttributes } from '../../../parts/TooltipLayer'
import type { CropOnlyProps } from './CropAdjustModal'
import { PictureEditorDialog } from './PictureEditorDialog'
import { usePictureEditing } from './usePictureEditing'
import { useTvAndOrientation } from './useTvAndOrientation'

/**
 * The crop dialog that only returns how the user wants to frame the picture. The caller renders the framed picture
 * later.
 */
export function CropOnlyDialog({ onApply, ...opened }: CropOnlyProps) {
  const { orientationMode } = useTvAndOrientation(opened)
  const picture = usePictureEditing({ ...opened, orientationMode })
  const apply = (matForAll: boolean) => onApply(picture.toAdjustment(), { matForAll })
  return (
    <PictureEditorDialog
      onClose={opened.onClose}
      picture={picture}
      orientationMode={orientationMode}
      buttons={
        <>
          {picture.choices.matSettings.enabled && (
            <Button
              {...tooltipAttributes('Frame every photo in this import with this mat')}
              onClick={() => apply(true)}
            >
              Use Mat for All
            </Button>
          )}
          <Button variant="primary" onClick={() => apply(false)}>
            Done
          </Button>
        </>
      }
    />
  )
}
