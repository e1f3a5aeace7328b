import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { useImageSelection } from '../../parts/grid/useImageSelection'
import { tvKeyOf } from '../../../shared/tvKeys'
import type { WindowTv } from '../../window/savedTvs'
import { useStoreState } from '../../appStore'
import { useIsAnyTvArtChangeUnderWay } from '../tvArtChangeUnderWay'
import { useObservable } from '../../parts/observable'
import {
  buildTvArtFilterOptions,
  filterTvArt,
  piecesInScope,
  withMissingFiltersReset,
  withSelectedPiecesAdded,
} from './pieces/tvArtFilters'
import { buildTvArtInspectorState } from './pieces/tvArtInspectorState'
import { isMyPhotosArtItem } from '../../../shared/tvArtItemRules'
import { isStoreArt, moveCurrentArtFirst, type TvPiece } from './pieces/tvPieces'
import { withLatestDetailsIfListed, TvArt } from './tvArt'
import { TvArtActions } from './tvArtActions'
import type { TvConnection } from './useAutoConnectTv'

/**
 * The state of a TV's open screen: its art, filters and selection, and what the grid and the inspector show of them.
 * Later changes of `initialTv` are ignored, so the component that calls this needs the TV's key as its `key`.
 */
export function useTvScreenState(initialTv: WindowTv, { isKnown, isUsable }: TvConnection) {
  const selection = useImageSelection<TvPiece>()
  const { selectedImages, deselect } = selection
  const [tvArt] = useState(() => new TvArt(initialTv, deselect))
  const [actions] = useState(() => new TvArtActions(initialTv, tvArt))
  const state = useObservable(tvArt.state)
  const running = useObservable(actions.running)
  const settings = useObservable(tvArt.itemSettings.state)
  const { artList, scope, filters, currentArt } = state

  useEffect(() => tvArt.listenForChanges(), [tvArt])
  // A layout effect runs before the browser paints, so the outdated list of the last connection never appears.
  useLayoutEffect(() => {
    if (isKnown) tvArt.reloadAllOrPause(isUsable)
  }, [tvArt, isKnown, isUsable])

  const tvKey = tvKeyOf(initialTv)
  const isSyncing = useStoreState(
    ({ collectionSync: { active } }) => active?.state === 'syncing' && active.tvKey === tvKey,
  )
  const isInUse = useIsAnyTvArtChangeUnderWay()
  const isChanging = isSyncing || isInUse
  useEffect(() => {
    if (isChanging) return () => void tvArt.refreshList()
  }, [tvArt, isChanging])

  const scoped = useMemo(() => piecesInScope(artList, scope), [artList, scope])
  const filterOptions = useMemo(
    () => buildTvArtFilterOptions(scoped, settings.inScope),
    [scoped, settings.inScope],
  )
  useLayoutEffect(() => {
    tvArt.setFilters(withMissingFiltersReset(filters, filterOptions, settings.photoFilters))
  }, [tvArt, filters, filterOptions, settings.photoFilters])

  const currentId = currentArt?.content_id || null
  const matching = useMemo(
    () => filterTvArt(scoped, filters, settings.inScope),
    [scoped, filters, settings.inScope],
  )
  const shown = useMemo(
    () => withSelectedPiecesAdded(matching, selectedImages, scoped),
    [matching, selectedImages, scoped],
  )
  const visible = useMemo(() => moveCurrentArtFirst(shown, currentId), [shown, currentId])

  useEffect(
    () => tvArt.setSelectionAndRequestSettings(Object.values(selectedImages)),
    [tvArt, selectedImages],
  )
  const selected = useMemo(
    () => withLatestDetailsIfListed(Object.values(selectedImages), artList),
    [selectedImages, artList],
  )
  const inspectorState = useMemo(
    () => buildTvArtInspectorState(selected, settings.selected),
    [selected, settings.selected],
  )
  const counts = useMemo(
    () => ({
      myPhotos: artList.filter(isMyPhotosArtItem).length,
      storeArt: artList.filter(isStoreArt).length,
    }),
    [artList],
  )

  return {
    tvArt,
    state,
    actions,
    running,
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

export type OpenTvArt = ReturnType<typeof useTvScreenState>
