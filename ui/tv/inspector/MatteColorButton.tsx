import { joinClassNames } from '../../parts/joinClassNames'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { matteColorToHex, formatMatteLabel, type FALLBACK_MATTE_COLORS } from '../mattes/mattes'
import styles from './TvArtInspector.module.css'

interface MatteColorButtonProps {
  color: (typeof FALLBACK_MATTE_COLORS)[number]
  isActive: boolean
  isDisabled?: boolean
  /** True if no piece in the open section ("My Photos" or the store) has a matte in this colour. */
  isDimmed?: boolean
  onChoose(): void
}

export function MatteColorButton({ color, isActive, isDisabled, isDimmed, onChoose }: MatteColorButtonProps) {
  const label = formatMatteLabel(color.color)
  return (
    <button
      type="button"
      aria-label={label}
      aria-pressed={isActive}
      disabled={isDisabled}
      className={joinClassNames(styles.color, isDimmed && !isActive && styles.dimmed)}
      style={{ backgroundColor: matteColorToHex(color) }}
      onClick={onChoose}
      {...tooltipAttributes(label)}
    />
  )
}
