import type { MatPresetSettings } from '../../../../shared/bridge/settings'
import { joinClassNames } from '../../../parts/joinClassNames'
import { loadableAddress } from '../../../parts/loadableAddress'
import styles from './MatThumb.module.css'

interface MatThumbProps {
  settings: MatPresetSettings
  imageSrc?: string | null
  size?: number
  /**
   * The width of the visible border, as a fraction of `size`. By default, it depends on the width of the mat's top
   * border.
   */
  insetFrac?: number
  /** Whether to draw stronger shadows than the mat has. */
  emphasize?: boolean
}

/** A small drawing of a mat's top left corner, with the corner of the picture. */
export function MatThumb({ settings, imageSrc, size = 36, insetFrac, emphasize = false }: MatThumbProps) {
  const share = insetFrac ?? Math.min(0.55, Math.max(0.24, (settings.topPct || 10) / 100 + 0.16))
  const inset = Math.round(size * share)
  return (
    <span className={styles.mat} style={{ width: size, height: size, background: settings.color }}>
      <span
        className={joinClassNames(styles.picture, styles[settings.type], emphasize && styles.strong)}
        style={{ left: inset, top: inset }}
      >
        {imageSrc && <img src={loadableAddress(imageSrc)} alt="" draggable={false} />}
      </span>
    </span>
  )
}
