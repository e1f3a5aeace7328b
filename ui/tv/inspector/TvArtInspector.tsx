import { useLayoutEffect, useRef } from 'react'
import type { TvKey } from '../../../shared/tvKeys'
import { joinClassNames } from '../../parts/joinClassNames'
import type { OpenTvArt } from '../art/useTvScreenState'
import { FilterPanel } from './FilterPanel'
import { SelectionPanel } from './SelectionPanel'
import { TvAutomationsPanel } from './TvAutomationsPanel'
import { TvStatusPanel } from './TvStatusPanel'
import type { TvStatus } from './useTvStatusFeed'
import inspector from '../../parts/Inspector.module.css'
import styles from './TvArtInspector.module.css'

interface TvArtInspectorProps {
  art: OpenTvArt
  status: TvStatus
  portrait: boolean
  tvKey: TvKey | null
}

/**
 * The panel beside the grid. It shows the selected pieces or, if none is selected, the state of the TV and the filters.
 */
export function TvArtInspector({ art, status, portrait, tvKey }: TvArtInspectorProps) {
  const isOpen = art.selected.length > 0
  const panel = useRef<HTMLElement>(null)
  // Scrolls to the top when a piece is selected, so that a user who has scrolled down to the filters sees the piece's
  // preview.
  useLayoutEffect(() => {
    panel.current!.scrollTop = 0
  }, [isOpen])
  return (
    <>
      {isOpen && (
        <button
          type="button"
          aria-label="Close art inspector"
          className={styles.backdrop}
          onClick={art.selection.resetSelection}
        />
      )}
      <aside
        ref={panel}
        aria-label="Art inspector"
        data-keeps-selection
        className={joinClassNames(
          inspector.inspector,
          styles.inspector,
          isOpen && styles.open,
          portrait && styles.upright,
        )}
      >
        {isOpen ? (
          <SelectionPanel art={art} portrait={portrait} />
        ) : (
          <>
            <TvStatusPanel art={art} status={status} portrait={portrait} />
            <TvAutomationsPanel tvKey={tvKey} />
            <FilterPanel art={art} />
          </>
        )}
      </aside>
    </>
  )
}
