/*
 * Renders a row of matte types, each drawn as a preview of the first selected piece, and a row of
 * colours beneath it. It keeps no state: the chosen type and colour come in as props, and a click
 * reports the complete new pair through `onChoose`. The parent has to store that pair, or the
 * pressed button wouldn't move.
 */
import type { ReactNode } from 'react'
import { Spinner } from '../../parts/Spinner'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import {
  DEFAULT_MATTE_COLOR_ID,
  FALLBACK_MATTE_COLORS,
  FALLBACK_MATTE_TYPES,
  formatMatteLabel,
} from '../mattes/mattes'
import type { OpenTvArt } from '../art/useTvScreenState'
import { MatteColorButton } from './MatteColorButton'
import styles from './TvArtInspector.module.css'

interface MatteSectionProps {
  matte: OpenTvArt['inspectorState']['matte']
  /** The type that all selected pieces have. Null if they have different ones. */
  matteType: string | null
  /**
   * Null when no colour is known for the whole selection. Choosing a type then starts with the
   * default colour.
   */
  matteColor: string | null
  /**
   * Disables the type and colour buttons, so that no second choice starts while one is being
   * applied.
   */
  isApplying: boolean
  /** Draws the first selected piece with a matte of the given type. */
  previewOf(matteType: string): ReactNode
  onChoose(matteType: string, matteColor: string | null): void
}

/** Lets the user change the matte of the selected pieces: first its type, then its colour. */
export function MatteSection({
  matte,
  matteType,
  matteColor,
  isApplying,
  previewOf,
  onChoose,
}: MatteSectionProps) {
  if (matte.eligibleCount === 0) {
    return (
      <section>
        <h2>Mat</h2>
        <p className={styles.note}>None of the selected artworks support mattes.</p>
      </section>
    )
  }
  const unchanged = matte.ineligibleCount
  // The colour row needs a type to send along, so it is left out while the type is null or 'none'.
  return (
    <section>
      <h2>Mat</h2>
      {unchanged > 0 && (
        <p className={styles.note}>
          {unchanged} selected item{unchanged === 1 ? '' : 's'} will be left unchanged.
        </p>
      )}
      <div className={styles.label}>Type</div>
      <div className={styles.mats}>
        {FALLBACK_MATTE_TYPES.map(({ matte_type: id }) => {
          const label = id === 'none' ? 'None' : formatMatteLabel(id)
          // False for each type while `matteType` is null, so no button looks pressed for a mixed
          // selection. The spinner depends on it too, so it sits on the chosen type even when only
          // the colour changes.
          const isChosen = id === matteType
          return (
            <button
              key={id}
              type="button"
              aria-label={label}
              aria-pressed={isChosen}
              disabled={isApplying}
              onClick={() => onChoose(id, id === 'none' ? null : (matteColor ?? DEFAULT_MATTE_COLOR_ID))}
              {...tooltipAttributes(label)}
            >
              {previewOf(id)}
              {isChosen && isApplying && (
                <span className={styles.working}>
                  <Spinner size={20} />
                </span>
              )}
            </button>
          )
        })}
      </div>
      {matteType !== null && matteType !== 'none' && (
        <>
          <div className={styles.label}>Color</div>
          <div className={styles.chips}>
            {FALLBACK_MATTE_COLORS.map((one) => (
              <MatteColorButton
                key={one.color}
                color={one}
                isActive={one.color === matteColor}
                isDisabled={isApplying}
                onChoose={() => onChoose(matteType, one.color)}
              />
            ))}
          </div>
        </>
      )}
    </section>
  )
}
