import { memo, useCallback, useMemo } from 'react'
import { useNavigate } from 'react-router'
import type { Wall, WallPanel } from '../../shared/bridge/settings'
import { Button } from '../parts/Button'
import { EmptyState } from '../parts/EmptyState'
import { tooltip } from '../parts/Tooltip'
import { useTvLiveStates, type TvLiveState } from '../tv/useTvLiveStates'
import type { WindowTv } from '../window/savedTvs'
import { useStoreState } from '../window/store/appStore'
import { WallCanvas } from './canvas/WallCanvas'
import styles from './canvas/WallCanvas.module.css'
import { WallTv } from './canvas/WallTv'
import { tvsByKey, wallTvLabel } from './canvas/wallTv'

/** The wall as it hangs, with what each TV shows now. */
export function HangingWall({ wall, onSetUp }: { wall: Wall; onSetUp(): void }) {
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const byKey = useMemo(() => tvsByKey(tvs), [tvs])
  const live = useTvLiveStates()
  const navigate = useNavigate()
  const open = useCallback(({ ip }: WindowTv) => void navigate(`/tv/${encodeURIComponent(ip)}`), [navigate])
  return (
    <div className={styles.stage}>
      <WallCanvas panels={wall.panels} bezel={wall.bezel}>
        {() =>
          wall.panels.map((panel) => (
            <HangingTv
              key={panel.tvKey}
              panel={panel}
              tv={byKey.get(panel.tvKey)}
              live={live[panel.tvKey]}
              gapCm={wall.gapCm}
              onOpen={open}
            />
          ))
        }
      </WallCanvas>
      {wall.panels.length === 0 && (
        <div className={styles.nothing}>
          <EmptyState
            title="This wall has no TVs yet."
            action={
              <Button variant="primary" onClick={onSetUp}>
                Set up wall
              </Button>
            }
          />
        </div>
      )}
    </div>
  )
}

interface HangingTvProps {
  panel: WallPanel
  tv: WindowTv | undefined
  live: TvLiveState | undefined
  gapCm: number
  onOpen(tv: WindowTv): void
}

const HangingTv = memo(function HangingTv({ onOpen, ...shown }: HangingTvProps) {
  const { tv } = shown
  const label = tv && `Open ${wallTvLabel(tv)}`
  return <WallTv {...shown} aria-label={label} onClick={() => tv && onOpen(tv)} {...tooltip(label)} />
})
