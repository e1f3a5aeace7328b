import { memo } from 'react'
import { Trash2 } from 'lucide-react'
import type { TvKey } from '../../../../shared/tvKeys'
import { Button } from '../../../parts/Button'
import { IconButton } from '../../../parts/IconButton'
import { Picture } from '../../../parts/Picture'
import { Spinner } from '../../../parts/Spinner'
import { ArrangementIcon } from './ArrangementIcon'
import { Tray } from './Tray'
import type { ChangeArt, Preparing } from './wallTray'
import type { WallDrag } from '../useWallDrag'
import { isArtChosenPerTv, noArt, type Arrangement, type WallArt } from '../wallArt'
import styles from './ArtPanel.module.css'

interface ArtPanelProps extends Pick<WallArt, 'staged' | 'arrangement' | 'picked' | 'queues'> {
  preparing: readonly Preparing[]
  hasSeveralTvs: boolean
  sendLabel: string
  canSend: boolean
  change: ChangeArt
  drag: WallDrag
  nameOf(tvKey: TvKey): string
  onSend(): void
}

/**
 * The panel with the art for the next send to a wall. Memoized, so that moving art on a TV doesn't render the panel
 * again.
 */
export const ArtPanel = memo(function ArtPanel(props: ArtPanelProps) {
  const { staged, arrangement, picked, queues, preparing, sendLabel, canSend, change, drag } = props
  const isPreparing = preparing.length > 0
  return (
    <aside className={styles.panel} aria-label="Art for this wall">
      <header className={styles.header}>
        <h2>Art</h2>
        {staged.length > 0 && (
          <IconButton
            small
            label="Clear all"
            aria-label="Clear all art"
            icon={<Trash2 />}
            onClick={() => change(() => noArt)}
          />
        )}
      </header>
      {/* Above the pictures, because messages appear below them and would cover the button. */}
      {staged.length > 0 && (
        <Button variant="primary" disabled={!canSend} className={styles.send} onClick={props.onSend}>
          {sendLabel}
        </Button>
      )}
      <div className={styles.body}>
        {isPreparing ? (
          <PreparingArt preparing={preparing} />
        ) : (
          <Tray
            staged={staged}
            picked={picked}
            queues={queues}
            isArtChosenPerTv={isArtChosenPerTv({ staged, arrangement })}
            change={change}
            drag={drag}
            nameOf={props.nameOf}
          />
        )}
        {!isPreparing && staged.length === 1 && props.hasSeveralTvs && (
          <Arrangements
            chosen={arrangement}
            onChoose={(arrangement) => change((art) => ({ ...art, arrangement }))}
          />
        )}
      </div>
    </aside>
  )
})

const PreparingArt = ({ preparing }: { preparing: readonly Preparing[] }) => (
  <ul aria-label="Preparing art" className={styles.preparing}>
    {preparing.map(({ key, thumbnail, isDone }) => (
      <li key={key}>
        <Picture src={thumbnail} alt="" />
        {!isDone && <Spinner size={22} />}
      </li>
    ))}
  </ul>
)

const arrangements: { value: Arrangement; label: string; detail: string }[] = [
  { value: 'one', label: 'One TV', detail: 'Drag it onto a TV' },
  { value: 'split', label: 'Across the wall', detail: 'Spans every TV' },
  { value: 'same', label: 'Same on each', detail: 'Whole artwork on each' },
]

interface ArrangementsProps {
  chosen: Arrangement
  onChoose(arrangement: Arrangement): void
}

const Arrangements = ({ chosen, onChoose }: ArrangementsProps) => (
  <div role="radiogroup" aria-label="Arrangement" className={styles.arrangements}>
    {arrangements.map(({ value, label, detail }) => (
      <label key={value}>
        <input
          type="radio"
          name="wall-arrangement"
          checked={value === chosen}
          onChange={() => onChoose(value)}
        />
        <ArrangementIcon arrangement={value} />
        <span>
          {label}
          <small>{detail}</small>
        </span>
      </label>
    ))}
  </div>
)
