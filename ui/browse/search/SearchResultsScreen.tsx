import { useEffect, useRef } from 'react'
import { CloudOff, Search } from 'lucide-react'
import { useLocation } from 'react-router'
import { Button } from '../../parts/Button'
import { joinClassNames } from '../../parts/joinClassNames'
import { EmptyState } from '../../parts/EmptyState'
import { StickyToolbar } from '../../parts/StickyToolbar'
import { Spinner } from '../../parts/Spinner'
import { Tabs } from '../../parts/Tabs'
import { thumbnailSrcAvoidingProxy } from '../../window/imageUrls'
import { useMainScrollReset } from '../../window/history/ScrollReset'
import { ArtGrid } from '../grid/ArtGrid'
import { useArtActions } from '../useArtActions'
import { useLoadMoreNearPageEnd } from '../useLoadMoreNearPageEnd'
import { artSources } from '../../../shared/artwork/artSources'
import { useArtSourceSearch } from './useArtSourceSearch'
import styles from './SearchResultsScreen.module.css'

/** The results of a search in the art sources. Shows one source at a time. */
export function SearchResultsScreen() {
  const { key, state } = useLocation()
  const art = useArtSourceSearch()
  const { source, search, searched, loading, isStale, fetchImages, resetAllImages } = art
  const images = art.getImageState(source)
  // Pictures stay selected when another source is shown, so that works of several museums can be sent together.
  const actions = useArtActions(images, { selectable: art.found.flatMap(art.getImageState) })
  const { resetSelection } = actions.selection
  useMainScrollReset(key, source)
  useLoadMoreNearPageEnd(art.endReached, { isDisabled: !searched || loading })

  // The key of the history entry whose search was started last. If the effect runs again for the same entry, it doesn't
  // repeat the search.
  const handled = useRef<string | null>(null)
  useEffect(() => {
    if (handled.current === key) return
    handled.current = key
    resetSelection()
    if (state?.clear) resetAllImages()
    else if (typeof state?.query === 'string') void fetchImages(state.query)
  }, [key, state, fetchImages, resetAllImages, resetSelection])

  return (
    <section className={styles.screen} aria-label={search ? `Results for “${search}”` : 'Search'}>
      {art.listed.length > 0 && (
        <StickyToolbar onClickBackground={resetSelection}>
          <Tabs
            label="Art sources"
            value={source}
            options={art.listed.map((one) => ({
              value: one,
              label: artSources[one].name,
              shortLabel: artSources[one].shortName,
            }))}
            onChange={art.setSource}
          />
          {actions.header}
        </StickyToolbar>
      )}
      {images.length > 0 ? (
        <div className={joinClassNames(styles.results, isStale && styles.stale)}>
          {isStale && (
            <p role="status" className={styles.searching}>
              <Spinner /> Searching...
            </p>
          )}
          <ArtGrid {...actions.grid} images={images} getImageUrl={thumbnailSrcAvoidingProxy} />
          <div className={styles.more} role="status">
            {loading && !isStale && (
              <>
                <Spinner /> Loading more...
              </>
            )}
          </div>
        </div>
      ) : (
        <div className={styles.middle}>
          <NothingFound {...art} />
        </div>
      )}
      {actions.dialogs}
    </section>
  )
}

type NothingFoundProps = Pick<
  ReturnType<typeof useArtSourceSearch>,
  'search' | 'source' | 'loading' | 'isAnyLoading' | 'hasFailed' | 'haveAllFailed' | 'found'
>

/** Shown instead of results: an invitation to search, a spinner, or the reason why there are no results. */
function NothingFound(props: NothingFoundProps) {
  const { search, source, loading, isAnyLoading, hasFailed, haveAllFailed, found } = props
  if (!search) {
    return (
      <EmptyState
        icon={<Search />}
        title="Search for Art"
        action={
          <Button variant="primary" onClick={focusSearchField}>
            Start Searching
          </Button>
        }
      >
        Find art from Wikimedia Commons, Unsplash, Smithsonian &amp; more
      </EmptyState>
    )
  }
  const { name } = artSources[source]
  const hint = 'Other sources have found something: choose one above.'
  if (loading || (isAnyLoading && found.length === 0)) {
    return (
      <EmptyState icon={<Spinner size={32} />} title="Searching...">
        {found.length > 0 && (
          <span className={styles.slow}>
            {name} is slow to answer. {hint}
          </span>
        )}
      </EmptyState>
    )
  }
  if (haveAllFailed) {
    return (
      <EmptyState icon={<CloudOff />} title="Couldn't reach the art sources.">
        Check your internet connection. Orvella keeps trying.
      </EmptyState>
    )
  }
  if (found.length === 0) return <EmptyState icon={<Search />} title={`No results for “${search}”.`} />
  return (
    <EmptyState
      title={hasFailed ? `${name} doesn't answer` : `${name} has nothing for “${search}”`}
      icon={hasFailed ? <CloudOff /> : <Search />}
    >
      {hasFailed && 'Orvella keeps trying. '}
      {hint}
    </EmptyState>
  )
}

const focusSearchField = () => document.querySelector<HTMLElement>('[role="search"] input')?.focus()
