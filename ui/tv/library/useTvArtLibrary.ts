/*
 * Keeps one TvArtLibrary for an open TV screen and derives from its state what the screen shows.
 * Effects pass the connection, the selection and the corrected filters into the library. In the
 * other direction the art list is narrowed by scope, then by filters, and then the piece on screen
 * is moved to the front.
 */
import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { useImageSelection } from '../../parts/grid/useImageSelection'
import { tvKeyOf } from '../../../shared/tvKeys'
import type { WindowTv } from '../../window/savedTvs'
import { useStoreState } from '../../store/appStore'
import { useConnectionInUse } from '../connectionInUse'
import { useObservable } from '../observable'
import { isOwnPhoto, isStoreArt, moveCurrentArtFirst } from './artItems'
import type { LibraryItem } from './artTypes'
import { inScope, withoutMissingChoices } from './libraryFilters'
import {
  buildTvArtInspectorState,
  buildTvArtLibraryFilterOptions,
  filterTvArtLibraryItems,
} from './tvArtDisplay'
import { withLatestDetails, TvArtLibrary } from './tvArtLibrary'
import type { TvConnection } from './useTvConnection'

/** The art library of one TV while its screen is open, with the values derived from its state. */
export function useTvArtLibrary(tv: WindowTv, { isKnown, isUsable }: TvConnection) {
  const selection = useImageSelection<LibraryItem>()
  const { selectedImages, deselect } = selection
  // Made once, with the TV of the first render. A later tv doesn't reach it, so a screen for
  // another TV has to be mounted anew.
  const [library] = useState(() => new TvArtLibrary(tv, deselect))
  const state = useObservable(library.state)
  const settings = useObservable(library.itemSettings.state)
  const { artList, scope, filters, currentArt } = state

  // What open returns becomes the effect's cleanup, so the library is closed through it on
  // unmount.
  useEffect(() => library.open(), [library])
  // A layout effect runs before the browser paints, so the outdated list of the last connection never appears.
  useLayoutEffect(() => {
    if (isKnown) library.setUsable(isUsable)
  }, [library, isKnown, isUsable])

  const tvKey = tvKeyOf(tv)
  const isSyncing = useStoreState(
    ({ collectionSync: { active } }) => active?.state === 'syncing' && active.tvKey === tvKey,
  )
  const isInUse = useConnectionInUse()
  const isChanging = isSyncing || isInUse
  // The refresh sits in the cleanup, so it runs when the change ends, not when it begins. If a
  // sync and another use overlap, isChanging stays true throughout and one refresh follows both.
  // Unmounting during a change triggers it too.
  useEffect(() => {
    if (isChanging) return () => void library.refresh()
  }, [library, isChanging])

  const scoped = useMemo(() => inScope(artList, scope), [artList, scope])
  // Built from the pieces in scope rather than the filtered ones, so choosing one filter doesn't
  // take away the other choices.
  const filterOptions = useMemo(
    () => buildTvArtLibraryFilterOptions(scoped, settings.library),
    [scoped, settings.library],
  )
  // Changes the library's filters, which are also a dependency here. It settles because
  // withoutMissingChoices returns the same object once all choices are on offer.
  useLayoutEffect(() => {
    library.setFilters(withoutMissingChoices(filters, filterOptions, settings.photoFilters))
  }, [library, filters, filterOptions, settings.photoFilters])

  const currentId = currentArt?.content_id || null
  const visible = useMemo(
    () => moveCurrentArtFirst(filterTvArtLibraryItems(scoped, filters, settings.library), currentId),
    [scoped, filters, settings.library, currentId],
  )

  useEffect(() => library.setSelected(Object.values(selectedImages)), [library, selectedImages])
  const selected = useMemo(
    () => withLatestDetails(Object.values(selectedImages), artList),
    [selectedImages, artList],
  )
  const inspectorState = useMemo(
    () => buildTvArtInspectorState(selected, settings.inspector),
    [selected, settings.inspector],
  )
  // Counted over the whole list, so the numbers don't move when the scope or a filter changes.
  const counts = useMemo(
    () => ({ myPhotos: artList.filter(isOwnPhoto).length, storeArt: artList.filter(isStoreArt).length }),
    [artList],
  )

  return {
    library,
    state,
    settings,
    selection,
    scoped,
    visible,
    currentId,
    filterOptions,
    selected,
    inspectorState,
    counts,
  }
}

export type OpenTvArtLibrary = ReturnType<typeof useTvArtLibrary>
