import { Button } from '../../../parts/Button'
import { tooltip } from '../../../parts/Tooltip'
import type { PictureToChoose } from './CropAdjustModal'
import { PictureEditor } from './PictureEditor'
import { useEditing } from './useEditing'
import { useTarget } from './useTarget'

/** The crop dialog that only returns the adjustment. The caller makes the picture later. */
export function PictureChoice({ onApply, ...opened }: PictureToChoose) {
  const { orientationMode } = useTarget(opened)
  const picture = useEditing({ ...opened, orientationMode })
  const apply = (matForAll: boolean) => onApply(picture.toAdjustment(), { matForAll })
  return (
    <PictureEditor
      onClose={opened.onClose}
      picture={picture}
      orientationMode={orientationMode}
      buttons={
        <>
          {picture.editing.matSettings.enabled && (
            <Button
              {...tooltip('Frame every photo in this import with this mat')}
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
