import { useMemo, useState } from 'react'
import { CloudOff, Flame, ListFilter } from 'lucide-react'
import { buildPickableMembershipIndex } from '../../collections/collectionsWithPicture'
import { Button } from '../../parts/Button'
import { EmptyState } from '../../parts/EmptyState'
import { HeaderActionMenu } from '../../parts/HeaderActionMenu'
import { StickyToolbar } from '../../parts/StickyToolbar'
import { Spinner } from '../../parts/Spinner'
import { Tabs } from '../../parts/Tabs'
import { useStoreState } from '../../appStore'
import { downloadedKeys } from '../../store/downloadedImages'
import { useMainScrollReset } from '../../window/history/ScrollReset'
import { useStateKeptInHistory } from '../../window/history/useStateKeptInHistory'
import { ArtGrid } from '../grid/ArtGrid'
import { useArtActions } from '../useArtActions'
import { popularImageUrl, popularRanges, type PopularRange } from './popularChart'
import {
  countActivePopularFilters,
  filterPopularChart,
  storePopularFilters,
  noFilters,
  readPopularFilters,
  type PopularListFilters,
} from './popularFilters'
import { newShuffleSeed, seededShuffle } from './seededShuffle'
import { usePopularChart } from './usePopularChart'
import styles from './PopularScreen.module.css'

/** The pictures that users save or send most often. */
export function PopularScreen() {
  const [range, setRange] = useStateKeptInHistory<PopularRange>('popular range', () => 'all')
  const [seed, setSeed] = useStateKeptInHistory<number | null>('popular shuffle', () => null)
  const [filters, setFilters] = useState(readPopularFilters)
  const orientation = useStoreState((state) => state.orientationMode.value)
  const isSignedIn = useStoreState((state) => state.auth.isAuthenticated)
  const downloaded = useStoreState((state) => downloadedKeys(state.downloadedImages))
  const collected = useStoreState((state) =>
    state.auth.isAuthenticated ? buildPickableMembershipIndex(state.userCollections.collections) : null,
  )
  const chart = usePopularChart({
    range,
    orientation: orientation === 'portrait' ? 'portrait' : 'landscape',
  })

  // The whole chart is shuffled before it is filtered, so that a filter doesn't change the order.
  const ordered = useMemo(
    () => (seed === null ? chart.images : seededShuffle(chart.images, seed)),
    [chart.images, seed],
  )
  const shown = useMemo(
    () => filterPopularChart(ordered, filters, { downloaded, collected }),
    [ordered, filters, downloaded, collected],
  )
  const art = useArtActions(shown)
  const { resetSelection } = art.selection
  // Scrolls to the top when another chart is shown, but not when the same chart has been loaded again because it was
  // outdated: the user may already be scrolling it.
  useMainScrollReset(range, seed, chart.images.length > 0)

  const change = (changes: Partial<PopularListFilters>) => {
    const next = { ...filters, ...changes }
    setFilters(next)
    storePopularFilters(next)
  }
  const filterItem = (key: keyof PopularListFilters, label: string) => ({
    key,
    label,
    checked: filters[key],
    onClick: () => change({ [key]: !filters[key] }),
  })

  return (
    <section className={styles.screen} aria-label="Popular">
      <StickyToolbar onClickBackground={resetSelection}>
        <Tabs label="Time range" value={range} options={popularRanges} onChange={setRange} />
        {art.header}
        <HeaderActionMenu
          triggerTooltip="View options"
          badge={countActivePopularFilters(filters, isSignedIn)}
          items={[
            filterItem('hideDownloaded', 'Hide Downloaded'),
            filterItem('fourKOnly', '4K Only'),
            filterItem('newOnly', 'New Only'),
            { ...filterItem('hideInCollections', 'Hide Art in My Collections'), hidden: !isSignedIn },
            {
              key: 'shuffle',
              label: 'Shuffle',
              checked: seed !== null,
              separatorBefore: true,
              onClick: () => setSeed(seed === null ? newShuffleSeed() : null),
            },
          ]}
        />
      </StickyToolbar>
      {shown.length > 0 ? (
        <div className={styles.wall}>
          <ArtGrid {...art.grid} images={shown} getImageUrl={popularImageUrl} />
        </div>
      ) : (
        <div className={styles.middle}>
          {chart.loading ? (
            <EmptyState icon={<Spinner size={32} />} title="Loading popular art..." />
          ) : chart.images.length > 0 ? (
            <EmptyState
              icon={<ListFilter />}
              title="No art in this chart matches your filters."
              action={<Button onClick={() => change(noFilters)}>Clear Filters</Button>}
            />
          ) : (
            <EmptyState
              icon={chart.error ? <CloudOff /> : <Flame />}
              title={chart.error ? "Couldn't load popular art." : 'No popular art for this range yet.'}
              action={<Button onClick={() => void chart.refresh()}>Try Again</Button>}
            />
          )}
        </div>
      )}
      {art.dialogs}
    </section>
  )
}
