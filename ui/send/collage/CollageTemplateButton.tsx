import type { Orientation } from '../../../shared/bridge/pictures'
import type { CollageTemplate } from '../../../shared/collageLayouts'
import { joinClassNames } from '../../parts/joinClassNames'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import styles from './CollageTemplateButton.module.css'

interface CollageTemplateButtonProps {
  template: CollageTemplate
  orientation: Orientation
  isActive: boolean
  /**
   * The number of photos in the tray. The button is disabled if the template has more slots than there are photos. Null
   * if one photo is spread over all slots, because every template is possible in this case.
   */
  photoCount: number | null
  disabled: boolean
  onChoose(id: string): void
}

const percent = (share: number) => `${share * 100}%`

export function CollageTemplateButton({
  template: { id, name, cells },
  orientation,
  isActive,
  photoCount,
  disabled,
  onChoose,
}: CollageTemplateButtonProps) {
  const lacksPhotos = photoCount !== null && photoCount < cells.length
  return (
    <button
      type="button"
      className={styles.template}
      aria-pressed={isActive}
      disabled={disabled || lacksPhotos}
      {...tooltipAttributes(
        lacksPhotos ? `${name} needs ${cells.length} photos (you have ${photoCount})` : name,
      )}
      onClick={() => onChoose(id)}
    >
      <span className={joinClassNames(styles.thumb, orientation === 'portrait' && styles.upright)}>
        {cells.map(({ x, y, w, h }, slotIndex) => (
          <span
            key={slotIndex}
            style={{ left: percent(x), top: percent(y), width: percent(w), height: percent(h) }}
          />
        ))}
      </span>
      <span>{name}</span>
      {lacksPhotos && <span className={styles.needs}>Needs {cells.length} photos</span>}
    </button>
  )
}
