import { useEffect, useState } from 'react'
import type { Orientation, Size } from '../../../shared/bridge/pictures'
import { smallCopyAddress } from '../../parts/loadableAddress'
import { measurePicture } from '../../parts/measurePicture'
import { resolveAdjustment } from '../../send/framing/adjustment'
import { cropPctToRect } from '../../send/framing/cropShapes'
import { TvPreview } from '../../send/framing/TvPreview'
import type { SceneSlot } from './sceneForm'
import styles from './SceneComposer.module.css'

interface SceneSlotPreviewProps {
  slot: Extract<SceneSlot, { kind: 'art' }>
  orientation: Orientation
}

const PREVIEW_WIDTH_PX = 960

/** A picture that will be sent to a TV, drawn with its crop and mat. */
export function SceneSlotPreview({ slot, orientation }: SceneSlotPreviewProps) {
  const { image, adjustment, preview } = slot
  const address = image.localPath ? smallCopyAddress(image.localPath, PREVIEW_WIDTH_PX) : preview
  const [measured, setMeasured] = useState<{ address: string; size: Size | null } | null>(null)
  useEffect(() => {
    if (!address) return
    let isCurrent = true
    void measurePicture(address).then((size) => {
      if (isCurrent) setMeasured({ address, size })
    })
    return () => {
      isCurrent = false
    }
  }, [address])

  const size = measured?.address === address ? measured?.size : null
  if (!size) return <span className={styles.shimmer} />
  const { cropPct, matOn, background } = resolveAdjustment(adjustment)
  const crop = cropPctToRect(cropPct, size)
  return (
    <TvPreview
      variant="tile"
      inset={0}
      orientationMode={orientation}
      matSettings={{ ...adjustment.matSettings, enabled: matOn }}
      fills={adjustment.shape === 'fill'}
      artAspect={crop.width / crop.height}
      imageSrc={address}
      imageSize={size}
      crop={crop}
      background={background ?? 'black'}
    />
  )
}
