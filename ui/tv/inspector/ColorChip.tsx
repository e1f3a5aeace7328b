import { classes } from '../../parts/classes'
import { tooltip } from '../../parts/Tooltip'
import { tvMatteColorToHex, tvMatteLabel, type TV_MATTE_COLORS } from '../mattes/tvMattes'
import styles from './TvArtInspector.module.css'

interface ColorChipProps {
  color: (typeof TV_MATTE_COLORS)[number]
  isActive: boolean
  isDisabled?: boolean
  /** True if no listed piece has a mat in this colour. */
  isDimmed?: boolean
  onChoose(): void
}

export function ColorChip({ color, isActive, isDisabled, isDimmed, onChoose }: ColorChipProps) {
  const label = tvMatteLabel(color.color)
  return (
    <button
      type="button"
      aria-label={label}
      aria-pressed={isActive}
      disabled={isDisabled}
      className={classes(styles.color, isDimmed && !isActive && styles.dimmed)}
      style={{ backgroundColor: tvMatteColorToHex(color) }}
      onClick={onChoose}
      {...tooltip(label)}
    />
  )
}
