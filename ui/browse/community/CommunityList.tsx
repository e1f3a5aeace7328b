import { useEffect, useRef } from 'react'
import { Award, Bookmark, CloudOff, Images, Search, TrendingUp, Users, X } from 'lucide-react'
import { DiscoverCard, CollectionCardList } from '../DiscoverCard'
import { CollectionCardSkeleton } from '../CollectionCardSkeleton'
import { useLoadMoreNearPageEnd } from '../useLoadMoreNearPageEnd'
import { Button } from '../../parts/Button'
import { EmptyState } from '../../parts/EmptyState'
import { IconButton } from '../../parts/IconButton'
import { StickyToolbar } from '../../parts/StickyToolbar'
import { Tabs, type Tab } from '../../parts/Tabs'
import { TextField } from '../../parts/TextField'
import { formatCompactCount } from '../../window/counts'
import { toDisplayImageUrl } from '../../window/imageUrls'
import { isListOutdated } from '../../window/isListOutdated'
import { useGo } from '../../window/history/navigation'
import { useStoreActions, useStoreState } from '../../appStore'
import type { CommunityListState } from './community'
import type { CommunityCard } from './communityRecords'
import { emptyListTitles, type CommunityTab, type CommunityView } from './communityView'
import styles from './CommunityList.module.css'

const communityTabs: ReadonlyArray<Tab<CommunityTab>> = [
  { value: 'trending', label: 'Trending', icon: <TrendingUp aria-hidden /> },
  { value: 'staff', label: 'Staff Picks', icon: <Award aria-hidden /> },
]

interface CommunityListProps {
  view: CommunityView
  onChange(changes: Partial<CommunityView>): void
}

/** The list of published collections: trending ones, staff picks, or those that match a search. */
export function CommunityList({ view, onChange }: CommunityListProps) {
  const { tab, text, term } = view
  const isSearching = term !== ''
  const list = useStoreState((state) => state.community.lists[isSearching ? 'search' : tab])
  const load = useLoadList(view, list)
  useSearchAfterTypingPause(view, onChange)
  const hasCards = list.items.length > 0
  useLoadMoreNearPageEnd(load, {
    isDisabled: !hasCards || list.isLoading || !list.hasMore,
    pausesBeforeRetry: list.error !== null,
  })
  return (
    <section className={styles.screen} aria-label="Community">
      <StickyToolbar>
        <Tabs
          label="Collections"
          value={isSearching ? null : tab}
          options={communityTabs}
          onChange={(next) => onChange({ tab: next })}
        />
        <TextField
          hideLabel
          label="Search community collections by name"
          placeholder="Search collections"
          icon={<Search aria-hidden />}
          value={text}
          onChange={(next) => onChange({ text: next })}
          trailing={
            text && (
              <IconButton
                small
                label="Clear search"
                icon={<X />}
                onClick={() => onChange({ text: '', term: '' })}
              />
            )
          }
          className={styles.search}
        />
      </StickyToolbar>
      {hasCards ? (
        <div className={styles.cards}>
          <CollectionCardList>
            {list.items.map((collection) => (
              <Card key={collection.id} collection={collection} />
            ))}
          </CollectionCardList>
          {list.isLoading && list.loadedAt !== null && <CollectionCardSkeleton count={3} />}
        </div>
      ) : list.isLoading || (list.loadedAt === null && !list.error) ? (
        <div className={styles.cards}>
          <CollectionCardSkeleton count={6} />
        </div>
      ) : (
        <div className={styles.middle}>
          {list.error ? (
            <EmptyState
              icon={<CloudOff />}
              title="Couldn't load community collections."
              action={<Button onClick={() => void load({ reset: true })}>Try again</Button>}
            />
          ) : (
            <EmptyState
              icon={isSearching ? <Search /> : <Users />}
              title={isSearching ? `No collections match “${term}”.` : emptyListTitles[tab]}
            />
          )}
        </div>
      )}
    </section>
  )
}

function Card({ collection }: { collection: CommunityCard }) {
  const { id, name, author, emoji, color, coverThumbs, imageCount, saveCount } = collection
  const go = useGo()
  return (
    <DiscoverCard
      name={name}
      subtitle={author && `by ${author}`}
      emoji={emoji}
      color={color}
      cover={toDisplayImageUrl(coverThumbs[0])}
      counts={[
        <>
          <Images aria-label="Pictures" /> {formatCompactCount(imageCount)}
        </>,
        <>
          <Bookmark aria-label="Saved" /> {formatCompactCount(saveCount)}
        </>,
      ]}
      onOpen={() => go(`/community/${encodeURIComponent(String(id))}`)}
    />
  )
}

/** Loads the shown list if necessary, and returns a function that loads more of it. */
function useLoadList({ tab, term }: CommunityView, list: CommunityListState) {
  const loadList = useStoreActions((actions) => actions.community.loadList)
  const load = ({ reset = false } = {}) => loadList({ sort: tab, search: term || undefined, reset })

  useEffect(() => {
    if (term) void load({ reset: true })
    // eslint-disable-next-line react-hooks/exhaustive-deps -- a change of the list must not repeat the search
  }, [term, tab])

  // True before the first request, and after the user has published a collection, or changed or withdrawn a published
  // one. False after a failure, because the list would otherwise be requested again and again.
  const isOutOfDate = list.loadedAt === null && !list.isLoading && !list.error
  useEffect(() => {
    const isWanted = isListOutdated(list.loadedAt) || list.items.length === 0
    if (!term && isWanted && !list.isLoading) void load({ reset: true })
    // eslint-disable-next-line react-hooks/exhaustive-deps -- a change of `list` would reload an empty list endlessly
  }, [term, tab, isOutOfDate])
  return load
}

const typingPauseMs = 300

function useSearchAfterTypingPause(
  { text, term }: CommunityView,
  onChange: CommunityListProps['onChange'],
): void {
  const latest = useRef(onChange)
  useEffect(() => void (latest.current = onChange))
  useEffect(() => {
    if (text.trim() === term) return
    const timer = setTimeout(() => latest.current({ term: text.trim() }), typingPauseMs)
    return () => clearTimeout(timer)
  }, [text, term])
}
