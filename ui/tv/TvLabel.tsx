import type { Orientation } from '../../shared/bridge/pictures'
import type { TvLiveState } from './connection/useTvLiveStates'
import { nameTooltipAttributes } from '../parts/TooltipLayer'
import { SingleTvIcon } from '../parts/WallIcon'
import { connectionToneAndLabel } from './connection/connectionToneAndLabel'
import styles from './TvLabel.module.css'

interface TvLabelProps {
  name: string
  orientation: Orientation | null | undefined
  /** What the host has reported about the TV and its connection. Undefined if it has reported nothing. */
  live: TvLiveState | undefined
  /** Texts after the TV's name. Those that don't fit are hidden. */
  notes: readonly (string | undefined)[]
  isFaint?: boolean
}

/** The label above the drawing of a TV: its name, and an icon in the colour of its connection state. */
export const TvLabel = ({ name, orientation, live, notes, isFaint }: TvLabelProps) => (
  <span className={styles.label} {...nameTooltipAttributes([name, ...notes].filter(Boolean).join(' · '))}>
    <span className={styles.tv}>
      <SingleTvIcon
        orientation={orientation}
        className={styles[connectionToneAndLabel(true, live?.state).tone]}
      />
      <span className={styles.name} data-faint={isFaint || undefined}>
        {name}
      </span>
    </span>
    {notes.map((note) => note && <span key={note}>{note}</span>)}
  </span>
)
