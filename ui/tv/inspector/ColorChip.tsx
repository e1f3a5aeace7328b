import { classes } from '../../parts/classes'
import { tooltip } from '../../parts/Tooltip'
import type { FALLBACK_MATTE_COLORS } from '../library/mattes'
import { matteColorToHex } from '../library/mattes'
import { formatMatteLabel } from '../library/tvArtDisplay'
import styles from './TvArtInspector.module.css'

interface ColorChipProps {
  color: (typeof FALLBACK_MATTE_COLORS)[number]
  isActive: boolean
  isDisabled?: boolean
  /** True if no listed piece has a mat in this colour. */
  isDimmed?: boolean
  onChoose(): void
}

export function ColorChip({ color, isActive, isDisabled, isDimmed, onChoose }: ColorChipProps) {
  const label = formatMatteLabel(color.color)
  return (
    <button
      type="button"
      aria-label={label}
      aria-pressed={isActive}
      disabled={isDisabled}
      className={classes(styles.color, isDimmed && !isActive && styles.dimmed)}
      style={{ backgroundColor: matteColorToHex(color) }}
      onClick={onChoose}
      {...tooltip(label)}
    />
  )
}
