import { useEffect, useRef, useState } from 'react'
import type { Orientation } from '../../../../shared/bridge/pictures'
import { useStoreState } from '../../../appStore'
import { useStateKeptInHistory } from '../../../window/history/useStateKeptInHistory'
import { readInitialMat } from '../../framing/mat/readInitialMat'
import { changeSettings } from './collage'
import { createCollageSerializer } from './collageSerializer'
import { initialCollageEditorState, type CollageEntryState } from './initialCollageEditorState'
import { useCollageActions } from './useCollageActions'
import { withCurrentLibraryPaths } from './withCurrentLibraryPaths'

/** The state of the collage in the editor, and the actions that change it. */
export function useCollage(entry: CollageEntryState | null, orientation: Orientation) {
  // "Save Changes" replaces the saved collage by a new version. A user who later goes back to this editor continues
  // with the new version.
  const [edit, , rememberSavedVersion] = useStateKeptInHistory('saved collage', () => entry?.edit ?? null)
  const [opened] = useState(() => initialCollageEditorState(edit ? { edit } : entry, orientation))
  const [collage, change, forgetUnfinished] = useStateKeptInHistory(
    'collage',
    () => opened.collage,
    createCollageSerializer(opened.collage),
  )
  const latest = useRef(collage)
  useEffect(() => {
    latest.current = collage
  })

  const collections = useStoreState((state) => state.userCollections.collections)
  useEffect(() => change((current) => withCurrentLibraryPaths(current, collections)), [change, collections])

  const actions = useCollageActions(latest, change, orientation)

  const { toSpread, saved } = opened
  const initial = useRef({ actions, orientation })
  useEffect(() => {
    const { actions, orientation } = initial.current
    const isNew = latest.current === opened.collage
    if (toSpread && isNew) void actions.spread(toSpread)
    let isOpen = true
    const { mat } = opened.collage.settings
    if (!saved && isNew) {
      void readInitialMat(orientation).then((own) => {
        if (!isOpen) return
        change((current) => (current.settings.mat === mat ? changeSettings(current, { mat: own }) : current))
      })
    }
    return () => {
      isOpen = false
      actions.cancelPendingSpread()
    }
  }, [change, opened, toSpread, saved])

  return {
    collage,
    actions,
    /** The saved collage that the user edits. Null for a new collage. */
    saved,
    /**
     * Deletes the stored unfinished collage. Call this after "Cancel" and "Save Changes", before leaving the editor.
     */
    forgetUnfinished,
    /** Stores a new version of the saved collage, so that a user who returns to this editor continues with it. */
    rememberSavedVersion,
  }
}
